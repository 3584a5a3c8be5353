# The handset: 32-bit ARM, hard float. Programs and tests run here under qemu-arm.
set(CMAKE_SYSTEM_NAME Linux)
set(CMAKE_SYSTEM_PROCESSOR arm)
set(CMAKE_C_COMPILER arm-linux-gnueabihf-gcc)
set(CMAKE_CXX_COMPILER arm-linux-gnueabihf-g++)
# GCC tells of each call whose form changed with GCC 7; nothing here was compiled before.
set(CMAKE_C_FLAGS_INIT -Wno-psabi)
set(CMAKE_CXX_FLAGS_INIT -Wno-psabi)
set(CMAKE_CROSSCOMPILING_EMULATOR qemu-arm)
set(CMAKE_LIBRARY_ARCHITECTURE arm-linux-gnueabihf)
set(HANDSET ON)
