/*
 * Finds out what the OpenAL devices of the computer can do, and holds the helpers for errors and
 * extensions that the port uses as well. AddMissingOalDevices passes the name of each listed
 * device to CEnumeration, which opens it for playback and then for capture. Several names can lead
 * to the same device, so records are matched by the specifier that the opened device reports. Only
 * a new record is filled in by Query, which needs the context that TryPlayback has made current.
 */
#include "audio/openal/device.h"

#include "core/chunk_rows.h"
#include "core/log.h"
#include "core/text/format.h"
#include "platform/audio_devices.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(COalDevice) = {
    .ClassId = 0x10022000,
    .Factory = MwNew<COalDevice>,
    .Members = {
        FIELD(DeviceSpecifier, .Access = kRead),
        FIELD(OtherNames, .Access = kRead),
        FIELD(CanCapture, .Access = kRead),
        FIELD(AlExtensions, .Access = kRead),
        FIELD(AlcExtensions, .Access = kRead),
        FIELD(VersionMajor, .Access = kRead),
        FIELD(VersionMinor, .Access = kRead),
        FIELD(IsSync, .Access = kRead),
        FIELD(RefreshPeriod, .Access = kRead),
        FIELD(MixFrequency, .Access = kRead),
        FIELD(NbMonoSources, .Access = kRead),
        FIELD(NbStereoSources, .Access = kRead),
        FIELD(XRAMFree, .Access = kRead),
        FIELD(XRAMSize, .Access = kRead),
        FIELD(EFX_VersionMajor, .Access = kRead),
        FIELD(EFX_VersionMinor, .Access = kRead),
        FIELD(EFX_MaxAuxSends, .Access = kRead),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, STORES(it.DeviceSpecifier, it.OtherNames, it.VersionMajor, it.VersionMinor,
            it.AlExtensions, it.AlcExtensions)},
        {0x001, kSaved | kSkippable, STORES(it.IsSync, it.RefreshPeriod)},
        {0x002, kSaved | kSkippable, STORES(it.MixFrequency, it.NbMonoSources, it.NbStereoSources)},
        {0x003, kSaved | kSkippable, STORES(it.CanCapture)},
        {0x004, kSaved | kSkippable, STORES(it.XRAMSize, it.XRAMFree)},
        {0x005, kSaved | kSkippable, STORES(it.EFX_VersionMajor, it.EFX_VersionMinor, it.EFX_MaxAuxSends)},
    },
};
// clang-format on

// The names of OpenAL's errors, whose numbers begin with 0xA001.
using FErrorNames = const char* const[5];
// The order follows the error numbers, so that the index is the number minus 0xA001. The same
// holds for the names below.
static constexpr FErrorNames kAlcErrors = { "No device", "Invalid context ID", "bad enum", "bad value",
                                            "Out of memory" };
static constexpr FErrorNames kAlErrors = { "Invalid Name paramater", "Invalid enum parameter", "Invalid value",
                                           "Illegal call (invalid operation)", "Out of memory" };

static bool LogErrorIfAny(int error, FErrorNames& names, const char* call, const std::source_location& place)
{
    if (error == 0) return false;
    // 0xA003 gives index 2. A number below 0xA001 wraps around to a huge index and so gets the
    // text for unknown errors.
    const u32 index = u32(error) - 0xA001;
    Log(Format("[Audio] %s == 0x%x '%s'\n\r  @ %s:%u", call, u32(error),
               index < std::size(names) ? names[index] : "Unkown error", place.file_name(), place.line()));
    return true;
}

// Asking for the error also clears it, so a second call reports nothing until another error
// occurs. The device may be null, for example after an attempt to open one has failed.
bool LogAlcErrorIfAny(const SOal& oal, ALCdevice* device, const char* call, std::source_location place)
{
    return LogErrorIfAny(oal.alcGetError(device), kAlcErrors, call, place);
}

bool LogAlErrorIfAny(const SOal& oal, const char* call, std::source_location place)
{
    return LogErrorIfAny(oal.alGetError(), kAlErrors, call, place);
}

int GetHrtfAttributeKey(const SOal& oal, ALCdevice* device)
{
    // The value is 0 for a name that the library does not know. Then the name from the draft of
    // the extension is tried.
    const int key = oal.alcGetEnumValue(device, "ALC_HRTF_SOFT");
    return key ? key : oal.alcGetEnumValue(device, "ALC_HRTF_SOFTX");
}

