#pragma once

#include "system/config/config_display.h"
#include "system/packed_date_time.h"

#include <array>
#include <functional>

// The settings of the user and of this machine. They are kept in a file of their own, which is written again when
// something has changed.
class CSystemConfig : public CMwNod {
    MW_CLASS(CSystemConfig, CMwNod)

    static inline CSystemConfig* s_Instance = nullptr; // the settings of the running application, or null

    CSystemConfig();
    void OnArchiveRead() override;

    void ResetToDefaults();
    void ReadLanguage();
    void ApplyNetworkSpeed(u32 speed);
    void ApplyBoatPreset();
    void ApplyCarPreset();
    const CSystemConfigDisplay& ActiveDisplay() const { return IsSafeMode ? *DisplaySafe : *Display; }
    bool PlayerShadowFor(bool isLocalPlayer) const;
    bool PlayerOcclusionFor(bool isLocalPlayer) const;
    // Changes a setting of this object or of its Display. Returns false if the setting has that value already.
    template <class Part, class T> bool Change(T Part::*setting, const std::type_identity_t<T>& value)
    {
        const auto change = [=](CSystemConfig& config) {
            CMwNod& part = std::is_same_v<Part, CSystemConfig> ? static_cast<CMwNod&>(config) : *config.Display;
            return std::exchange(static_cast<Part&>(part).*setting, value) != value;
        };
        if (!change(*this)) return false;
        m_UnsavedChanges.push_back(change);
        return true;
    }
    // Saves the settings that Change has changed. All other settings in the file stay as they are, because another
    // program may have saved them. If NeedsSave is set, saves all settings.
    void Flush();
    void SetProfileNameUnassigned() { ProfileName.clear(); }

    struct STransfer {
        bool Download = true, Upload = true, Locators = true;
    };
    enum ETransfer { Avatar, Map, MapMod, MapSkin, TagSkin, VehicleSkin, UnknownType, kTransferCount };

    bool NeedsSave = true; // if set, Flush saves all settings, not only those that Change has changed

    // The settings. Most get their defaults in ResetToDefaults, which the constructor calls.
    CFastString Language;
    bool IsSafeMode = false;
    // DisplaySafe is for the safe mode, and gets its values anew at every start
    CMwNodRef<CSystemConfigDisplay> Display, DisplaySafe;

    u32 NetworkSpeed = 0;                               // which kind of connection; 0: custom
    u32 NetworkUploadRate = 0, NetworkDownloadRate = 0; // in bytes per second
    bool NetworkUseProxy = false;
    CFastString NetworkProxyLogin, NetworkProxyPassword;
    u32 NetworkServerPort = 0, NetworkP2PServerPort = 0, NetworkClientPort = 0, NetworkServerBroadcastLength = 0;
    bool NetworkForceUseLocalAddress = false;
    CFastString NetworkForceServerAddress;
    bool NetworkUseNatUPnP = false, NetworkLastUsedMSEnabled = true;
    CFastString NetworkLastUsedMSAddress, NetworkLastUsedMSPath;

    SPackedDateTime SavedDate;
    CFastString SavedText;
    CFastBuffer<u32> SavedValues;
    bool ProfileEnableMulti = true;
    CFastString ProfileName, ProfileCredential; // the credential is enciphered
    bool ProfileOption1 = false, ProfileOption2 = false, ProfileOption3 = false, ProfileOption4 = true;
    CFastBuffer<CFastString> ProfileNames;

    bool FileTransferEnableDownload = true, FileTransferEnableUpload = true, ProposesLargerCache = true;
    u64 FileTransferMaxCacheSize = 0;
    bool EnableLocators = true, AutoUpdateFromLocator = true, AutoUpdateFromLocatorAtInternetConnection = false;
    CFastString AutoUpdateLocatorDBUrl;
    STransfer Transfers[kTransferCount];
    CFastString BlackListUrl, AntiCheatServerUrl;
    bool EnableCrashLogUpload = true;
    bool ExtraOption = false;
    bool RefusesCustomData = false; // refuses other players' custom data: "RefuseCustomData=1" in CSystemSettings

    bool AudioEnabled = true, AudioSoundHdr = true;
    float AudioSoundVolume = 0, AudioMusicVolume = 0;
    u32 AudioAcceleration_Dx9 = 0, AudioQuality3d_Dx9 = 0, AudioSpeakerConfig = 0, AudioGlobalQuality = 0;
    CFastString AudioDevice_Oal;
    bool AudioUseEFX = true, AudioUseHRTF = false, AudioDisableDoppler = false, AudioOption = false;

    u32 SkinTextureDefinitionMode = 0;
    bool IsIgnorePlayerSkins = false, IsSkipRollingDemo = false, DisableReplayRecording = false;
    u32 PlayerInfoDisplayType = 0, PlayerInfoDisplaySize = 0, PlayerInfoOption = 0;
    u32 Qor3SeaQuality = 0, Qor3BoatQuality = 0, Qor3TeamMate = 0, Qor3Stem = 0;
    u32 SkCarQuality = 0, SkCarParticlesQuality = 0, PlayerShadow = 0, PlayerOcclusion = 0;
    u32 SkOpponents = 0, SkMaxOpponents = 0, SkBackgroundQuality = 0;

    bool InputsAlternateMethod = false, InputsFreezeUnusedAxes = true, InputsEnableRumble = true;
    bool InputsCaptureKeyboard = false;
    u32 Advertising_Enabled = 0;
    bool Advertising_DisabledByUser = false;
    float Advertising_TunningCoef = 0;

    CFastString PeriodicText1, PeriodicText2;
    u32 PeriodSeconds = 0;
    SPackedDateTime PeriodLastDate, StampDate;
    std::array<u8, 16> StampValue = {};
    bool EdDontConnect = false, MiscFlag1 = false, MiscFlag2 = false, MiscFlag3 = false;
    u32 LastOpenedStartPage = 0, MiscValue2 = 0, MiscValue3 = 0;
    CFastString MiscText1, MiscText2;
    float MiscReal1 = 0, MiscReal2 = 0;

private:
    u32 GetMaxCacheSize() const { return u32(FileTransferMaxCacheSize); }
    void SetMaxCacheSize(u32 size) { FileTransferMaxCacheSize = size; }

    std::vector<std::function<void(CSystemConfig&)>> m_UnsavedChanges;
};
