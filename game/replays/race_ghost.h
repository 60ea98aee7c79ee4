#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"
#include "game/identifier.h"
#include "game/race_result.h"
#include "game/replays/ghost.h"
#include "input/event_store.h"

class CGameScene;

// The player of a ghost and the vehicle: all that a scene needs to show them.
struct SGhostDriver {
    static constexpr u32 kMaxSkins = 5;

    void SetSkin(CSystemPackDesc* vehicleSkin); // null removes all skins
    CFastStringInt GetSkinName() const;
    bool operator==(const SGhostDriver&) const = default;

    SGameCtnIdentifier Vehicle;
    std::vector<CMwNodRef<CSystemPackDesc>> Skins; // the vehicle's skin comes first, if there is one
    GmColor LightTrailColor{ 1, 0, 0 };
    CFastStringInt Nickname, AvatarName;
    CFastString Login;
    CMwId MobilId;
};

// The inputs of a race, and the program with which it was driven.
struct SGhostInputEvents {
    SGhostInputEvents();
    enum EForm { kWithoutExtra, kCurrent };
    void Archive(CClassicArchive& archive, EForm form);
    void ArchiveProgram(CClassicArchive& archive); // reads or writes with which program the race was driven
    void Clear();
    void CopyFrom(const SGhostInputEvents& other);
    u32 GetExeChecksum() const;

    u32 Duration = 0; // in ms; 0 if there are no events
    SInputEventStore Store;
    CFastString Version;
    std::optional<u32> ExeChecksum = {}; // the checksum of the recording program; none: this program
    u32 OsKind, CpuKind = 0;
    CFastString RaceSettings;
    u32 Extra = 0;
};

// A record that ghosts load and save unchanged, because the meaning of its fields is unknown.
struct SGhostRecord {
    u32 A = 0, B = 0, C = 0;
    CFastString Text = {}; // empty in records of a kind that has no text
    std::vector<u8> Data = {};
};

// The race of one player: the player's inputs, the result, and who the player is.
class CGameCtnGhost : public CGameGhost {
    MW_CLASS(CGameCtnGhost, CGameGhost)

    static constexpr u32 kCurrentFormat = 8;

    ~CGameCtnGhost() override;
    void OnArchiveRead() override;

    void StartRecord(CGamePlayer* player, u32 startTime);
    void StopRecord() { StopRecording(); }
    void ComputeGhostUid();
    bool IsEventsOnly() const { return Events.Duration != 0 && GetSamples().GetCount() == 0; }
    void CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const;

    // Returns a copy of the ghost to show in a scene. It has the same `Driver`, and shares the samples, but has no
    // result and no inputs.
    CMwNodRef<CGameCtnGhost> CloneForScene() const;
    void CreateSceneGhost(s32 usage, CGameScene& gameScene);
    void AddToScene(s32 startTime);
    void RemoveFromScene();
    void SetLightTrailColor(const GmColor& color);

    SGhostDriver Driver;
    SGameCtnGhostRaceResult Result;
    SGhostInputEvents Events;
    u8 GhostKind = 255;
    CMwId GhostUid, GhostTag;
    u32 GhostFormat = kCurrentFormat;
    std::vector<SGhostRecord> AuxRecords, AuxTextRecords;
    SGhostRecord ExtraBlock{ .A = 1 };
    CMwNodRef<CGameMobil> SceneGhost; // the mobil that shows this ghost

private:
    void ReadSkin(CClassicArchive& archive, bool hasChecksum);
    void ArchiveSkins(CClassicArchive& archive);
    void ArchiveCheckpointTimes(CClassicArchive& archive);
    void ArchiveUid256(CClassicArchive& archive);
    const GmColor& GetLightTrailColor() const { return Driver.LightTrailColor; }
    u32 GetExeChecksum() const { return Events.GetExeChecksum(); }
    void SetExeChecksum(u32 checksum) { Events.ExeChecksum = checksum; }

    // How often the clock had jumped when the recording began, and when it ended. Ghosts load and save these values
    // unchanged, and do not use them.
    u32 RecordStartCounter = 0, RecordStopCounter = 0;
    bool HasGhostFormat = false;
    std::optional<std::array<u8, 32>> m_Uid256;
    CMwNodLink<CGameScene> m_GameScene;
};
