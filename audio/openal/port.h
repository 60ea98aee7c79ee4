#pragma once

#include "audio/buffer_keeper.h"
#include "audio/openal/device.h"
#include "audio/openal/room.h"
#include "audio/port.h"

// The port that plays sounds on a device, through OpenAL.
class COalAudioPort : public CAudioPort {
    MW_CLASS(COalAudioPort, CAudioPort)

    ~COalAudioPort() override;
    void ApplyConfig(const CSystemConfig& config) override;
    // Opens the device `DeviceName`, or else the system's default device. Returns false if OpenAL is missing or the
    // device cannot be used.
    bool Init();

    const SOal& GetLibrary() const { return *m_Oal; }
    const COalRoom* GetRoom() const { return m_Room.get(); } // null without EFX
    void EnumerateDevices();
    // Silences a source now, and deletes it a moment later with `buffers`. If it were deleted at once, there would be a
    // click.
    void EndSource(u32 source, const CMwNodRef<CAudioBufferKeeper>& keeper, std::span<const u32> buffers = {});
    void DeleteEndedSources(u32 minMs = 0); // only those that ended at least `minMs` ago
    void EdRefreshAllSounds() override
    {
        CAudioPort::EdRefreshAllSounds();
        DeleteEndedSources(); // because the files of the sounds may have changed
    }

    CFastString DeviceName;
    bool SettingUseEFX = true, SettingUseHRTF = false;
    CFastArray<CMwNodRef<COalDevice>> OalDevices;

protected:
    std::unique_ptr<CAudioVoice> CreateVoice(CAudioSound& sound) override;
    CMwNodRef<CAudioBufferKeeper> CreateKeeper(CPlugFileSnd& file) override;
    u32 GetMaxHeardSounds() const override { return Manager_MonoSources / 2; } // tyres, for example, need two sources
    void SetReverb(const CPlugAudioEnvironment& environment) override;
    void UpdateDevice() override;
    void SetRendersInSteps(bool inSteps) override;
    void RenderStep(u32 ms) override;

private:
    bool OpenDevice(bool isLoopback);
    void CloseDevice();
    void EnumerateDevicesNames_WriteToLog();
    void EnumerateDevices_WriteToLog();
    bool IsEfxEnabled() const { return m_Room != nullptr; }
    u32 GetAvailableSources() const;
    CFastString GetSoundCountsText() const;

    const SOal* m_Oal = nullptr;
    ALCdevice* m_Device = nullptr;
    ALCcontext* m_Context = nullptr;
    SOalExtensions m_Extensions;
    std::unique_ptr<COalRoom> m_Room;
    bool m_IsLoopback = false;
    struct SEndedSource {
        u32 Id, EndMs;
        CMwNodRef<CAudioBufferKeeper> Keeper; // keeps the samples that the source may still be playing
        std::vector<u32> Buffers;
    };
    std::vector<SEndedSource> m_EndedSources;
    u32 m_LastOpeningTime = 0; // when UpdateDevice last tried to open a device, in ms
    u32 m_RenderRest = 0;      // the part of a sample that RenderStep has left for its next call, in thousandths
    u32 Manager_MonoSources = 0, Manager_StereoSources = 0;
    CFastStringInt OpenALDllPath = u"libopenal.so.1";
};

class COalAudioBufferKeeper : public CAudioBufferKeeper {
    MW_CLASS(COalAudioBufferKeeper, CAudioBufferKeeper)

    COalAudioBufferKeeper(CPlugFileSnd& file, const SOal& oal) : CAudioBufferKeeper(file), m_Oal(oal) {}
    ~COalAudioBufferKeeper() override { DeleteBuffer(); }

    void Prepare() override { GetOrCreateBuffer(); }
    void Forget() override
    {
        DeleteBuffer();
        CAudioBufferKeeper::Forget();
    }
    u32 GetOrCreateBuffer(); // OpenAL's buffer with the samples of the file; 0 if there are none
    void DeleteBuffer();

private:
    u32 GetNbUses() const { return GetRefCount() - 1; }

    const SOal& m_Oal;
    u32 m_Buffer = 0;
};

// Creates the port that suits the machine: a silent one if the machine has no sound.
CMwNodRef<CAudioPort> MakeAudioPort(const CSystemConfig& config);
