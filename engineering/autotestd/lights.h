#pragma once

#include <stdint.h>

// The handset's lights and its vibrator. The functions give 0 on success and a negative number on failure.
namespace autotestd {

// The module of the backlights stays loaded from the first lightOpen to lightClose.
int lightOpen();
void lightClose();
int lightSetLCD(int brightness);  // 0 to 255
int lightSetButtons(int brightness);

int lightSetRgb(int index, bool on);  // 0 red, 1 green, 2 blue

int vibTurnOn(int seconds);
int vibTurnOff();

int flashlightSetValue(uint8_t value);

}  // namespace autotestd
