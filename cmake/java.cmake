# Java: the handset's classes in platform/java and tests that run in a Java machine. In the handset build that is the
# 32-bit ARM one; in the host build the sanitizers watch the native code that the tests call.

# find_java(VARIABLE program INCLUDE|EXCLUDE): from the 32-bit ARM Java, or from this machine's own.
function(find_java variable program arm)
  set(homes ${java_homes})
  list(FILTER homes ${arm} REGEX armhf)
  find_program(${variable} ${program} PATHS ${homes} PATH_SUFFIXES bin NO_DEFAULT_PATH REQUIRED)
endfunction()
find_java(JAVAC javac EXCLUDE)
if(HANDSET)
  find_java(JAVA java INCLUDE)
else()
  find_java(JAVA java EXCLUDE)
endif()

set(JAVA_COMMAND ${CMAKE_CROSSCOMPILING_EMULATOR} ${JAVA})
if(SANITIZERS MATCHES address)
  # The sanitizer must be there before the Java machine, which handles some memory faults itself and never frees all.
  execute_process(COMMAND ${CMAKE_CXX_COMPILER} -print-file-name=libasan.so OUTPUT_VARIABLE asan
                  OUTPUT_STRIP_TRAILING_WHITESPACE)
  execute_process(COMMAND ${CMAKE_CXX_COMPILER} -print-file-name=libstdc++.so OUTPUT_VARIABLE stdcxx
                  OUTPUT_STRIP_TRAILING_WHITESPACE)
  set(JAVA_COMMAND env LD_PRELOAD=${asan}:${stdcxx} ASAN_OPTIONS=handle_segv=0:detect_leaks=0 ${JAVA})
endif()
list(APPEND JAVA_COMMAND -ea -Xcheck:jni -Djava.library.path=${CMAKE_LIBRARY_OUTPUT_DIRECTORY})

# java_classes(NAME file.java...): compiled into the build's folder java/NAME, on top of the handset's classes.
set(HANDSET_CLASSES ${CMAKE_BINARY_DIR}/java/handset_classes)
function(java_classes name)
  set(classes ${CMAKE_BINARY_DIR}/java/${name})
  set(needs ${ARGN})
  if(NOT name STREQUAL handset_classes)
    list(APPEND needs ${HANDSET_CLASSES}.stamp)
  endif()
  add_custom_command(OUTPUT ${classes}.stamp DEPENDS ${needs} VERBATIM
    COMMAND ${CMAKE_COMMAND} -E rm -rf ${classes}
    COMMAND ${CMAKE_COMMAND} -E make_directory ${classes}
    COMMAND ${JAVAC} --release 17 -Xlint:all,-try -Werror -cp ${HANDSET_CLASSES} -d ${classes} ${ARGN}
    COMMAND ${CMAKE_COMMAND} -E touch ${classes}.stamp)
  add_custom_target(${name} ALL DEPENDS ${classes}.stamp)
endfunction()

file(GLOB_RECURSE handset_java CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/platform/java/*.java)
java_classes(handset_classes ${handset_java})

# java_test(NAME [LOADS library...] [NEEDS target...] [ARGUMENTS argument...] [ABORTS pattern])
#   Runs the main class NAME of this folder's NAME.java: it passes when it ends normally, with Java's assertions on and
#   no fault found in the use of JNI.
#   LOADS      shared libraries of this build that it loads with System.loadLibrary
#   NEEDS      what else must be built before it runs
#   ARGUMENTS  what main gets
#   ABORTS     instead, native code must end the Java machine with SIGABRT, after output that matches the pattern
function(java_test name)
  cmake_parse_arguments(ARG "" "ABORTS" "LOADS;NEEDS;ARGUMENTS" ${ARGN})
  if(SANITIZERS MATCHES thread)
    return()  # the Java machine does not run under it
  endif()
  java_classes(${name} ${CMAKE_CURRENT_SOURCE_DIR}/${name}.java)
  add_dependencies(${name} java_testing ${ARG_LOADS} ${ARG_NEEDS})
  set(command ${JAVA_COMMAND} -cp ${HANDSET_CLASSES}:${CMAKE_BINARY_DIR}/java/${name} ${name} ${ARG_ARGUMENTS})
  if(ARG_ABORTS)
    room_test(${name} COMMAND sh -c "\"$@\" || echo \"ended with $?\"" sh ${command})
    set_tests_properties(${name} PROPERTIES PASS_REGULAR_EXPRESSION "${ARG_ABORTS}.*ended with 134")
  else()
    room_test(${name} COMMAND ${command})
    set_tests_properties(${name} PROPERTIES FAIL_REGULAR_EXPRESSION "in native method")
  endif()
endfunction()
