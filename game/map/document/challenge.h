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

// A named deck of event cards.
struct SGameCtnDeck {
    void Archive(CClassicArchive& archive);

    CMwId Name;
    std::vector<SGameCtnIdentifier> EventCards;
};

// The clip models at the four sides of a clip in the map's BakedBlocks. `Coord` is the cell of that clip.
struct SGameCtnBakedClipSides {
    void Archive(CClassicArchive& archive);

    std::array<SGameCtnIdentifier, 4> Sides;
    GmNat3 Coord;
};

// Mods that a server or a title gives to maps, and music that a server gives. A mod is a pack whose files change how
// the decoration and the blocks look. Maps with a mod or music of their own keep it, unless AreMapModsReplaced or
// IsMapMusicReplaced is set.
struct SGameCtnMapOverrides {
    struct SMod {
        CMwId Collection;
        CMwNodRef<CSystemPackDesc> Pack;
    };
    std::vector<SMod> Mods = {};
    bool AreMapModsReplaced = false;
    CMwNodRef<CSystemPackDesc> Music = {};
    bool IsMapMusicReplaced = false;
};

// A map: the document that players race on and that the editor edits. This object holds what the map's file says. The
// grid of its cells, the models of its blocks and what scenes show are added when the map is played or edited.
class CGameCtnChallenge : public CMwNod, public CSystemFidListener {
    MW_CLASS(CGameCtnChallenge, CMwNod)

    CGameCtnChallenge();
    ~CGameCtnChallenge() override;
    void OnCreate() override;
    void Archive(CClassicArchive& archive) override;
    void OnArchiveRead() override;
    CMwId* GetIdPtr() override { return &Identifier.Id; }
    SScriptTraitsSet* GetScriptTraits() override { return m_ScriptTraits.get(); }
    // Called when the file for `CustomMusic` has arrived.
    void OnFidReplaced(CSystemFid& old, CSystemFid& fid) override;

    // The map's identity, decoration, author and file.
    void CreateUid();
    void InitNewMap(CMwId collection, const SGameCtnIdentifier& decoration, CGameCtnChallengeParameters* parameters);
    void SetDecorationIdentifier(const SGameCtnIdentifier& decoration, CSystemPackDesc* modPack);
    // Sets the decoration. Unless the map has it already, also switches the game to its mood and its sounds.
    void SetDecoration(CGameCtnDecoration* decoration);
    // Returns the decoration that the map asks for, even if that one is missing and the map shows another in its place.
    const SGameCtnIdentifier& GetDecorationIdentifier() const;
    CFastString GetMoodName() const; // the decoration's name as users see it, or its id if that name is not known
    void SetAuthorInfo(const SGameCtnAuthorInfo& author);
    void SetPassword(const CFastString& password); // an empty text removes the password, and so does "*****"
    // Returns the file "<prefix><author's login>\<map's name>.Map.Kvz" in the folders of the kind `folderKind`, such as
    // kMapsFolder. If there is no such file, adds one to the file tree, in the user's folder.
    CSystemFid* FindMapFid(s32 folderKind, std::u16string_view prefix = {}) const;
    // Returns a copy without mod, music, picture, cut scenes, decals, light maps and marks of cars, for replays that
    // are exported to be validated.
    CMwNodRef<CGameCtnChallenge> CloneWithoutMedia();
    // Updates the entry of `fid` in the list of maps, and returns the entry. If `fid` is null, uses the map's file
    // instead. For a map without a file, returns the entry with the map's id. If there is no entry, adds one if
    // `create` is set, and returns null otherwise. See game/map/lists/.
    CGameCtnChallengeInfo* UpdateMapInfo(CSystemFid* fid = nullptr, bool create = false);

    // The type of the map, whether it is validated, and the results that earn medals.
    bool IsRaceMapType() const;
    EMapTypeCode GetMapTypeCode() const { return IsRaceMapType() ? EMapTypeCode::Race : EMapTypeCode::Script; }
    CFastStringInt GetMapType() const { return ChallengeParameters ? ChallengeParameters->MapType : CFastStringInt(); }
    CFastStringInt GetMapStyle() const
    {
        return ChallengeParameters ? ChallengeParameters->MapStyle : CFastStringInt();
    }
    bool IsValidated() const;
    EMapKind GetKindFromValidation(); // also sets Kind
    void SetAuthorResult(u32 time, u32 score) { ChallengeParameters->SetAuthorResult(time, score); }
    // Sets `objective` to what a player must reach for `medal`. Leaves it as it is for EMedal::None and
    // EMedal::Finished.
    void GetTitleTimesText(CFastStringInt* objective, EMedal medal) const;

