/*
 * Describes the settings of the program to the class system, and holds their file format,
 * defaults, presets and saving. The constructor fills in defaults, chunks read from a file replace
 * them, and OnArchiveRead then settles what depends on several values, such as the network speed.
 * Chunks marked kLegacy turn old forms into the same members that the kCurrent chunks write. The
 * two presets take their level from the active display, so the display must be set up before they
 * run. Flush writes either this whole object or just the recorded changes, applied to a fresh copy
 * of the file.
 */
#include "system/config/config.h"

#include "core/chunk_rows.h"
#include "core/id.h"
#include "core/members/member_tags.h"
#include "platform/files.h"
#include "system/archive_nod.h"
#include "system/config/chunk_kinds.h"
#include "system/crypto/blowfish_key.h"
#include "system/crypto/stored_string.h"
#include "system/engine.h"
#include "system/machine/system_info.h"

#include <algorithm>

namespace {

constexpr u32 kNotInTexts = 0x002F80;
constexpr u32 kUnknownSpeed = 6; // a NetworkSpeed that is still unknown: OnArchiveRead finds it by the download rate

// Layouts in which chunks of older programs hold the display's values. Each one is named after what it stores
// differently from the one before.
enum EOldDisplay {
    // The order counts, because ReadOldDisplay compares layouts with >= and <. A new layout must
    // stand after those whose fields it also has.
    kByIndex,
    kSize,
    kSpareBool,
    kSync,
    kCursor,
    kAntialiasing,
    kDepth,
    kVertexBool,
    kVertexProcess,
    kParticles
};

// Reads one display chunk of an older program, field by field in the order of the stream. Values
// that the layout lacks stay as they were. It fits reading only: when writing, the local variables
// would be stored in place of the settings.
void ReadOldDisplay(CSystemConfigDisplay& display, CClassicArchive& archive, EOldDisplay layout)
{
    bool syncs = false, isFull = false, isSoftware = false;
    u32 filter = 0;
    if (layout == kByIndex) {
        // The oldest layout stores a position in this list. Positions past the end count as the
        // last one, so 7 gives 1600 x 1200.
        constexpr u32 kSizes[][2] = { { 640, 480 }, { 800, 600 }, { 1024, 768 }, { 1280, 960 }, { 1600, 1200 } };
        u32 index = 0;
        archive.DoNat32(&index);
        display.Width = kSizes[std::min(index, 4u)][0];
        display.Height = kSizes[std::min(index, 4u)][1];
    } else
        DoFields(archive, display.Width, display.Height);
    // The depth came late but stands near the front, right after the size, so it cannot be read
    // with the other late fields below.
    if (layout >= kDepth) archive.DoNat32(&display.ColorDepth);
    // The u32() takes a value from the stream and drops it, as the nameless values below do.
    // Without them, the reads that follow would be out of step.
    DoFields(archive, display.TexturesQuality, u32(), display.ShaderQuality, display.Antialiasing, display.RefreshRate,
             syncs, isFull, filter, display.Shadows);
    if (layout >= kSize) DoFields(archive, u32());
    if (layout >= kSpareBool) DoFields(archive, bool());
    if (layout >= kSync) archive.DoNat32(&display.GpuSync);
    if (layout >= kCursor) archive.DoBool(&display.EmulateCursorGDI);
    // Only this layout has a bool here. Later ones store the number itself, in which true
    // corresponds to 2 and false to 0.
    if (layout == kVertexBool) {
        archive.DoBool(&isSoftware);
        display.VertexProcess = isSoftware ? 2 : 0;
    }
    if (layout >= kVertexProcess) archive.DoNat32(&display.VertexProcess);
    if (layout >= kParticles) archive.DoBool(&display.OptimizePartDyna);
    // Older layouts do hold a value for this, which had to be read above to reach the fields after
    // it, but it is not taken over.
    if (layout < kAntialiasing) display.Antialiasing = 0;
    display.FilterAnisoQ = filter == 2;
    display.DisplaySync = syncs;
    // The stored flag has the opposite sense: true becomes DisplayMode 0, and false becomes 1.
    display.DisplayMode = !isFull;
}

// Values that older programs stored in another form.
struct SOldCarQuality {
    // These wrappers hold references, so that a temporary one in a chunk's list of fields still
    // changes the setting itself. The DoField overload for each type does the conversion.
    u32& Quality; // older programs stored Quality - 1
};
struct SOldShadow {
    u32& Shadow; // older programs only stored whether all cars have a shadow, or just the player's own
};
struct SOldCacheSize {
    u64& Size; // older programs stored the size in 32 bits
};

void DoField(CClassicArchive& archive, SOldCarQuality& old)
{
    archive.DoNat32(&old.Quality);
    // A stored 2 becomes 3, and a stored 0xFFFFFFFF wraps around to 0, which is All Low. Because
    // of this step, the function fits reading only.
    ++old.Quality;
}

void DoField(CClassicArchive& archive, SOldShadow& old)
{
    bool isForAll = false;
    archive.DoBool(&isForAll);
    // In the list of PlayerShadow, 2 is All and 1 is Me. None, the number 0, cannot come from this
    // form.
    old.Shadow = isForAll ? 2 : 1;
}

void DoField(CClassicArchive& archive, SOldCacheSize& old)
{
    // DoNat32 takes a 32-bit variable, so the value is read into one and then widened. Passing the
    // setting itself would not fit its type.
    u32 size = 0;
    archive.DoNat32(&size);
    old.Size = size;
}

} // namespace

