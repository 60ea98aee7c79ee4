#pragma once

#include "core/nod_link.h"
#include "game/author_info.h"
#include "game/identifier.h"
#include "game/map/collection_names.h"
#include "game/map/document/anim_slot.h"
#include "game/map/document/box_volume.h"
#include "game/map/document/challenge_parameters.h"
#include "game/map/document/map_kinds.h"
#include "game/map/document/map_traffic.h"
#include "game/map/document/thumbnail_camera.h"
#include "hms/lightmap/quality.h"
#include "system/crypto/digest.h"
#include "system/packs/fid_listener.h"

#include <optional>

class CMapGrid;
struct SHmsLightMapCacheSmall;

// A named list of blocks and items.
struct SGameCtnDeck {
    void Archive(CClassicArchive& archive);

    CMwId Name;
    std::vector<SGameCtnIdentifier> Identifiers;
};

// The clips that stand on the four sides of a baked block's cell.
struct SGameCtnBakedClips {
    void Archive(CClassicArchive& archive);

    std::array<SGameCtnIdentifier, 4> Sides;
    GmNat3 Coord;
};

// What a server makes maps wear and play: where they have nothing of their own, or in any case.
struct SGameCtnMapOverrides {
    struct SMod {
        CMwId Collection;
        CMwNodRef<CSystemPackDesc> Pack;
    };
    std::vector<SMod> Mods = {};
    bool AreModsForced = false;
    CMwNodRef<CSystemPackDesc> Music = {};
    bool IsMusicForced = false;
};

// A map: the document that players race on and that the editor edits. It is what its file says; the grid of its cells,
// the models of its blocks and what scenes show are built on top by whoever plays or edits it.
class CGameCtnChallenge : public CMwNod, public CSystemFidListener {
    MW_CLASS(CGameCtnChallenge, CMwNod)

    CGameCtnChallenge();
    ~CGameCtnChallenge() override;
    void OnCreate() override;
    void Archive(CClassicArchive& archive) override;
    void OnArchiveRead() override;
    CMwId* GetIdPtr() override { return &Identifier.Id; }
    SScriptTraitsSet* GetScriptTraits() override { return m_ScriptTraits.get(); }
    void OnFidReplaced(CSystemFid& old, CSystemFid& fid) override; // its music has arrived

    // What it is.
    void CreateUid();
    void InitNewMap(CMwId collection, const SGameCtnIdentifier& decoration, CGameCtnChallengeParameters* parameters);
    void SetDecorationIdentifier(const SGameCtnIdentifier& decoration, CSystemPackDesc* modPack);
    void SetDecoration(CGameCtnDecoration* decoration);        // and makes it the current one
    const SGameCtnIdentifier& GetDecorationIdentifier() const; // also while another one has to stand in for it
    CFastString GetMoodName() const;                           // the decoration's, for users
    void SetAuthorInfo(const SGameCtnAuthorInfo& author);
    void SetPassword(const CFastString& password); // "*****" counts as none
    // Where it belongs below the folders of that kind; made in the file tree when it is not there.
    CSystemFid* FindMapFid(s32 folderKind, std::u16string_view prefix = {}) const;
    // The copy that replays carry: without what only dresses the map up.
    CMwNodRef<CGameCtnChallenge> CloneWithoutMedia();
    // Its entry in the list of maps, as it is now; created: also for a map that was never saved. See game/map/lists/.
    CGameCtnChallengeInfo* UpdateMapInfo(CSystemFid* fid = nullptr, bool create = false);

    // What it asks of players.
    bool IsRaceMapType() const;
    EMapTypeCode GetMapTypeCode() const { return IsRaceMapType() ? EMapTypeCode::Race : EMapTypeCode::Script; }
    CFastStringInt GetMapType() const { return ChallengeParameters ? ChallengeParameters->MapType : CFastStringInt(); }
    CFastStringInt GetMapStyle() const
    {
        return ChallengeParameters ? ChallengeParameters->MapStyle : CFastStringInt();
    }
    bool IsValidated() const;
    EMapKind GetKindFromValidation(); // also sets it
    void SetAuthorResult(u32 time, u32 score) { ChallengeParameters->SetAuthorResult(time, score); }
    void GetTitleTimesText(CFastStringInt* text, EMedal medal) const; // as it was for results without a medal

    bool HasScene(const SGameCtnMapOverrides& overrides); // else it cannot be shown
    // While it is played or edited it has a grid. Blocks that are baked follow from the others: files hold them too.
    void InitChallenge(const SGameCtnMapOverrides& overrides, bool useBaked);
    void ClearBlocks(bool releaseBlocks); // ends that
    void RebuildBakedBlocks();
    void ReleaseBlockStock(); // when it leaves the editor
    std::shared_ptr<CMapGrid> Grid;
    // Something of it is missing on this machine. It shows what it can, and never replaces the file that it came from.
    void MarkIncomplete();
    bool IsIncomplete() const { return m_IsIncomplete; }
    // Who changes it, or saves it, says so.
    bool IsModified = false;       // since it was loaded or saved
    bool IsCourseModified = false; // likewise: what was driven on it until then says nothing about it now
    SSha256 FileDigest = {};       // of the file that it came from; zeros: none
    struct SCopy {
        CMwNodLink<CSystemFid> File;
        CMwId Id;
    };
    std::vector<SCopy> Copies; // files that hold the same course, each under an id of its own