    // Returns false if the map cannot be shown. Clears Collection and Decoration: call it only before InitChallenge.
    bool TryLoadScene(const SGameCtnMapOverrides& overrides);
    // Gives the map its grid, which it has while it is played or edited. `Grid` stays null if the environment or a
    // usable decoration is missing. Baked blocks can be computed from the other blocks, but files can hold them, too.
    // With `useBaked`, the map's BakedBlocks are used if there are any.
    void InitChallenge(const SGameCtnMapOverrides& overrides, bool useBaked);
    // Removes the map's grid, and with it Collection and Decoration. With `alsoRemoveBlocks`, the map also loses its
    // blocks.
    void ClearBlocks(bool alsoRemoveBlocks);
    void RebuildBakedBlocks();
    // Empties BlockStock, which says how many blocks of each kind the user may place. Called if a map of the simple
    // editor is loaded, but not for this editor.
    void ReleaseBlockStock();
    std::shared_ptr<CMapGrid> Grid;
    // Notes that a part of the map is missing on this machine. The map shows what it can, and never replaces the file
    // that it came from.
    void MarkIncomplete();
    bool IsIncomplete() const { return m_IsIncomplete; }
    // The members from IsModified to FilesWithSameCourse are set by the code that changes, loads or saves the map.
    // Saves with SMapSave::IsSilent leave IsModified as it is.
    bool IsModified = false;       // the map has changed since it was loaded or saved
    bool IsCourseModified = false; // the course has changed since the last save, so older runs do not fit the map
    SSha256 FileDigest = {};       // the digest of the map's file when it was last loaded or saved; zeros: none
    struct SCourseFile {
        CMwNodLink<CSystemFid> File;
        CMwId Id;
    };
    // Files that hold the map's present course, each with the id that the map has there. If the map is saved in such a
    // file again, it gets that id back.
    std::vector<SCourseFile> FilesWithSameCourse;

    // What stands on the map. GetFirstStartBlock and GetFirstFinishBlock return null if there is no such block.
    CGameCtnBlock* GetFirstStartBlock() const; // the first start, which may also be the finish of each lap
    CGameCtnBlock* GetFirstFinishBlock() const;
    std::vector<CGameCtnBlock*> GetPodiumBlocks() const;
    bool HasCheckpointBlock() const;
    bool HasSpecialProperties() const;
    bool HasSkinnableBlocks() const;
    bool RemoveAnchoredObject(const CGameCtnAnchoredObject* item); // returns false if the map does not have it
    void UpdateCheckpointCoords();
    // Returns false for blocks that follow from the others: clips, pylons, and flat ground of the base zone that has no
    // special properties.
    bool IsBlockKeptWhenBaked(const CGameCtnBlock& block) const;
    CGameCtnZoneGenealogy* GetTerrainCell(u32 x, u32 z) const; // null outside the map, and before the map has terrain
    SGameCtnDeck* GetDeckByName(std::string_view name);

    // What a machine needs besides the map itself, to show it as it is.
    CSystemPackDesc* GetModPack(const SGameCtnMapOverrides& overrides) const;
    CSystemPackDesc* GetMusicPack(const SGameCtnMapOverrides& overrides) const;
    using FPacks = std::vector<CMwNodRef<CSystemPackDesc>>;
    // The files of players' own blocks and items with which the map was made. The map's file only names these blocks
    // and items, and another player may have nothing under such a name, or something else.
    FPacks CustomContents;
    FPacks CollectPacks(const SGameCtnMapOverrides& overrides = {}) const;
    struct SDependencies {
        FPacks Packs;
        // The files of the map's items, and of its blocks that players have made, as far as the catalogue knows them.
        // Also other files by players that the blocks and items need, such as meshes, if these files may be shared.
        std::vector<CMwNodRef<CSystemFid>> Files;
    };
    using CMwNod::CollectDependencies;
    SDependencies CollectDependencies(const SGameCtnMapOverrides& overrides = {}) const;
    void LoadCustomMusic(const SGameCtnMapOverrides& overrides = {});

    // What the map needs of the catalogue. GetPackMask works without a catalogue.
    CGameCtnChapter* GetChapter() const; // the environment's chapter; null if the environment is unknown or has no file
    const SGameCtnIdentifier& GetEffectiveVehicle() const;
    std::array<u32, 4> GetPackMask() const;
    // Returns the blocks and items that are missing on this machine, or only "<collection>" if the whole environment
    // is.
    std::vector<SGameCtnIdentifier> CollectMissingModels() const;
    // Returns whether both maps have the same blocks, apart from default ground and from blocks with the flag
    // `Editable`, such as clips.
    static bool HasSameLayout(const CGameCtnChallenge& a, const CGameCtnChallenge& b);

    // Light maps: those in the map's file, and those that this machine has computed.
    u64 GetContentHash(); // the key of the map's light maps; 0 without collection or decoration
    bool HasLightMapCache() const;
    struct SLightMapInfo {
        u64 Key = 0;
        u32 Version = 0; // 0: no light map is stored for the map as it is now
    };
    SLightMapInfo GetLightMapInfo(); // `Version` is 0 if the map has changed since the light was computed
    bool CanComputeLightMap() const;
    std::optional<EHmsLightMapQuality> GetLightMapQuality() const;

