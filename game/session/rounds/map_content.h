#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "core/text/text.h"
#include "game/identifier.h"
#include "system/crypto/digest.h"

#include <deque>
#include <optional>
#include <unordered_map>

class CClassicArchive;
class CGameCtnNetwork;
class CSystemFid;
class CSystemPackDesc;
struct SGameMapFile;

// What maps need besides themselves, and what the players wear on their vehicles. The host of a game finds it out and
// tells the others. Each machine fetches what it lacks: first that of the current map, then that of the next one.
class CGameMapContent {
public:
    explicit CGameMapContent(CGameCtnNetwork& session);
    ~CGameMapContent();

    // Of a host. Those of a large title's files take long the first time: nobody is held up meanwhile.
    CMwRoutine TakeChecksums();
    void Prepare(bool isOnlyNext);
    void SendTo(u8 player);
    void Forget();
    std::vector<SGameCtnIdentifier> GetVehicles() const; // of both maps, each once

    // What a host says.
    void OnFiles(CClassicArchive& archive);
    void OnVehicles(CClassicArchive& archive);
    void OnDecoration(CClassicArchive& archive); // of an older game, which has learned its checksum from a guest

    // Of a guest, before he plays the map: its own blocks and items come first, and stand in for his until it ends.
    CMwRoutineOf<bool> FetchItems(); // false: he does not want to wait
    void ReleaseItems() { m_Told.reset(); }
    const std::vector<CMwNodRef<CSystemPackDesc>>* GetTold() const { return m_Told ? &*m_Told : nullptr; }
    SGameMapFile ReadMap(std::vector<u8> bytes) const; // which names files as the host has them

    // Of a content that others ask for: 0 for the current map, 1 for the next one, 2 for nothing that stops a game.
    u32 GetUrgency(const SSha256& checksum) const;

    // Fetches things in another order once something has changed: each frame.
    void OnNeedsChanged() { m_AreNeedsKnown = false; }
    void UpdateDownloads();
    using FPack = CMwNodRef<CSystemPackDesc>;
    struct SNeed {
        FPack Pack;
        u32 Priority; // of the file transfer
    };
    using FNeeds = std::unordered_map<const CSystemPackDesc*, SNeed>;
    FNeeds FindNeeds() const;

    u32 PrepareTime = 0;

private:
    struct SMapNeeds {
        std::vector<FPack> Files;
        SGameCtnIdentifier Vehicle;
    };
    struct SNextMap : SMapNeeds {
        CFastStringInt Name;
        SGameCtnIdentifier Map, Decoration;
        u64 DecorationValues = 0; // of older games
        FPack Pack;
        SSha256 DecorationChecksum = {};
    };
    SNextMap ReadNextMap();
    void SendFiles(u8 player, bool isOnlyNext);
    void SendVehicles(u8 player, bool isOnlyNext, bool withCurrent, bool withNext);
    void WriteSkins(CClassicBuffer& payload, const SGameCtnIdentifier& vehicle) const;
    void ReadSkins(CClassicArchive& archive, const SGameCtnIdentifier& vehicle);

    void ReadFiles();
    void ReadFiles(CClassicArchive& archive, u32 round);
    void ForgetNames(u32 most);
    bool HaveItemsCome();
    u64 MeasureItems() const;

    CGameCtnNetwork& m_Session;
    std::optional<std::vector<FPack>> m_Told; // of the map that is played
    std::optional<u32> m_FilesRound;          // the number of the one whose files the host has told
    SMapNeeds m_Current;
    SNextMap m_Next;
    struct SLists {
        std::vector<FPack> Current, Next;
    } m_Arriving; // what the host has told of them so far
    bool m_IsListArriving = false;
    struct SUnread {
        std::vector<u8> Bytes;
        u32 Round; // in which it came
    };
    std::deque<SUnread> m_Unread;   // parts of the host's last list
    std::optional<u32> m_FirstName; // what the pack manager had known when the game began
    u32 m_LastName = 0;             // and when they were last looked through
    struct SReadMap {
        CMwNodRef<CSystemFid> File;
        u64 Time = 0;
        SNextMap Needs;
    } m_LastRead; // maps take long to load
    bool m_AreNeedsKnown = true;
    u32 m_UpdateTime = 0; // ms
    FNeeds m_Needs;       // as they were last applied
};