    // What stands on it. Null for blocks that are not there.
    CGameCtnBlock* GetFirstStartBlock() const; // laps also end there
    CGameCtnBlock* GetFirstFinishBlock() const;
    std::vector<CGameCtnBlock*> GetPodiumBlocks() const;
    bool HasCheckpointBlock() const;
    bool HasSpecialProperties() const;
    bool HasSkinnableBlocks() const;
    bool RemoveAnchoredObject(const CGameCtnAnchoredObject* item); // false when it was not there
    void UpdateCheckpointCoords();
    bool IsBlockKeptWhenBaked(const CGameCtnBlock& block) const; // the others follow from these
    CGameCtnZoneGenealogy* GetTerrainCell(u32 x, u32 z) const;   // null outside, and before there are any
    SGameCtnDeck* GetDeckByName(std::string_view name);

    // What else a machine needs to show it as it is.
    CSystemPackDesc* GetModPack(const SGameCtnMapOverrides& overrides) const;
    CSystemPackDesc* GetMusicPack(const SGameCtnMapOverrides& overrides) const;
    using FPacks = std::vector<CMwNodRef<CSystemPackDesc>>;
    FPacks MadeWith; // by others, as it was when its file was written: where the player has other things of these names
    FPacks CollectPacks(const SGameCtnMapOverrides& overrides = {}) const;
    struct SDependencies {
        FPacks Packs;
        std::vector<CMwNodRef<CSystemFid>> Files; // of the items, where the catalogue knows them
    };
    using CMwNod::CollectDependencies;
    SDependencies CollectDependencies(const SGameCtnMapOverrides& overrides = {}) const;
    void LoadCustomMusic(const SGameCtnMapOverrides& overrides = {});

    // With the catalogue.
    CGameCtnChapter* GetChapter() const; // of its environment; null for one without a file
    const SGameCtnIdentifier& GetEffectiveVehicle() const;
    std::array<u32, 4> GetPackMask() const;
    // What cannot be shown here: "<collection>" alone when that is all.
    std::vector<SGameCtnIdentifier> CollectMissingModels() const;
    static bool HasSameLayout(const CGameCtnChallenge& a, const CGameCtnChallenge& b); // the same blocks but for ground

    // Light maps: those in its file, and those that this machine has computed.
    u64 GetContentHash(); // by which they are known; 0 without collection or decoration
    bool HasLightMapCache() const;
    struct SLightMapInfo {
        u64 Key = 0;
        u32 Version = 0; // 0: none in the file
    };
    SLightMapInfo GetLightMapInfo(); // none in the file once the map has changed since
    bool CanComputeLightMap() const;
    std::optional<EHmsLightMapQuality> GetLightMapQuality() const;

    SGameCtnIdentifier Identifier; // its unique id, its collection, its author's login
    SGameCtnIdentifier VehicleIdentifier, DecorationIdentifier;
    CMwId TitleId; // that it was saved in
    CMwNodRef<CSystemPackDesc> ModPackDesc, CustomMusicPackDesc;
    EMapKind Kind = EMapKind::Custom;
    bool IsLapRace = false;
    u32 NbLaps = 3;
    SMd5 HashedPassword = {}; // zeros: none
    bool CreatedWithEditorSimple = false;
    bool NeedUnlock = false;
    CFastStringInt MapName, Comments;
    SGameCtnAuthorInfo Author;
    GmVec2 MapCoordOrigin, MapCoordTarget; // on the picture of its chapter
    u32 CopperPrice = 0;
    SGameCtnThumbnailCamera ThumbnailCamera;
    CFastBuffer<u8> ThumbnailJpeg;
    CFastStringInt ObjectiveTextAuthor, ObjectiveTextGold, ObjectiveTextSilver, ObjectiveTextBronze;
    CMwNodRef<CGameCtnMediaClip> ClipIntro, ClipPodium;
    CMwNodRef<CGameCtnMediaClipGroup> ClipGroupInGame, ClipGroupEndRace, ClipGroupGamePlay;
    CFastBuffer<u8> DecalsData; // see SDecalLayer::Archive
    const std::shared_ptr<SHmsLightMapCacheSmall> LightMapCacheSmall;

