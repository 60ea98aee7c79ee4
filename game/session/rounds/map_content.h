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

// The files that maps need besides themselves, and the skins that the players' vehicles wear. The host of a game finds
// out which files and skins these are, and tells the other machines. Each machine fetches what it lacks: first for the
// current map, then for the next one.
class CGameMapNeeds {
public:
    explicit CGameMapNeeds(CGameCtnNetwork& session);
    ~CGameMapNeeds();

    // Computes, on a host, the checksums of all files that the current and the next map need. This may take many
    // frames, because the files of a large title take long the first time.
    CMwRoutine ComputeChecksums();
    void AnnounceNeeds(bool hasOnlyNextMapChanged);
    void SendTo(u8 player);
    void Forget();
    std::vector<SGameCtnIdentifier> GetVehicles() const; // the vehicles of the current and the next map

    // OnFileList, OnVehicles and OnDecorationChecksum take the messages of the host.
    void OnFileList(CClassicArchive& archive);
    void OnVehicles(CClassicArchive& archive);
    // Reads the checksum of the next map's decoration. Only older hosts send this message, after a guest has told them
    // the checksum.
    void OnDecorationChecksum(CClassicArchive& archive);

    // For guests, before the map is played: fetches the map's own blocks and items, which stand in for the guest's own
    // until the map ends. Returns false if the player cancels, or if the connection ends before the host's list of
    // files has come.
    CMwRoutineOf<bool> FetchItems();
    // Names the blocks and items that FetchItems could not get. Returns an empty text if none is missing.
    CFastStringInt ExplainMissingItems() const;
    void ReleaseItems() { m_FilesOfMapAsGuest.reset(); }
    const std::vector<CMwNodRef<CSystemPackDesc>>* GetFilesOfMapAsGuest() const
    {
        return m_FilesOfMapAsGuest ? &*m_FilesOfMapAsGuest : nullptr;
    }
    // Reads the host's map. File names in the map mean the files that the host has listed, not others of the same names
    // at this machine.
    SGameMapFile ReadMap(std::vector<u8> bytes) const;

    // Returns how urgent content is that other machines ask for: 0 if the current map needs it, 1 if the next one does,
    // else 2.
    u32 GetUrgencyRank(const SSha256& checksum) const;

    // UpdateDownloads is to be called in each frame. After OnNeedsChanged, it decides anew which files come first.
    void OnNeedsChanged() { m_AreNeedsKnown = false; }
    void UpdateDownloads();
    using FPack = CMwNodRef<CSystemPackDesc>;
    struct SNeed {
        FPack Pack;
        u32 Priority; // 0 for files that are needed now; the higher, the less urgent
    };
    using FNeeds = std::unordered_map<const CSystemPackDesc*, SNeed>;
    FNeeds FindNeeds() const;

    u32 LastAnnounceTime = 0;

private:
    struct SMapNeeds {
        std::vector<FPack> Files;
        SGameCtnIdentifier Vehicle;
    };
    struct SNextMap : SMapNeeds {
        void Archive(CClassicArchive& archive); // without `Files` and `Vehicle`, which have messages of their own

        CFastStringInt Name;
        SGameCtnIdentifier Map, Decoration;
        u64 UnusedDecorationValues = 0; // only older programs use this
        FPack OwnFile;
        SSha256 DecorationChecksum = {};
    };
    SNextMap ReadNextMap();
    void SendFileList(u8 player, bool hasOnlyNextMapChanged);
    void SendVehicles(u8 player, bool hasOnlyNextMapChanged, bool withCurrentSkins, bool withNextSkins);
    void WriteSkins(CClassicBuffer& payload, const SGameCtnIdentifier& vehicle) const;
    void ReadSkins(CClassicArchive& archive, const SGameCtnIdentifier& vehicle);

    void ReadFileList();
    void ReadFileList(CClassicArchive& archive, u32 round);
    void ForgetUnusedFileNames(u32 maxNewNames);
    bool HaveItemsComeOrFailed();
    u64 MeasureItemProgress() const;

    CGameCtnNetwork& m_Session;
    std::optional<std::vector<FPack>> m_FilesOfMapAsGuest; // during a round: the files of its map
    std::optional<u32> m_FileListRound;                    // on guests: the round for which the list of files has come
    SMapNeeds m_Current;
    SNextMap m_Next;
    struct SLists {
        std::vector<FPack> Current, Next;
    } m_Arriving; // the parts of a list that have been read so far
    bool m_IsListArriving = false;
    struct SUnread {
        std::vector<u8> Bytes;
        u32 Round; // the round in which the bytes came
    };
    std::deque<SUnread> m_Unread; // parts of the host's lists that are still to be read
    // the number of names that the pack manager had created when the game began; ForgetUnusedFileNames leaves these
    // alone
    std::optional<u32> m_FileNameCountAtStart;
    // the number of names that had been created when ForgetUnusedFileNames last removed some, or when the game began
    u32 m_CreatedNameCountAtLastCleanup = 0;
    struct SReadMap {
        CMwNodRef<CSystemFid> File;
        u64 Time = 0;
        SNextMap Needs;
    } m_LastRead; // the map that was read last, and what it needs; kept, because maps take long to load
    bool m_AreNeedsKnown = true;
    u32 m_UpdateTime = 0; // when m_Needs was last renewed, in ms
    FNeeds m_Needs;       // the needed files, as UpdateDownloads last found them
};
