# For ./fuzz: the handset's programs, compiled by clang.
include(${CMAKE_CURRENT_LIST_DIR}/armhf.cmake)
set(CMAKE_CXX_COMPILER clang++-16)
set(CMAKE_CXX_COMPILER_TARGET arm-linux-gnueabihf)
set(CMAKE_EXE_LINKER_FLAGS_INIT -no-pie)  # else the program lies in the sanitizer's shadow memory
add_compile_options(-fno-sanitize-coverage=trace-cmp)  # under the emulator it takes longer than all else
