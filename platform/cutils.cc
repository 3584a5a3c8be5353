#include <cutils/android_reboot.h>