// The position of a text in the list is the number that the member holds and that files store.
// Moving a text would therefore change the meaning of saved settings and of comparisons: in
// PlayerShadow, All must stay 2 for PlayerShadowFor.
#define CHOICE(name, ...) ROW(name, EMwParam::Enum, .Offset = offsetof(Self, name), .Values = { __VA_ARGS__ })
#define FIRST_CHOICE(name, ...)                                                                                        \
    ROW(name, EMwParam::Enum, .Offset = offsetof(Self, name), .Tags = kStartsGroup, .Values = { __VA_ARGS__ })
// Makes three rows for one kind of file. `kind` serves both as a part of the row's name and as the
// index into Transfers. __VA_OPT__ puts in the comma only if there are more columns, so
// TRANSFER(Map) works without them.
#define TRANSFER(kind, ...) /* the other arguments are columns of its first row */                                     \
    FIELD_AS(FileTransferEnable##kind##Download, Transfers[kind].Download __VA_OPT__(, ) __VA_ARGS__),                 \
        FIELD_AS(FileTransferEnable##kind##Upload, Transfers[kind].Upload),                                            \
        FIELD_AS(FileTransferEnable##kind##Locators, Transfers[kind].Locators)
// The layout is a constant written into the lambda's body, so the lambda needs no capture.
#define OLD_DISPLAY(layout)                                                                                            \
    [](Self& config, CClassicArchive& archive) { ReadOldDisplay(*config.Display, archive, layout); }

// The list of fields in a chunk is its file format: with another order or type, existing files
// would be misread. A nameless value such as u32() or CFastString() keeps the place of one that
// has no member. To change what a chunk holds, mark the old one kLegacy, so that it can still be
// read, and add a chunk with a new number. Many members occur in several chunks; if a file has
// more than one of these, the one read last wins.
MW_CLASS_TABLE(CSystemConfig) = {
    .ClassId = 0x0B005000,
    .Factory = MwNew<CSystemConfig>,
    .Members = {
        FIELD(IsSafeMode),
        NODE(Display, CSystemConfigDisplay, .Access = kReadWrite | kRefusesNull),
        NODE(DisplaySafe, CSystemConfigDisplay, .Access = kReadWrite | kRefusesNull),
        FIELD(NetworkUseProxy),
        FIELD(NetworkProxyLogin),
        FIELD(NetworkProxyPassword, .Tags = kNotInTexts),
        FIELD(NetworkServerPort),
        FIELD(NetworkP2PServerPort),
        FIELD(NetworkClientPort),
        CHOICE(NetworkSpeed, "|NetworkSpeed|Custom", "|NetworkSpeed|Modem 56Kb", "|NetworkSpeed|DSL 2Mb",
            "|NetworkSpeed|DSL 8Mb", "|NetworkSpeed|DSL 20Mb", "|NetworkSpeed|Fiber 100Mb"),
        FIELD(NetworkDownloadRate),
        FIELD(NetworkUploadRate),
        FIELD(NetworkForceUseLocalAddress),
        FIELD(NetworkForceServerAddress),
        FIELD(NetworkServerBroadcastLength),
        FIELD(NetworkUseNatUPnP),
        FIELD(NetworkLastUsedMSAddress),
        FIELD(NetworkLastUsedMSPath),
        FIELD(FileTransferEnableDownload, .Tags = kStartsGroup),
        FIELD(FileTransferEnableUpload),
        VALUE(u32, FileTransferMaxCacheSize, GET(GetMaxCacheSize), SET(SetMaxCacheSize)),
        FIELD(EnableLocators),
        FIELD(AutoUpdateFromLocatorAtInternetConnection),
        FIELD(AutoUpdateFromLocator),
        FIELD(AutoUpdateLocatorDBUrl),
        TRANSFER(Avatar, .Tags = kStartsGroup),
        TRANSFER(Map),
        TRANSFER(MapMod),
        TRANSFER(MapSkin),
        TRANSFER(TagSkin),
        TRANSFER(VehicleSkin),
        TRANSFER(UnknownType),
        FIELD(IsIgnorePlayerSkins, .Tags = kStartsGroup),
        FIELD(IsSkipRollingDemo),
        FIELD(ProfileEnableMulti),
        FIELD(ProfileName),
        ACTION(SetProfileNameUnassigned),
        FIELD(PlayerInfoDisplaySize, .Min = 1, .Max = 5),
        CHOICE(PlayerInfoDisplayType, "Name", "Avatar", "Avatar and Name"),
        FIELD(EdDontConnect),
        FIELD(DisableReplayRecording),
        CHOICE(Qor3SeaQuality, "|SeaQuality|Low", "|SeaQuality|Medium", "|SeaQuality|High", "|SeaQuality|Very High"),
        CHOICE(Qor3BoatQuality, "|BoatQuality|All Low", "|BoatQuality|Low Opponents", "|BoatQuality|All High"),
        CHOICE(Qor3TeamMate, "|TeamMates|None", "|TeamMates|My Boat", "|TeamMates|All Boats"),
        CHOICE(Qor3Stem, "|TeamMates|None", "|TeamMates|My Boat", "|TeamMates|All Boats"),
        FIRST_CHOICE(SkCarQuality, "|CarQuality|All Low", "|CarQuality|Medium, Low Opponents",
            "|CarQuality|High, Medium Opponents", "|CarQuality|All High"),
        CHOICE(SkCarParticlesQuality, "|CarParticlesQuality|All Low", "|CarParticlesQuality|All Medium",
            "|CarParticlesQuality|High, Medium Opponents", "|CarParticlesQuality|All High"),
        CHOICE(PlayerShadow, "|PlayerShadow|None", "|PlayerShadow|Me", "|PlayerShadow|All"),
        CHOICE(PlayerOcclusion, "|PlayerOcclusion|None", "|PlayerOcclusion|Me", "|PlayerOcclusion|All"),
        CHOICE(SkOpponents, "|Opponents|Always Visible", "|Opponents|Hide Too Close"),
        FIELD(SkMaxOpponents),
        FIRST_CHOICE(SkBackgroundQuality, "|BackgroundQuality|Low", "|BackgroundQuality|Medium",
            "|BackgroundQuality|High"),
        FIELD(AudioEnabled, .Tags = kStartsGroup),
        FIELD(AudioSoundVolume, .Max = 1),
        FIELD(AudioMusicVolume, .Max = 1),
        FIELD(AudioSoundHdr),
        CHOICE(AudioGlobalQuality, "|AudioQuality|Low", "|AudioQuality|Normal", "|AudioQuality|High"),
        FIELD(AudioDevice_Oal),
        CHOICE(AudioAcceleration_Dx9, "|Audio|Auto", "|Audio|HardwareOnly", "|Audio|SoftwareOnly"),
        CHOICE(AudioQuality3d_Dx9, "|Audio|NoHrtf", "|Audio|HrtfLight", "|Audio|HrtfFull"),
        FIELD(AudioUseEFX),
        FIELD(AudioUseHRTF),
        FIELD(AudioDisableDoppler),
        CHOICE(AudioSpeakerConfig, "|Speaker|Use system config", "|Speaker|Mono", "|Speaker|Headphone",
            "|Speaker|Stereo min", "|Speaker|Stereo narrow", "|Speaker|Stereo wide", "|Speaker|Stereo max",
            "|Speaker|Quad", "|Speaker|Surround", "|Speaker|5.1", "|Speaker|7.1", "|Speaker|No speakers"),
        FIELD(InputsAlternateMethod),
        FIELD(InputsCaptureKeyboard),
        FIELD(InputsFreezeUnusedAxes),
        FIELD(InputsEnableRumble),
        FIRST_CHOICE(Advertising_Enabled, "Disabled", "Configurable", "Forced"),
        FIELD(Advertising_TunningCoef, .Min = -1, .Max = 1),
        FIELD(Advertising_DisabledByUser),
        FIELD(EnableCrashLogUpload, .Tags = kStartsGroup),
        FIELD(BlackListUrl),
        FIELD(AntiCheatServerUrl),
    },
    .Chunks = {
        {0x000, kLegacy, OLD_DISPLAY(kByIndex)},
        {0x001, kLegacy, STORES(CFastString(), CFastString(), it.NetworkUseProxy, it.NetworkProxyLogin,
            it.NetworkProxyPassword, CFastString(), it.NetworkServerPort, it.NetworkClientPort,
            it.NetworkForceUseLocalAddress, it.NetworkForceServerAddress)},
        {0x002, kLegacy, STORES(CFastString())},
        {0x003, kReadOnly},
        {0x004, kLegacy, STORES(it.AudioEnabled, it.AudioSoundVolume, it.AudioMusicVolume, it.AudioAcceleration_Dx9,
            it.AudioQuality3d_Dx9, it.AudioUseEFX, u32(), u32(), u32())},
        {0x005, kLegacy, STORES(it.Qor3SeaQuality, it.Qor3TeamMate, it.Qor3Stem)},
        {0x006, kLegacy, OLD_DISPLAY(kSize)},
        {0x007, kLegacy, STORES(CFastString(), CFastString(), CFastString(), bool(), u64())},
        {0x008, kCurrent, STORES(it.Language)},
        {0x009, kCurrent, STORES(CFastString(), CFastString(), CFastString(), CFastString(), CFastString(),
            CFastString())},
        {0x00A, kLegacy, OLD_DISPLAY(kSpareBool)},
        {0x00B, kCurrent, STORES(it.Qor3SeaQuality, it.Qor3TeamMate, it.Qor3Stem, it.Qor3BoatQuality)},
        {0x00C, kLegacy, STORES(it.IsIgnorePlayerSkins)},
        {0x00D, kLegacy, STORES(CFastString(), CFastString(), it.NetworkUseProxy, it.NetworkProxyLogin,
            it.NetworkProxyPassword, CFastString(), it.NetworkServerPort, it.NetworkClientPort,
            it.NetworkForceUseLocalAddress, it.NetworkForceServerAddress, u32())},
        {0x00E, kLegacy, [](Self& config, CClassicArchive& archive) {
            DoFields(archive, config.SkCarQuality, config.SkCarParticlesQuality, config.SkOpponents);
            // Unlike in the chunks with SOldCarQuality, the number is taken as it is, except that
            // 0 becomes 1. All Low can therefore not come from here.
            config.SkCarQuality = std::max(config.SkCarQuality, 1u);
            // The stored choice has to be read to get past it, but is then replaced by 1, Hide Too
            // Close. Chunk 0x010 does the same, while 0x011, with the same layout, keeps what was
            // stored.
            config.SkOpponents = 1;
        }},
        {0x00F, kLegacy, [](Self& config, CClassicArchive& archive) {
            // Both numbers are dropped and the chunk has nothing else, so the two options get the
            // values that ResetToDefaults also gives them.
            DoFields(archive, float(), float());
            config.InputsAlternateMethod = false;
            config.InputsFreezeUnusedAxes = true;
        }},
        {0x010, kLegacy, [](Self& config, CClassicArchive& archive) {
            DoFields(archive, SOldCarQuality{config.SkCarQuality}, config.SkCarParticlesQuality, u32(),
                config.SkOpponents);
            config.SkOpponents = 1;
        }},
        {0x011, kLegacy, STORES(SOldCarQuality{it.SkCarQuality}, it.SkCarParticlesQuality, u32(), it.SkOpponents)},
        {0x012, kLegacy, STORES(CFastString(), CFastString(), CFastString(), bool(), u32())},
        {0x013, kLegacy, STORES(SOldCarQuality{it.SkCarQuality}, it.SkCarParticlesQuality, u32(), it.SkOpponents,
            SOldShadow{it.PlayerShadow})},
        {0x014, kLegacy, OLD_DISPLAY(kSync)},
        {0x015, kLegacy, OLD_DISPLAY(kCursor)},
        {0x016, kLegacy, OLD_DISPLAY(kAntialiasing)},
        {0x017, kLegacy, OLD_DISPLAY(kDepth)},
        {0x018, kLegacy, OLD_DISPLAY(kVertexBool)},
        {0x019, kLegacy, OLD_DISPLAY(kVertexProcess)},
        {0x01A, kLegacy, STORES(CFastString(), CFastString(), it.NetworkUseProxy, it.NetworkProxyLogin,
            it.NetworkProxyPassword, CFastString(), it.NetworkServerPort, it.NetworkClientPort,
            it.NetworkForceUseLocalAddress, it.NetworkForceServerAddress, u32(), bool())},
        {0x01B, kLegacy, [](Self& config, CClassicArchive& archive) {
            DoFields(archive, SOldCarQuality{config.SkCarQuality}, config.SkCarParticlesQuality, u32(),
                config.SkOpponents, SOldShadow{config.PlayerShadow}, config.Display->OptimizePartDyna);
            // Chunk 0x01C has the same fields and keeps this one. Here it is read only to get past
            // it, and then switched off.
            config.Display->OptimizePartDyna = false;
        }},
        {0x01C, kLegacy, STORES(SOldCarQuality{it.SkCarQuality}, it.SkCarParticlesQuality, u32(), it.SkOpponents,
            SOldShadow{it.PlayerShadow}, it.Display->OptimizePartDyna)},
        {0x01D, kLegacy, STORES(it.IsIgnorePlayerSkins, it.IsSkipRollingDemo)},
        {0x01E, kLegacy, STORES(SOldCarQuality{it.SkCarQuality}, it.SkCarParticlesQuality, u32(), it.SkOpponents,
            SOldShadow{it.PlayerShadow})},
        {0x01F, kLegacy, OLD_DISPLAY(kParticles)},
        {0x020, kCurrent, [](Self& config, CClassicArchive& archive) {
            // Only the normal display is stored. No chunk holds DisplaySafe, which the constructor
            // sets up anew each time.
            archive.DoBool(&config.IsSafeMode);
            config.Display->Archive(archive); // the display settings lie in this chunk, with an end mark of their own
        }},
        {0x021, kLegacy, [](Self& config, CClassicArchive& archive) {
            DoFields(archive, float(), float(), config.InputsAlternateMethod);
            // This option is first stored by 0x022, after the same three fields, so here it gets
            // its default.
            config.InputsFreezeUnusedAxes = true;
        }},
        {0x022, kLegacy, STORES(float(), float(), it.InputsAlternateMethod, it.InputsFreezeUnusedAxes)},
        {0x023, kLegacy, STORES(it.FileTransferEnableDownload, it.FileTransferEnableUpload,
            SOldCacheSize{it.FileTransferMaxCacheSize}, it.AutoUpdateLocatorDBUrl)},
        {0x024, kLegacy, STORES(it.NetworkUseProxy, it.NetworkProxyLogin, it.NetworkProxyPassword, CFastString(),
            it.NetworkServerPort, it.NetworkClientPort, it.NetworkForceUseLocalAddress, it.NetworkForceServerAddress,
            u32())},
        {0x025, kLegacy, STORES(it.AudioSpeakerConfig)},
        {0x026, kLegacy, STORES(it.AudioEnabled, it.AudioSoundVolume, it.AudioMusicVolume, it.AudioGlobalQuality,
            it.AudioAcceleration_Dx9, it.AudioQuality3d_Dx9, it.AudioUseEFX)},
        {0x027, kLegacy, STORES(bool())},
        {0x028, kLegacy, STORES(it.AudioEnabled, it.AudioSoundVolume, it.AudioMusicVolume, it.AudioGlobalQuality,
            it.AudioAcceleration_Dx9, it.AudioQuality3d_Dx9, it.AudioUseEFX, it.AudioDisableDoppler,
            it.AudioSpeakerConfig)},
        {0x029, kLegacy, STORES(it.FileTransferEnableDownload, it.FileTransferEnableUpload,
            SOldCacheSize{it.FileTransferMaxCacheSize}, it.AutoUpdateFromLocatorAtInternetConnection,
            it.AutoUpdateLocatorDBUrl, it.BlackListUrl)},
        {0x02A, kLegacy, STORES(it.FileTransferEnableDownload, it.FileTransferEnableUpload,
            SOldCacheSize{it.FileTransferMaxCacheSize}, it.EnableLocators,
            it.AutoUpdateFromLocatorAtInternetConnection, it.AutoUpdateLocatorDBUrl, it.BlackListUrl)},
        {0x02B, kCurrent, STORES(it.Advertising_Enabled, it.Advertising_DisabledByUser, it.Advertising_TunningCoef)},
        {0x02C, kLegacy, STORES(SOldCarQuality{it.SkCarQuality}, it.SkCarParticlesQuality, u32(), it.SkOpponents,
            it.SkMaxOpponents, SOldShadow{it.PlayerShadow})},
        {0x02D, kLegacy, STORES(it.NetworkUseProxy, it.NetworkProxyLogin, it.NetworkProxyPassword,
            it.NetworkServerPort, it.NetworkClientPort, it.NetworkForceUseLocalAddress, it.NetworkForceServerAddress,
            u32())},
        {0x02E, kLegacy, STORES(it.FileTransferEnableDownload, it.FileTransferEnableUpload,
            SOldCacheSize{it.FileTransferMaxCacheSize}, it.EnableLocators,
            it.AutoUpdateFromLocatorAtInternetConnection, it.AutoUpdateLocatorDBUrl, it.BlackListUrl,
            it.EnableCrashLogUpload)},
        {0x02F, kLegacy, STORES(it.FileTransferEnableDownload, it.FileTransferEnableUpload,
            SOldCacheSize{it.FileTransferMaxCacheSize}, it.ProposesLargerCache, it.EnableLocators,
            it.AutoUpdateFromLocatorAtInternetConnection, it.AutoUpdateLocatorDBUrl, it.BlackListUrl,
            it.EnableCrashLogUpload)},
        {0x030, kLegacy, STORES(it.FileTransferEnableDownload, it.FileTransferEnableUpload,
            SOldCacheSize{it.FileTransferMaxCacheSize}, it.ProposesLargerCache, it.EnableLocators,
            it.AutoUpdateFromLocator, it.AutoUpdateFromLocatorAtInternetConnection, it.AutoUpdateLocatorDBUrl,
            it.BlackListUrl, it.EnableCrashLogUpload)},
        {0x031, kLegacy, STORES(it.NetworkUseProxy, it.NetworkProxyLogin, it.NetworkProxyPassword,
            it.NetworkServerPort, it.NetworkClientPort, it.NetworkForceUseLocalAddress, it.NetworkForceServerAddress,
            u32(), it.NetworkUseNatUPnP)},
        {0x032, kLegacy, STORES(it.NetworkUseProxy, it.NetworkProxyLogin, it.NetworkProxyPassword,
            it.NetworkServerPort, it.NetworkP2PServerPort, it.NetworkClientPort, it.NetworkForceUseLocalAddress,
            it.NetworkForceServerAddress, u32(), it.NetworkUseNatUPnP)},
        {0x033, kLegacy, STORES(it.SkCarQuality, it.SkCarParticlesQuality, u32(), it.SkOpponents, it.SkMaxOpponents,
            SOldShadow{it.PlayerShadow})},
        {0x034, kLegacy, STORES(it.SkCarQuality, it.SkCarParticlesQuality, u32(), it.SkOpponents, it.SkMaxOpponents,
            SOldShadow{it.PlayerShadow}, it.SkBackgroundQuality)},
        {0x035, kLegacy, STORES(bool(), it.NetworkLastUsedMSEnabled)},
        {0x036, kLegacy, STORES(it.NetworkUseProxy, it.NetworkProxyLogin, it.NetworkProxyPassword,
            it.NetworkServerPort, it.NetworkP2PServerPort, it.NetworkClientPort, it.NetworkServerBroadcastLength,
            it.NetworkForceUseLocalAddress, it.NetworkForceServerAddress, u32(), it.NetworkUseNatUPnP)},
        {0x037, kLegacy, [](Self& config, CClassicArchive& archive) {
            // Here the text is stored as it is, but ProfileCredential holds the enciphered form,
            // which 0x03F and the later chunks store directly. The plain copy is wiped once it has
            // been converted.
            CFastString plain;
            archive.DoString(&plain);
            config.ProfileCredential = EncipherStoredString(plain);
            WipeText(plain);
        }},
        {0x038, kLegacy, [](Self& config, CClassicArchive& archive) {
            // The name is stored as an id here, so it is read through a CMwId and then kept as
            // text, the form in which 0x048 stores it.
            CMwId name;
            archive.DoBool(&config.ProfileEnableMulti);
            name.Archive(archive);
            config.ProfileName = name.GetText(true);
        }},
        {0x039, kLegacy, [](Self& config, CClassicArchive& archive) {
            DoFields(archive, config.NetworkUseProxy, config.NetworkProxyLogin, config.NetworkProxyPassword,
                config.NetworkServerPort, config.NetworkP2PServerPort, config.NetworkClientPort,
                config.NetworkServerBroadcastLength, config.NetworkForceUseLocalAddress,
                config.NetworkForceServerAddress,
                     config.NetworkDownloadRate, config.NetworkUploadRate, config.NetworkUseNatUPnP);
            // This chunk has rates but no NetworkSpeed. The pair of 131072 and 16384 becomes speed
            // 3, which is also the default; for other rates, OnArchiveRead looks for the nearest
            // speed. In both cases it then replaces the rates read here by those that belong to
            // the speed.
            const bool isDefault = config.NetworkDownloadRate == 131072 && config.NetworkUploadRate == 16384;
            config.NetworkSpeed = isDefault ? 3 : kUnknownSpeed;
        }},
        {0x03A, kCurrent, STORES(it.PeriodicText1, it.PeriodicText2, it.PeriodSeconds, it.PeriodLastDate)},
        {0x03B, kLegacy, [](Self& config, CClassicArchive& archive) {
            u32 version = 0;
            // If the version is refused, nothing more is read and the audio settings stay as they
            // were.
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, config.AudioEnabled, config.AudioSoundVolume, config.AudioMusicVolume,
                config.AudioGlobalQuality, config.AudioAcceleration_Dx9, config.AudioQuality3d_Dx9, config.AudioUseEFX,
                config.AudioDisableDoppler, config.AudioSpeakerConfig, config.AudioDevice_Oal);
        }},
        {0x03C, kLegacy, [](Self& config, CClassicArchive& archive) {
            archive.DoNat32(&config.PlayerInfoDisplaySize);
            // The stored size is not taken over but replaced by 3, the default. Chunk 0x03D treats
            // it in the same way, and 0x04A is the one that keeps it.
            config.PlayerInfoDisplaySize = 3;
        }},
        {0x03D, kLegacy, [](Self& config, CClassicArchive& archive) {
            DoFields(archive, config.IsIgnorePlayerSkins, config.IsSkipRollingDemo, config.PlayerInfoOption,
                     config.PlayerInfoDisplaySize);
            config.PlayerInfoDisplaySize = 3;
        }},
        {0x03E, kCurrent, STORES(it.StampDate, it.StampValue)},
        {0x03F, kLegacy, STORES(it.ProfileCredential)},
        {0x040, kLegacy, STORES(it.InputsAlternateMethod, it.InputsFreezeUnusedAxes, it.InputsEnableRumble)},
        {0x041, kLegacy, STORES(CFastString())},
        {0x042, kLegacy, STORES(bool())},
        {0x043, kLegacy, STORES(bool(), it.NetworkLastUsedMSEnabled, it.NetworkLastUsedMSAddress,
            it.NetworkLastUsedMSPath)},
        {0x044, kLegacy, [](Self& config, CClassicArchive& archive) {
            DoFields(archive, config.NetworkLastUsedMSEnabled, config.NetworkLastUsedMSAddress,
                config.NetworkLastUsedMSPath);
            archive.DoArray(&config.SavedValues);
        }},
        {0x045, kCurrent, STORES(it.InputsAlternateMethod, it.InputsFreezeUnusedAxes, it.InputsEnableRumble,
            it.InputsCaptureKeyboard)},
        {0x046, kLegacy, STORES(it.ProfileCredential, it.ProfileOption3)},
        {0x047, kCurrent, STORES(it.ExtraOption)},
        {0x048, kCurrent, STORES(it.ProfileEnableMulti, it.ProfileName)},
        {0x049, kCurrent, STORES(it.SavedDate)},
        {0x04A, kCurrent, STORES(it.IsIgnorePlayerSkins, it.IsSkipRollingDemo, it.PlayerInfoOption,
            it.PlayerInfoDisplayType, it.PlayerInfoDisplaySize)},
        {0x04B, kLegacy, STORES(it.ProfileCredential, it.ProfileOption1, it.ProfileOption2, bool(), it.ProfileOption3)},
        {0x04C, kLegacy, STORES(bool(), bool())},
        {0x04D, kLegacy, STORES(it.ProfileCredential, it.ProfileOption1, it.ProfileOption2, it.ProfileOption3)},
        {0x04E, kCurrent, [](Self& config, CClassicArchive& archive) {
            // The count has to come first: when reading, the loop goes through as many names as
            // the list has by then.
            archive.DoCount(&config.ProfileNames, 4);
            for (CFastString& name : config.ProfileNames) archive.DoString(&name);
        }},
        {0x04F, kCurrent, STORES(it.AudioEnabled, it.AudioSoundVolume, it.AudioMusicVolume, it.AudioGlobalQuality,
            it.AudioAcceleration_Dx9, it.AudioQuality3d_Dx9, it.AudioUseEFX, it.AudioDisableDoppler, it.AudioOption,
            it.AudioSpeakerConfig, it.AudioDevice_Oal)},
        {0x050, kCurrent, STORES(it.EdDontConnect)},
        {0x051, kCurrent, STORES(it.SavedText)},
        {0x052, kCurrent, STORES(it.SkCarQuality, it.SkCarParticlesQuality, it.PlayerShadow, it.PlayerOcclusion,
            it.SkOpponents, it.SkMaxOpponents, it.SkBackgroundQuality)},
        {0x053, kLegacy, STORES(it.AudioSoundHdr)},
        {0x054, kCurrent, STORES(it.FileTransferEnableDownload, it.FileTransferEnableUpload,
            it.FileTransferMaxCacheSize, it.ProposesLargerCache, it.EnableLocators, it.AutoUpdateFromLocator,
            it.AutoUpdateFromLocatorAtInternetConnection, it.AutoUpdateLocatorDBUrl, it.BlackListUrl,
            it.EnableCrashLogUpload)},
        {0x055, kCurrent, STORES(it.ProfileCredential, it.ProfileOption1, it.ProfileOption2, it.ProfileOption3,
            it.ProfileOption4)},
        {0x056, kCurrent, STORES(it.AudioSoundHdr, it.AudioUseHRTF, s32(), s32(), bool(), bool())},
        {0x057, kCurrent, [](Self& config, CClassicArchive& archive) {
            // NetworkProxyPassword is plain text in memory, so this enciphered copy goes through
            // the archive in its place. When reading, DoFields fills the copy, and the last step
            // turns it back into the member.
            CFastString password = archive.IsWriting ? EncipherStoredString(config.NetworkProxyPassword) : "";
            DoFields(archive, config.NetworkUseProxy, config.NetworkProxyLogin, password, config.NetworkServerPort,
                     config.NetworkP2PServerPort, config.NetworkClientPort, config.NetworkServerBroadcastLength,
                     config.NetworkForceUseLocalAddress, config.NetworkForceServerAddress, config.NetworkDownloadRate,
                     config.NetworkUploadRate, config.NetworkUseNatUPnP, config.NetworkLastUsedMSEnabled,
                     config.NetworkLastUsedMSAddress, config.NetworkLastUsedMSPath);
            archive.DoArray(&config.SavedValues);
            archive.DoNat32(&config.NetworkSpeed);
            if (!archive.IsWriting && !DecipherStoredString(password, &config.NetworkProxyPassword))
                config.NetworkProxyPassword = password; // this text is not encrypted, so it is the password itself
        }},
        {0x058, kCurrent, STORES(it.SkinTextureDefinitionMode)},
        {0x059, kCurrent, [](Self& config, CClassicArchive& archive) {
            // No count is stored, so the number and order of the entries in Transfers are part of
            // the file format. A further kind of file would need a new chunk.
            for (auto& [download, upload, locators] : config.Transfers) DoFields(archive, download, upload, locators);
        }},
        {0x05A, kCurrent, STORES(it.DisableReplayRecording, it.MiscFlag1, it.MiscFlag2, it.MiscFlag3,
            it.LastOpenedStartPage, it.MiscValue2, it.MiscValue3, it.MiscText1, it.MiscText2, it.MiscReal1,
            it.MiscReal2)},
        {0x05B, kCurrent, [](Self& config, CClassicArchive& archive) {
            u32 version = 1;
            // The text is passed on only if the version is accepted; otherwise AntiCheatServerUrl
            // keeps its value.
            if (CheckChunkVersion(archive, &version)) archive.DoString(&config.AntiCheatServerUrl);
        }},
    },
};

// What connections can download and upload, in bytes per second. `Applied` leaves an eighth of this free for other
// programs.
constexpr u32 kSpeeds[][2] = {
    { 7168, 4300 }, { 262144, 16384 }, { 786432, 49152 }, { 2097152, 131072 }, { 10485760, 655360 }
};
// The product is formed in 64 bits, because 7 times a rate above 613566756 does not fit in 32. The
// division rounds down, so 4300 gives 3762.
static u32 Applied(u32 rate) { return u32(u64(rate) * 7 / 8); }

// Both displays must exist before ResetToDefaults runs, since it resets one and the presets read
// the active one. Without an engine, RefusesCustomData keeps its initial value; with one, only the
// exact text "1" turns it on.
CSystemConfig::CSystemConfig() : Display(new CSystemConfigDisplay), DisplaySafe(new CSystemConfigDisplay)
{
    DisplaySafe->InitSafe(640, 480);
    ResetToDefaults();
    if (const CSystemEngine* const engine = CSystemEngine::s_Instance)
        RefusesCustomData = engine->GetSettings().ReadIniString("RefuseCustomData") == "1";
}

// A language in the settings of the program counts before that of the system.
void CSystemConfig::ReadLanguage()
{
    const CSystemEngine* const engine = CSystemEngine::s_Instance;
    // The language of the system is set first: it stays if there is no engine, and otherwise it is
    // passed on to ReadIniString below.
    Language = GetSystemLanguageCode();
    if (engine) Language = engine->GetSettings().ReadIniString("Language", Language);
}

// Resets the settings but not the profile: ProfileName, ProfileNames and ProfileCredential, for
// instance, are left alone. The display comes first, because both presets take their level from
// it. In safe mode, Display keeps its values. NeedsSave is not set here, so that is up to a caller
// who wants the result in the file.
void CSystemConfig::ResetToDefaults()
{
    ReadLanguage();
    if (!IsSafeMode) Display->ResetNormal();

    // Speed 3 gives 688128 bytes per second for downloads and 43008 for uploads, which is seven
    // eighths of its row in kSpeeds.
    ApplyNetworkSpeed(3);
    NetworkUseProxy = NetworkForceUseLocalAddress = NetworkUseNatUPnP = false;
    NetworkProxyLogin = NetworkProxyPassword = "";
    NetworkServerPort = 2350;
    NetworkP2PServerPort = 3450;
    NetworkClientPort = 0;
    NetworkServerBroadcastLength = 10;
    NetworkForceServerAddress = "0.0.0.0:0";

    FileTransferEnableDownload = FileTransferEnableUpload = ProposesLargerCache = true;
    // These are 629145600 bytes. The shift is done in int, so with 2048 or more in place of 600
    // the result would no longer fit.
    FileTransferMaxCacheSize = 600 << 20;
    EnableLocators = AutoUpdateFromLocator = EnableCrashLogUpload = true;
    AutoUpdateFromLocatorAtInternetConnection = false;
    AutoUpdateLocatorDBUrl = BlackListUrl = AntiCheatServerUrl = "";
    std::ranges::fill(Transfers, STransfer());

    AudioEnabled = AudioSoundHdr = AudioUseEFX = true;
    AudioUseHRTF = AudioDisableDoppler = AudioOption = false;
    AudioSoundVolume = 1;
    AudioMusicVolume = 0.6667f;
    AudioAcceleration_Dx9 = AudioQuality3d_Dx9 = AudioSpeakerConfig = 0;
    AudioGlobalQuality = 1;
    AudioDevice_Oal = "|Device|Default";

    SkinTextureDefinitionMode = PlayerInfoOption = 0;
    IsIgnorePlayerSkins = IsSkipRollingDemo = DisableReplayRecording = false;
    PlayerInfoDisplayType = 2;
    PlayerInfoDisplaySize = 3;
    Qor3SeaQuality = Qor3BoatQuality = Qor3TeamMate = Qor3Stem = 1;
    // The values above stay only if the preset finds no level from 1 to 4. What it does to
    // SkBackgroundQuality does not last, as that is set again below.
    ApplyBoatPreset();
    SkCarQuality = SkCarParticlesQuality = PlayerShadow = SkOpponents = 1;
    PlayerOcclusion = SkBackgroundQuality = 2;
    // The largest u32 stays only if the active display has no Preset from 1 to 4. Otherwise
    // ApplyCarPreset, which must come after these lines, sets a number from 4 to 16.
    SkMaxOpponents = 0xFFFFFFFF;
    ApplyCarPreset();

    InputsAlternateMethod = InputsCaptureKeyboard = false;
    InputsFreezeUnusedAxes = InputsEnableRumble = true;
    Advertising_Enabled = 1;
    Advertising_DisabledByUser = false;
    Advertising_TunningCoef = 0;
    PeriodicText1 = PeriodicText2 = "";
    // This is one day.
    PeriodSeconds = 86400;
    PeriodLastDate = StampDate = {};
    StampValue = {};
}

// Speeds 1 to 5 take their rates from the row with index speed - 1, so speed 2 gives 229376 for
// downloads and 14336 for uploads. A higher number sets both rates to 0. Speed 0 has to return
// before the lookup, because speed - 1 would wrap around.
void CSystemConfig::ApplyNetworkSpeed(u32 speed)
{
    NetworkSpeed = speed;
    if (speed == 0) return; // the user has chosen the rates, so they stay
    const bool isKnown = speed <= std::size(kSpeeds);
    NetworkDownloadRate = isKnown ? Applied(kSpeeds[speed - 1][0]) : 0;
    NetworkUploadRate = isKnown ? Applied(kSpeeds[speed - 1][1]) : 0;
}

void CSystemConfig::OnArchiveRead()
{
    // What was just read is what the file holds, so there is nothing to save. The adjustments
    // below do not count as changes either.
    NeedsSave = false;
    ReadLanguage(); // the user may have chosen another language since these settings were saved
    if (NetworkSpeed >= kUnknownSpeed) {
        // Compares rates by their ratio and not by their difference, since the speeds lie far
        // apart. A rate of 1200000 is nearer to 688128 by difference, but the ratios are about
        // 1.74 to that and 1.53 to 1835008, so the result is speed 4.
        const auto distance = [this](const u32(&speed)[2]) {
            const double rate = Applied(speed[0]), own = NetworkDownloadRate;
            return std::max(rate, own) / std::min(rate, own);
        };
        // Below 7168, the answer is speed 1 without a search. This also keeps a rate of 0 away
        // from the division in `distance`.
        const bool isSlowest = NetworkDownloadRate < kSpeeds[0][0];
        NetworkSpeed = isSlowest ? 1 : u32(std::ranges::min_element(kSpeeds, {}, distance) - kSpeeds) + 1;
    }
    // For speeds 1 to 5, this replaces the saved rates by those of the table, so a change in
    // kSpeeds also reaches existing settings. With speed 0, the saved rates stay.
    ApplyNetworkSpeed(NetworkSpeed);
}

void CSystemConfig::ApplyBoatPreset()
{
    const CSystemConfigDisplay& display = ActiveDisplay();
    // Without Customize, the level follows from AutoScale: 0 gives 1, 2 gives 3, and other values
    // give 2. Level 4 can therefore only come from Preset.
    const u32 level = display.Customize ? display.Preset : display.AutoScale == 0 ? 1 : display.AutoScale == 2 ? 3 : 2;
    // Any other level leaves the settings as they are. The check also keeps level - 1 from
    // wrapping around at 0.
    if (level < 1 || level > 4) return;
    Qor3SeaQuality = level - 1;
    Qor3BoatQuality = Qor3TeamMate = Qor3Stem = level <= 2 ? 1 : 2;
    // The background has three choices where the sea has four, so levels 3 and 4 both give 2, its
    // highest one.
    SkBackgroundQuality = std::min(level - 1, 2u);
}

void CSystemConfig::ApplyCarPreset()
{
    // The row with index n - 1 belongs to level n. Apart from MaxOpponents, the numbers are
    // positions in the CHOICE lists: level 1 has the shadow None, the occlusion Me and 4
    // opponents.
    constexpr struct {
        u32 Cars, Particles, Shadow, Background, Occlusion, MaxOpponents;
    } kPresets[] = { { 0, 0, 0, 0, 1, 4 }, { 1, 1, 1, 0, 2, 6 }, { 2, 1, 2, 1, 2, 10 }, { 2, 3, 2, 2, 2, 16 } };
    // Unlike ApplyBoatPreset, this takes Preset even if Customize is off. The check that follows
    // keeps the index inside the table, and leaves the settings alone for other levels.
    const u32 level = ActiveDisplay().Preset;
    if (level < 1 || level > 4) return;
    const auto& preset = kPresets[level - 1];
    SkCarQuality = preset.Cars;
    SkCarParticlesQuality = preset.Particles;
    PlayerShadow = preset.Shadow;
    SkBackgroundQuality = preset.Background;
    PlayerOcclusion = preset.Occlusion;
    SkMaxOpponents = preset.MaxOpponents;
}

// 2 covers all players and 1 only the local one. Any other number, also one above 2, means no
// shadow.
bool CSystemConfig::PlayerShadowFor(bool isLocalPlayer) const
{
    return PlayerShadow == 2 || (PlayerShadow == 1 && isLocalPlayer);
}

// Follows the same rule as PlayerShadowFor. The car presets use only 1 and 2 here, so with them at
// least the local player has occlusion.
bool CSystemConfig::PlayerOcclusionFor(bool isLocalPlayer) const
{
    return PlayerOcclusion == 2 || (PlayerOcclusion == 1 && isLocalPlayer);
}

// Does nothing without a file or without something to save. With NeedsSave, this whole object is
// written. Otherwise the file is read into a second object and the recorded changes are applied to
// that one, so other differences between this object and its file do not get saved.
void CSystemConfig::Flush()
{
    if (!Fid || (!NeedsSave && m_UnsavedChanges.empty())) return;
    // This reference keeps hold of the file entry while it is not linked to this object.
    const CMwNodRef<CSystemFid> file(Fid);
    file->UnlinkNod(); // otherwise LoadNodRefFromFid would return this object and not read the file
    const auto inFile = NeedsSave ? CMwNodRef<CSystemConfig>() : LoadNodRefFromFid<CSystemConfig>(*file);
    // If the file was not read, either because of NeedsSave or because loading gave nothing, this
    // object itself is written.
    CSystemConfig& saved = inFile ? *inFile : *this;
    // If `saved` is this object, the changes run on it here, and once more in the next call if
    // writing fails. A change must therefore give the same result when it is repeated.
    for (const auto& change : m_UnsavedChanges) change(saved);
    const SResult written = CSystemArchiveNod::SaveNodToFid(*file, saved);
    // This comes before the result is checked, so that the entry leads to this object again even
    // if writing failed.
    file->AttachNod(*this);
    // The recorded changes and NeedsSave are still in place at this point, so the next Flush tries
    // again.
    if (!written) return;
    MakePrivate(file->GetFullFileName());
    m_UnsavedChanges.clear();
    NeedsSave = false;
}
