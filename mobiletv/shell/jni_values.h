#pragma once

#include <jni.h>

#include "mobiletv/base/strings.h"

// What Java passes to the player's natives and gets back from them.

// The text, or an empty one for null.
String str_from_java(JNIEnv* env, jstring text);

// Copies as many units as there is room for, and a 0 behind them. Null, and an array without room, get nothing.
void jarray_from_str(JNIEnv* env, jshortArray array, Stringr text);
