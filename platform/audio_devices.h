#pragma once

#include <string>
#include <vector>

// The functions of OpenAL that are needed before a device is open.
struct SAudioLibrary {
    char (*IsExtensionPresent)(void* device, const char* name);
    const char* (*GetString)(void* device, int what);
    int (*GetError)(void* device);
};
// Returns the OpenAL library, or null if this machine has none. The first call loads it, so that a program without
// sound does not pay for it.
const SAudioLibrary* GetAudioLibrary();

// Returns each name once, with the default device of each kind before the others.
std::vector<std::string> ListAudioDevices(bool playback, bool capture,
                                          const SAudioLibrary* library = GetAudioLibrary());
