#pragma once

// The handset's system properties.

#define PROPERTY_KEY_MAX 32
#define PROPERTY_VALUE_MAX 92

#ifdef __cplusplus
extern "C" {
#endif

// Copies the value, or default_value when the property is unset (null counts as ""). Returns the length copied.
int property_get(const char* key, char* value, const char* default_value);
int property_set(const char* key, const char* value);

#ifdef __cplusplus
}
#endif