    GmNat3 Size;
    enum class EBaked : u32 {
        Unused,
        InUse,
        Rebuilt, // from the blocks, whenever they are asked for
    } BakedMode = EBaked::Unused;
    CFastBuffer<CMwNodRef<CGameCtnBlock>> Blocks, BakedBlocks;
    std::vector<SGameCtnBakedClips> BakedClips;
    CFastBuffer<CMwNodRef<CGameCtnAnchoredObject>> AnchoredObjects;
    CFastBuffer<GmNat3> CheckpointCoords;
    bool CheckpointsKnown = false;
    CFastArray<CMwNodRef<CGameCtnZoneGenealogy>> TerrainCells; // one for each column; z runs fastest
    SMd5 BlocksDigest = {};
    SGameCtnBoxVolume OutOfZoneVolume;
    std::vector<SGameCtnDeck> Decks;
    CMwNodRef<CGameCtnCollectorList> BlockStock;
    CMwNodRef<CGameCtnChallengeParameters> ChallengeParameters;
    CMwNodRef<CGameCtnChallengeInfo> MapInfo;
    CMwNodRef<CGameCtnCollection> Collection;
    CMwNodRef<CGameCtnDecoration> Decoration;
    SGameCtnMapTraffic Traffic;

    u32 VertexCount = 0;
    EMapDifficulty Difficulty = EMapDifficulty::Unknown;
    u32 TargetTime = 0xFFFFFFFF;
    CFastBuffer<CMwNodRef<CMwNod>> CarMarksBuffer;
    CMwNodRef<CPlugAnimFile> AnimLibrary;
    std::vector<SGameCtnAnimSlot> AnimSlots;
    CMwNodRef<CPlugMusic> CustomMusic;
    bool CustomMusicChanged = false;
    CFastString ChallengeScript;
    CMwNodRef<CScriptTraitsMetadata> ScriptMetadata;
    bool IsBlockHelpers = false, IsConstructionHelpers = false; // that an editor shows: the grid changes them

private:
    CHmsLightMap* GetLightMap() const; // the decoration's
    void FindDecoration(CGameCtnChapter& chapter, const SGameCtnMapOverrides& overrides);
    bool BindCollection(CGameCtnChapter& chapter, const SGameCtnMapOverrides& overrides);
    CGameLeague* GetAuthorZone() const;
    void ComputeOffZone();
    void CleanBlockStock();
    void CheckPlayField() {} // tools call it, but it has never told anything
    void TmpBlockOffsetMoulinette();
    void LoadFromHeader();
    void MoveFormerMap();
    void MoveContent(const GmNat3& cells, const SGameCtnGrid& grid);
    void UpdateBases();
    void SetIsBlockHelpers(bool isShown);
    void SetMapName(const CFastStringInt& name) // by hand
    {
        IsModified = IsModified || name != MapName;
        MapName = name;
    }

    CFastString GetUidText() const { return Identifier.Id.GetText(); }
    void SetUidText(const CFastString& text) { Identifier.Id = CMwId::FromUniqueName(text); }
    CFastString GetCollectionName() const { return ::GetCollectionName(Identifier.Collection); }
    CFastString GetDecorationName() const { return DecorationIdentifier.Id.GetText(); }
    CFastString GetAuthorZoneIconUrl() const;
    CPlugFileImg* GetAuthorZoneIcon() const;
    CFastStringInt GetMapTypeOrLegacyMode() const { return IsRaceMapType() ? u"Race" : GetMapType(); }
    template <auto field> u32 GetMedalTime() const
    {
        return ChallengeParameters ? ChallengeParameters.Get()->*field : CGameCtnChallengeParameters::kNone;
    }
    template <auto set> void SetMedalTime(u32 time)
    {
        if (ChallengeParameters) (ChallengeParameters.Get()->*set)(time);
    }
    void SetAuthorTime(u32 time)
    {
        if (ChallengeParameters) SetAuthorResult(time, 0);
    }
    CFastString GetPasswordMark() const { return HashedPassword == SMd5() ? "" : "*****"; }
    EGameCollection GetVehicleCollection() const { return GetCollectionIndex(VehicleIdentifier.Collection); }
    u32 GetLightMapCacheSmallByteSize() const;
    EMwParamResult ComputeCrc32(u32& crc, CMwNod* nod);

    u32 TmpBlockOffsetMoulinetteY = 0;    // by how many levels that raises all but the ground of an empty map
    bool m_IsLayerFixed = false;          // else its blocks lie a level too low
    bool m_AreCheckpointsGuessed = false; // by names, while models were missing: files do not hold these
    bool m_IsIncomplete = false;
    CMwNodLink<CSystemFid> m_Source;         // the file that it was read from: an incomplete map is not written there
    CMwNodRef<CGameCtnDecoration> m_StandIn; // for the decoration, where that is missing
    struct SStored { // for its header: it follows from collection and decoration, which are not always loaded
        std::array<u32, 4> PackMask = {};
        u64 LightMapKey = 0;
        CFastString MoodName;
    } m_Stored;
    CMwNodLink<CSystemPackDesc> m_LoadedMusic; // from which CustomMusic comes
    const std::shared_ptr<SScriptTraitsSet> m_ScriptTraits;
};

// While one of these lives, maps are written without their clips: replays have their own.
class CMapsWithoutClips {
public:
    CMapsWithoutClips() { ++s_Count; }
    ~CMapsWithoutClips() { --s_Count; }
    CMapsWithoutClips(const CMapsWithoutClips&) = delete;
    static bool IsAny() { return s_Count != 0; }

private:
    static inline u32 s_Count = 0;
};
