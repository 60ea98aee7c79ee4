#pragma once

#include <string>
#include <vector>

// The functions of OpenAL that list the machine's audio devices.
struct SAudioLibrary {
    char (*IsExtensionPresent)(void* device, const char* name);
    const char* (*GetString)(void* device, int what);
    int (*GetError)(void* device);
};
// Returns the OpenAL library, or null if this machine has none. The first call loads it, so that a program without
// sound does not pay for it.
const SAudioLibrary* GetAudioLibrary();

// Lists the devices for playback, then those for recording, each time with the default one first. No name comes twice.
std::vector<std::string> ListAudioDevices(bool playback, bool capture,
                                          const SAudioLibrary* library = GetAudioLibrary());
