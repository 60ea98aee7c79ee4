#pragma once

#include "audio/openal/library.h"
#include "core/buffer.h"
#include "core/nod.h"
#include "core/text/text.h"

#include <source_location>

// What a device can do, for the log and for tools.
class COalDevice : public CMwNod {
    MW_CLASS(COalDevice, CMwNod)

    CFastString DeviceSpecifier, OtherNames;
    bool CanCapture = false;
    CFastString AlExtensions, AlcExtensions;
    u32 VersionMajor = 0, VersionMinor = 0;
    bool IsSync = false;
    u32 RefreshPeriod = 0, MixFrequency = 0, NbMonoSources = 0, NbStereoSources = 0;
    u32 XRAMFree = 0, XRAMSize = 0;
    u32 EFX_VersionMajor = 0, EFX_VersionMinor = 0, EFX_MaxAuxSends = 0;
};

// Opens each device of the computer for a moment, to ask what it can do. Adds a record to `devices` for each one that
// has none there yet.
void AddMissingOalDevices(const SOal& oal, CFastArray<CMwNodRef<COalDevice>>& devices);

// The OpenAL extensions that a device offers. The device's context must be current while ProbeOalExtensions looks for
// them. The loopback extension is also found under the name of its draft.
struct SOalExtensions {
    bool HasXRam = false, HasEfx = false;
    LPALCLOOPBACKOPENDEVICESOFT LoopbackOpenDevice = nullptr;
    LPALCRENDERSAMPLESSOFT RenderSamples = nullptr;
    bool HasLoopback() const { return LoopbackOpenDevice && RenderSamples; }
};
SOalExtensions ProbeOalExtensions(const SOal& oal, ALCdevice* device);

int GetHrtfAttributeKey(const SOal& oal, ALCdevice* device); // the context attribute for HRTF; 0 if the device has none

// Return true, and write the error to the log, if OpenAL has noted one since it was last asked.
bool LogAlcErrorIfAny(const SOal& oal, ALCdevice* device, const char* call,
                      std::source_location place = std::source_location::current());
bool LogAlErrorIfAny(const SOal& oal, const char* call, std::source_location place = std::source_location::current());