// A single missing function is enough for the device to count as one without EFX. The answer
// belongs to the current context.
static bool HasAllEffects(const SOal& oal)
{
    static constexpr const char* kFunctions[] = {
        "alGenEffects",
        "alDeleteEffects",
        "alIsEffect",
        "alEffecti",
        "alEffectiv",
        "alEffectf",
        "alEffectfv",
        "alGetEffecti",
        "alGetEffectiv",
        "alGetEffectf",
        "alGetEffectfv",
        "alGenFilters",
        "alDeleteFilters",
        "alIsFilter",
        "alFilteri",
        "alFilteriv",
        "alFilterf",
        "alFilterfv",
        "alGetFilteri",
        "alGetFilteriv",
        "alGetFilterf",
        "alGetFilterfv",
        "alGenAuxiliaryEffectSlots",
        "alDeleteAuxiliaryEffectSlots",
        "alIsAuxiliaryEffectSlot",
        "alAuxiliaryEffectSloti",
        "alAuxiliaryEffectSlotiv",
        "alAuxiliaryEffectSlotf",
        "alAuxiliaryEffectSlotfv",
        "alGetAuxiliaryEffectSloti",
        "alGetAuxiliaryEffectSlotiv",
        "alGetAuxiliaryEffectSlotf",
        "alGetAuxiliaryEffectSlotfv",
    };
    return std::ranges::all_of(kFunctions, [&](const char* name) { return oal.alGetProcAddress(name); });
}

SOalExtensions ProbeOalExtensions(const SOal& oal, ALCdevice* device)
{
    SOalExtensions found;
    if (oal.alcIsExtensionPresent(device, "ALC_SOFT_loopback") ||
        oal.alcIsExtensionPresent(device, "ALC_SOFTX_loopback_device")) {
        // Casts the address to the type of the member it is stored in. A function that is not
        // found leaves null there, which HasLoopback checks.
        const auto find = [&]<class F>(F& function, const char* name) {
            function = reinterpret_cast<F>(oal.alcGetProcAddress(device, name));
        };
        find(found.LoopbackOpenDevice, "alcLoopbackOpenDeviceSOFT");
        find(found.RenderSamples, "alcRenderSamplesSOFT");
    }
    // The extension alone is not enough: Query needs the numbers of both values to ask for the
    // memory sizes.
    found.HasXRam = oal.alIsExtensionPresent("EAX-RAM") && oal.alGetEnumValue("AL_EAX_RAM_SIZE") &&
                    oal.alGetEnumValue("AL_EAX_RAM_FREE");
    found.HasEfx = oal.alcIsExtensionPresent(device, "ALC_EXT_EFX") && HasAllEffects(oal);
    // Looking up unknown names can leave errors behind. They are cleared here, so that the next
    // check does not blame them on another call.
    oal.alcGetError(device);
    oal.alGetError();
    return found;
}

namespace {

class CEnumeration {
public:
    CEnumeration(const SOal& oal, CFastArray<CMwNodRef<COalDevice>>& devices) : m_Oal(oal), m_Devices(devices) {}

    // Tries one name for playback and for capture, and closes the device again after each. A null
    // name stands for the default device.
    void Try(const char* name)
    {
        COalDevice* record = nullptr;
        m_Oal.alcGetError(nullptr);
        if (ALCdevice* device = m_Oal.alcOpenDevice(name)) {
            record = TryPlayback(device, name);
            m_Oal.alcCloseDevice(device);
        }
        // The size counts samples, so the buffer would hold two seconds. Nothing is recorded;
        // opening the device is the whole test.
        constexpr int kFrequency = 44100, kSize = 88200;
        ALCdevice* const capture = m_Oal.alcCaptureOpenDevice(name, kFrequency, AL_FORMAT_MONO16, kSize);
        if (!capture) return;
        // A device that could not be played on is found or added by the name it has for capture.
        // Such a record has no further details, because Query runs for playback only.
        if (!record) record = FindOrAdd(m_Oal.alcGetString(capture, ALC_CAPTURE_DEVICE_SPECIFIER), name).Record;
        if (record) record->CanCapture = true;
        m_Oal.alcCaptureCloseDevice(capture);
    }

private:
    struct SFound {
        COalDevice* Record;
        bool IsNew;
    };
    // Returns the record with this specifier, or adds one. Without a specifier there is nothing to
    // match, so the record is null.
    SFound FindOrAdd(const char* specifier, const char* name)
    {
        if (!specifier) return { nullptr, false };
        const auto known = std::ranges::find(m_Devices, specifier, [](const auto& d) { return d->DeviceSpecifier; });
        const bool isNew = known == m_Devices.end();
        COalDevice& record = isNew ? *m_Devices.emplace_back(new COalDevice) : **known;
        record.DeviceSpecifier = specifier;
        // Gathers the names under which the device was opened, such as "A; B". A name that the
        // text already contains is not added again, so a repeated enumeration leaves it unchanged.
        if (name && record.OtherNames.find(name) == record.OtherNames.npos)
            record.OtherNames += (record.OtherNames.empty() ? "" : "; ") + CFastString(name);
        return { &record, isNew };
    }

