#pragma once

#include "platform/types.h"

#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>

// clang-format off
#define OAL_FUNCTIONS(X) \
    X(alcOpenDevice) X(alcCloseDevice) X(alcCreateContext) X(alcDestroyContext) X(alcMakeContextCurrent) \
    X(alcGetCurrentContext) X(alcGetError) X(alcGetString) X(alcGetIntegerv) X(alcIsExtensionPresent) \
    X(alcGetProcAddress) X(alcGetEnumValue) X(alcCaptureOpenDevice) X(alcCaptureCloseDevice) \
    X(alGetError) X(alGetString) X(alGetInteger) X(alIsExtensionPresent) X(alGetProcAddress) X(alGetEnumValue) \
    X(alGenSources) X(alDeleteSources) X(alGenBuffers) X(alDeleteBuffers) X(alBufferData) \
    X(alSourcei) X(alSourcef) X(alSource3f) X(alSource3i) X(alSourcePlay) X(alSourceStop) X(alGetSourcei) \
    X(alSourceQueueBuffers) X(alSourceUnqueueBuffers) X(alListenerfv) X(alDistanceModel)

// The functions of OpenAL that are used here, except for those of its extensions. The library is loaded at run time, so
// that programs also run without it.
struct SOal {
#define OAL_MEMBER(name) decltype(&::name) name;
    OAL_FUNCTIONS(OAL_MEMBER)
#undef OAL_MEMBER
};
// clang-format on

const SOal* GetOal(); // loaded at the first call; null if this machine has no OpenAL
