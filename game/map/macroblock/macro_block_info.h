#pragma once

#include "game/map/catalog/decal_set.h"
#include "game/map/collector.h"
#include "game/map/document/anim_slot.h"
#include "game/map/document/box_volume.h"
#include "script/traits/storage.h"

#include <unordered_map>

class CGameCtnBlockInfoVariant;

// A macroblock: a copied piece of a map, which can be placed again as if it were one block. Its cells are counted from
// its corner. Files only name the models of its blocks and items: CGameCtnCollection::ConnectMacroBlock finds these
// models. The macroblock is disconnected again when one of the models or the collection is destroyed.
class CGameCtnMacroBlockInfo : public CGameCtnCollector {
    MW_CLASS(CGameCtnMacroBlockInfo, CGameCtnCollector)

    struct SBlock {
        SGameCtnIdentifier Ident;
        GmNat3 Coord;
        u32 Dir = kNorth, MobilIndex = 0, MobilVariantIndex = 0, VariantIndex = 0;
        bool IsGround = false;
        CGameCtnBlockInfo* BlockInfo = nullptr; // null unless the macroblock is connected
        CMwNodRef<CGameWaypointSpecialProperty> WaypointProperty = {};
        CMwNodRef<CPlugCharPhySpecialProperty> CharPhyProperty = {};

        void Archive(CClassicArchive& archive);
        CGameCtnBlockInfoVariant* GetVariant() const; // null while not connected, or if the model lacks it
    };
    struct SSkin {
        CMwNodRef<CGameCtnBlockSkin> Skin;
        GmNat3 Coord; // a cell of the block that has this skin, counted from the macroblock's corner

        void Archive(CClassicArchive& archive);
    };
    struct SUnitCards {
        std::vector<SGameCtnIdentifier> EventCards;
        GmNat3 Coord; // the cell to which the identifiers belong, counted from the macroblock's corner

        void Archive(CClassicArchive& archive);
    };
    // the BlockCoord of an item that is on no block
    static constexpr GmInt3 kNoBlockCoord{ 1024, 1024, 1024 };
    static constexpr u32 kNone = 0xFFFFFFFF;
    struct SItem {
        SGameCtnIdentifier Ident;
        GmInt3 BlockCoord = kNoBlockCoord;
        CMwId AnchorTreeId;
        GmVec3 Position;
        float Yaw = 0, Pitch = 0, Roll = 0;
        u32 PivotIndex = kNone;
        CGameCtnObjectInfo* ObjectInfo = nullptr; // the item's model; null unless the macroblock is connected
        CMwNodRef<CGameWaypointSpecialProperty> WaypointProperty = {};

        // Returns the index of the item that this one hangs on, or else kNone. Only old files hold such an index.
        u32 Archive(CClassicArchive& archive);
    };
    struct SItemLink {
        u32 First, Second;
        bool operator==(const SItemLink&) const = default;
    };

    CGameCtnMacroBlockInfo();
    ~CGameCtnMacroBlockInfo() override;
    SScriptTraitsSet* GetScriptTraits() override;
    void Archive(CClassicArchive& archive) override;

    void Clear();
    // Copies the blocks, items and terrain, but no skins, unit identifiers, decals, clips, traffic, animations or links
    // between items.
    void CopyFrom(const CGameCtnMacroBlockInfo& source);
    // Adds a copy of `slot`, which belongs to the map. The place of the copy counts from `origin`, the corner of this
    // macroblock on the map.
    void AddAnimationSlot(const SGameCtnAnimSlot& slot, const GmVec3& origin);
    void Disconnect();

    struct SInitialization {
        bool RegenerateBlockInfo; // makes a new block model even if there is one already
        // Whether the macroblock stands on the ground. Without a value, this follows from its blocks and AutoTerrains.
        // A new block model gets copies of the AutoTerrains only if there is no value.
        std::optional<bool> IsGround;
    };
    // Makes the block model that stands for all blocks. Returns null while the macroblock is not connected.
    CGameCtnBlockInfoClassic* Initialize(const SInitialization& how = {});
    void StoreAutoTerrains(); // if IsGround is set, appends copies of the block model's AutoTerrains to AutoTerrains
    GmNat3 GetSize() const;   // without a block model, all three numbers are kNone

    // Returns the mirror image, connected and with its block model. The mirror image has no cut scenes, because
    // CGameMapCutScene can move cut scenes, but not mirror them. Returns null if the macroblock is not connected, or if
    // a block or a piece of the ground has no mirror image, because this part would not fit the mirrored ones.
    CMwNodRef<CGameCtnMacroBlockInfo> CreateSymmetrical();
    bool CanBeSymmetrised() const;

    bool Connected = false;
    bool Initialized = false; // set by the editor after it has called Initialize
    CMwNodRef<CGameCtnBlockInfoClassic> GeneratedBlockInfo;
    bool IsGround = false;
    bool HasStart = false, HasFinish = false, HasCheckpoint = false;
    bool IsPureTerrain = false;
    std::vector<SBlock> Blocks;
    std::vector<SSkin> Skins;
    std::vector<SItem> Items;
    CFastBuffer<SItemLink> ItemLinks; // indexes into Items, the lower one first
    std::vector<SUnitCards> UnitIdentifierLists;
    SGameCtnDecalSet DecalSet;
    CMwNodRef<CGameCtnMediaClipGroup> ClipGroupInGame, ClipGroupEndRace, ClipGroupGamePlay;
    CFastBuffer<CMwNodRef<CGameCtnAutoTerrain>> AutoTerrains; // each AutoTerrain names its zones only by id
    s32 AutoTerrainHeightOffset = 0;
    CFastBuffer<CMwNodRef<CPlugSpline3D>> TrafficPathSplines;
    std::vector<SGameCtnAnimSlot> AnimationSlots;
    // The copied part of the map's OutOfZoneVolume, at its place on that map.
    SGameCtnBoxVolume OutOfZoneVolume;
    GmNat3 OutOfZoneOrigin; // the corner of this macroblock on the map from which it was copied
    CMwNodRef<CScriptTraitsMetadata> ScriptMetadata;
    // the CustomContents of the map from which this macroblock was copied
    std::vector<CMwNodRef<CSystemPackDesc>> MapCustomContents;

private:
    friend CGameCtnCollection;
    void DisconnectWhenGone(CMwNod& model);
    void OnModelEnds(CMwNod*) { Disconnect(); }

    CGameCtnBlockInfoClassic* GenerateBlockInfo(bool withAutoTerrains, bool regenerate);
    CMwNodRef<CPlugTree> AssembleTree() const;
    static void AppendCopies(CFastBuffer<CMwNodRef<CGameCtnAutoTerrain>>& terrains,
                             const CFastBuffer<CMwNodRef<CGameCtnAutoTerrain>>& source);
    void Symmetrise(const GmNat3& size, float squareSize);

    void ArchiveOldItems(CClassicArchive& archive);
    void ArchiveOldDecals(CClassicArchive& archive);
    void ArchiveClipGroups(CClassicArchive& archive);
    void ArchiveAnimationSlots(CClassicArchive& archive);
    void ArchiveItems(CClassicArchive& archive);

    SScriptTraitsSet m_ScriptTraits;
    CGameCtnCollection* m_Collection = nullptr; // null unless the macroblock is connected
    // The models that the macroblock uses, and its collection.
    std::unordered_map<const CMwNod*, CMwNodWatch<CMwNod>> m_UsedModels;
};