    SGameCtnIdentifier Identifier; // the map's unique id, its collection, its author's login
    SGameCtnIdentifier VehicleIdentifier, DecorationIdentifier;
    CMwId TitleId; // the title in which the map was made or last got a new id
    CMwNodRef<CSystemPackDesc> ModPackDesc, CustomMusicPackDesc;
    EMapKind Kind = EMapKind::Custom;
    bool IsLapRace = false;
    u32 NbLaps = 3;
    SMd5 HashedPassword = {}; // all zeros if the map has no password
    bool CreatedWithEditorSimple = false;
    bool NeedUnlock = false;
    CFastStringInt MapName, Comments;
    SGameCtnAuthorInfo Author;
    GmVec2 MapCoordOrigin, MapCoordTarget; // two places on the map of the world; this program only stores them
    u32 CopperPrice = 0;
    SGameCtnThumbnailCamera ThumbnailCamera;
    CFastBuffer<u8> ThumbnailJpeg;
    CFastStringInt ObjectiveTextAuthor, ObjectiveTextGold, ObjectiveTextSilver, ObjectiveTextBronze;
    CMwNodRef<CGameCtnMediaClip> ClipIntro, ClipPodium;
    CMwNodRef<CGameCtnMediaClipGroup> ClipGroupInGame, ClipGroupEndRace, ClipGroupGamePlay;
    CFastBuffer<u8> DecalsData; // the map's decals, in the form of SDecalLayer::Archive
    const std::shared_ptr<SHmsLightMapCacheSmall> LightMapCacheSmall;

    GmNat3 Size;
    enum class EBaked : u32 {
        Unused,
        InUse,
        Rebuilt, // BakedBlocks are made anew from `Blocks` before the map is saved or its content is hashed
    } BakedMode = EBaked::Unused;
    CFastBuffer<CMwNodRef<CGameCtnBlock>> Blocks, BakedBlocks;
    std::vector<SGameCtnBakedClipSides> BakedClips;
    CFastBuffer<CMwNodRef<CGameCtnAnchoredObject>> AnchoredObjects;
    CFastBuffer<GmNat3> CheckpointCoords;
    bool CheckpointsKnown = false;
    // The ground of each column of the map; neighbours along z stand side by side.
    CFastArray<CMwNodRef<CGameCtnZoneGenealogy>> TerrainCells;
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
    // Whether an editor shows the two kinds of marks on blocks: see CMapGrid::SetBlockHelpers.
    bool IsBlockHelpers = false, IsConstructionHelpers = false;

private:
    CHmsLightMap* GetDecorationLightMap() const; // returns the light map of the decoration
    void FindDecoration(CGameCtnChapter& chapter, const SGameCtnMapOverrides& overrides);
    bool BindCollection(CGameCtnChapter& chapter, const SGameCtnMapOverrides& overrides);
    CGameLeague* GetAuthorZone() const;
    void ComputeOffZone();
    void CleanBlockStock();
    void CheckPlayField() {} // tools can call it, but it does nothing
    void TmpBlockOffsetMoulinette();
    void AddValuesFromHeader();
    void ShiftCellsOfOldMap();
    void ShiftCells(const GmNat3& cells, const SCellGeometry& grid);
    void UpdateBases();
    void SetIsBlockHelpers(bool isShown);
    void SetMapName(const CFastStringInt& name) // for tools and scripts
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
    CFastString GetPasswordStars() const { return HashedPassword == SMd5() ? "" : "*****"; }
    EGameCollection GetVehicleCollection() const { return GetCollectionIndex(VehicleIdentifier.Collection); }
    u32 GetLightMapCacheSmallByteSize() const;
    EMwParamResult ComputeCrc32(u32& crc, CMwNod* nod);

    u32 TmpBlockOffsetMoulinetteY = 0; // how far TmpBlockOffsetMoulinette raises blocks, in levels
    bool m_IsLevelCorrected = false;   // false: blocks of an old map may lie a level too low
    // True if a block had no model when CheckpointCoords was computed, so that its name told whether it is a
    // checkpoint. Files do not store CheckpointCoords then.
    bool m_AreCheckpointsGuessed = false;
    bool m_IsIncomplete = false;
    CMwNodLink<CSystemFid> m_Source; // the file from which the map was read; never replaced by an incomplete map
    CMwNodRef<CGameCtnDecoration> m_StandIn; // stands in for a decoration that is missing
    // Values for the header of the map's file. They can only be computed while Collection and Decoration are loaded.
    struct SHeaderValues {
        std::array<u32, 4> PackMask = {};
        u64 LightMapKey = 0;
        CFastString MoodName;
    } m_HeaderValues;
    CMwNodLink<CSystemPackDesc> m_LoadedMusic; // the pack from which CustomMusic comes
    const std::shared_ptr<SScriptTraitsSet> m_ScriptTraits;
};

// While an object of this class exists, maps are written without the clips for the intro, the podium, the race and its
// end. Replays that hold only the inputs of one race are saved in this way.
class CWhileSavingMapsWithoutClips {
public:
    CWhileSavingMapsWithoutClips() { ++s_Count; }
    ~CWhileSavingMapsWithoutClips() { --s_Count; }
    CWhileSavingMapsWithoutClips(const CWhileSavingMapsWithoutClips&) = delete;
    static bool IsAny() { return s_Count != 0; }

private:
    static inline u32 s_Count = 0;
};
