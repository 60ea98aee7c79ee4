#pragma once

#include <string>
#include <vector>

// What is asked of OpenAL before a device is open.
struct SAudioLibrary {
    char (*IsExtensionPresent)(void* device, const char* name);
    const char* (*GetString)(void* device, int what);
    int (*GetError)(void* device);
};
// Loaded when it is first asked for, so that a program without sound does not pay for it. Null when the host has none.
const SAudioLibrary* GetAudioLibrary();

// Each name once; the default device of each kind stands before the others.
std::vector<std::string> ListAudioDevices(bool playback, bool capture,
                                          const SAudioLibrary* library = GetAudioLibrary());