    COalDevice* TryPlayback(ALCdevice* device, const char* name)
    {
        // The extension checks and the functions that begin with "al" work on the current context,
        // so the device needs one even though nothing is played.
        ALCcontext* const context = m_Oal.alcCreateContext(device, nullptr);
        if (!context) return nullptr;
        COalDevice* record = nullptr;
        if (m_Oal.alcMakeContextCurrent(context)) {
            // Some libraries give their own name as ALC_DEVICE_SPECIFIER, which is the same for all devices.
            const bool namesAll = m_Oal.alcIsExtensionPresent(nullptr, "ALC_ENUMERATE_ALL_EXT");
            const SFound found = FindOrAdd(
                m_Oal.alcGetString(device, namesAll ? ALC_ALL_DEVICES_SPECIFIER : ALC_DEVICE_SPECIFIER), name);
            record = found.Record;
            // A known device was asked when its record was made, perhaps in an earlier
            // enumeration.
            if (found.IsNew) Query(device, *record);
        }
        // A context must not be current when it is destroyed, and it has to be gone before Try
        // closes the device.
        m_Oal.alcMakeContextCurrent(nullptr);
        m_Oal.alcDestroyContext(context);
        return record;
    }

    void Query(ALCdevice* device, COalDevice& record)
    {
        // Stores an answer only if the device accepted the question. Otherwise the field keeps its
        // 0.
        const auto ask = [&](u32* value, int what) {
            int answer = 0;
            m_Oal.alcGetIntegerv(device, what, 1, &answer);
            if (m_Oal.alcGetError(device) == 0) *value = u32(answer);
        };
        // Comes first because it also clears old errors, which would make the first question below
        // look refused.
        const SOalExtensions extensions = ProbeOalExtensions(m_Oal, device);
        u32 isSync = 0;
        ask(&record.VersionMajor, ALC_MAJOR_VERSION);
        ask(&record.VersionMinor, ALC_MINOR_VERSION);
        ask(&isSync, ALC_SYNC);
        record.IsSync = isSync != 0;
        ask(&record.RefreshPeriod, ALC_REFRESH);
        ask(&record.MixFrequency, ALC_FREQUENCY);
        ask(&record.NbMonoSources, ALC_MONO_SOURCES);
        ask(&record.NbStereoSources, ALC_STEREO_SOURCES);
        if (const char* text = m_Oal.alcGetString(device, ALC_EXTENSIONS)) record.AlcExtensions = text;
        if (const char* text = m_Oal.alGetString(AL_EXTENSIONS)) record.AlExtensions = text;
        if (extensions.HasXRam) {
            // The numbers of these values are looked up by name. HasXRam ensures that neither is
            // 0.
            record.XRAMSize = u32(m_Oal.alGetInteger(m_Oal.alGetEnumValue("AL_EAX_RAM_SIZE")));
            record.XRAMFree = u32(m_Oal.alGetInteger(m_Oal.alGetEnumValue("AL_EAX_RAM_FREE")));
        }
        // The questions below are defined by the EFX extension, so other devices are not asked.
        if (!extensions.HasEfx) return;
        constexpr int kEfxMajor = 0x20001, kEfxMinor = 0x20002, kMaxSends = 0x20003;
        ask(&record.EFX_VersionMajor, kEfxMajor);
        ask(&record.EFX_VersionMinor, kEfxMinor);
        ask(&record.EFX_MaxAuxSends, kMaxSends);
    }

    const SOal& m_Oal;
    CFastArray<CMwNodRef<COalDevice>>& m_Devices;
};

} // namespace

void AddMissingOalDevices(const SOal& oal, CFastArray<CMwNodRef<COalDevice>>& devices)
{
    // TryPlayback leaves no context current. The caller's context is remembered here and restored
    // at the end, so that sounds that are already playing can still be controlled.
    ALCcontext* const current = oal.alcGetCurrentContext();
    CEnumeration enumeration(oal, devices);
    for (const std::string& name : ListAudioDevices(true, true)) enumeration.Try(name.c_str());
    // Usually finds a record that a listed name has already made. It adds one only if the default
    // device reports a new specifier.
    enumeration.Try(nullptr); // the system's default device
    oal.alcMakeContextCurrent(current);
}
