#pragma once

#include "game/map/blocks/anchored_object.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/thumbnail_camera.h"
#include "game/map/grid/bases.h"
#include "game/map/grid/block_columns.h"
#include "game/map/grid/free_clips.h"
#include "game/map/grid/pylon_column.h"
#include "game/map/grid/scene_queues.h"
#include "game/map/terrain/genealogy.h"

#include <unordered_set>

class CGameCtnChallenge;

// A map while it is played or edited: which block stands in each cell, the ground below, the pieces that close open
// sides, and the pylons that hold up what is in the air. At first, all this is made from the blocks of the map.
// Later, blocks come and go by the functions of this class. `Scene` holds what the scene has yet to show.
class CMapGrid {
public:
    explicit CMapGrid(CGameCtnChallenge& map); // the map must have its collection, decoration and size
    ~CMapGrid();
    CMapGrid(const CMapGrid&) = delete;
    // In the progress of a load, a block that is placed or shown counts like this many bytes read.
    static constexpr u32 kProgressPerBlock = 10240;
    // Prepares `state`, a former state of `map`, so that the two can be compared. Only the models and the ground of
    // `state` are set up.
    static void PrepareFormerStateToCompare(CGameCtnChallenge& state, const CGameCtnChallenge& map);

    // Blocks. A block that does not fit on the map is refused, and leaves no trace.
    static constexpr u32 kAnyMobilVariant = 63; // chooses a variant at random, preferably one that no neighbour has
    CGameCtnBlock* CreateBlock(CGameCtnBlockInfo& model, CGameCtnBlock::SPlace place,
                               CGameCtnBlockSkin* skin = nullptr); // adds the block to the list, grid, and scene
    enum class EUpdates { None, All }; // All: also updates the pylons, and connects a clip to its neighbours
    // Enters a block into the grid, but neither into the map's list of blocks nor into the scene.
    bool AddBlock(CGameCtnBlock& block, EUpdates updates = EUpdates::All);
    bool RemoveBlock(CGameCtnBlock* block); // removes the block from the grid, the scene and the map's list of blocks
    void RemoveBlocks(std::span<CGameCtnBlock* const> blocks);
    // For code that adds or removes many blocks: the pylons stay as they are while an object of this class exists. The
    // pylons are updated when the object is destroyed, once for each column of cells.
    class CPylonUpdateBatch {
    public:
        explicit CPylonUpdateBatch(CMapGrid& grid);
        ~CPylonUpdateBatch();
        CPylonUpdateBatch(const CPylonUpdateBatch&) = delete;

    private:
        CMapGrid* const m_Grid; // null if another CPylonUpdateBatch of this grid exists already
    };
    // For code that removes many blocks: while an object of this class lives, the removed blocks stay on the map's
    // list. They all leave the list when the object ends.
    class CBlockRemovalBatch {
    public:
        explicit CBlockRemovalBatch(CMapGrid& grid);
        ~CBlockRemovalBatch();
        CBlockRemovalBatch(const CBlockRemovalBatch&) = delete;

    private:
        const CPylonUpdateBatch m_Pylons;
        CMapGrid* const m_Grid; // null if another CBlockRemovalBatch of this grid exists already
    };

    // Cells. What is outside the map is empty.
    const GmNat3& GetSize() const { return m_Size; }
    bool IsInSize(const GmNat3& cell) const { return m_Columns.IsInSize(cell); }
    CBlockColumns::SLevel GetGridEntry(const GmNat3& cell) const { return m_Columns.GetGridEntry(cell); }
    CGameCtnBlockUnit* GetBlockUnitAt(const GmNat3& cell) const { return GetGridEntry(cell).Unit; }
    CGameCtnBlockUnitInfo* GetBlockUnitInfoAt(const GmNat3& cell) const;
    // if several blocks share the cell, returns the one that was placed last
    CGameCtnBlock* GetBlockAt(const GmNat3& cell) const;
    // returns whether a block of `model`, or any block, shares the cell with the one that was placed last
    bool IsShared(const GmNat3& cell, const CGameCtnBlockInfo* model = nullptr) const
    {
        return m_Columns.IsShared(cell, model);
    }
    bool HasBlock(const CGameCtnBlock& block) const;
    CGameCtnBlockUnit* GetBlockUnitAbove(const GmNat3& cell) const;
    // Returns the cell in which a unit of a variant stands when a block is placed.
    static GmNat3 GetUnitCell(const CGameCtnBlockInfoVariant& variant, u32 unit, const GmNat3& coord, u32 dir);
    std::vector<u32> GetNeighbourVariantExclusions(const CGameCtnBlock& block, bool ofMobilsNotDecals) const;

    // Conversions between cells and positions in the world.
    const SCellGeometry& GetCellGeometry() const { return m_CellGeometry; }
    float GetGroundOffset() const { return m_CellGeometry.GridFloorY; }
    GmNat3 WorldToCoord(const GmVec3& position) const { return m_CellGeometry.WorldToCell(position, m_Size); }
    bool IsWorldPosInMap(const GmVec3& position) const { return m_CellGeometry.IsWorldInGrid(position, m_Size); }
    // Returns the cell at the position, and neighbours on the same level that are very near to the position.
    std::vector<GmNat3> WorldToCoordCandidates(const GmVec3& position) const;
    GmVec3 CoordToWorld(const GmNat3& cell) const { return m_CellGeometry.CellCenterToWorld(cell); }
    // Returns the lowest corner of the cell. GetGroundOffset is not yet added to its height.
    GmVec3 CoordToWorldCorner(const GmNat3& cell) const;
    GmIso4 GetCoordLocation(const GmNat3& cell, u32 dir) const;
    // Return what a user who points at `position` means: a block close to it rather than the ground.
    CGameCtnBlockUnit* GetBlockUnitAtWorldPos(const GmVec3& position) const;
    CGameCtnBlock* GetBlockAtWorldPos(const GmVec3& position) const;
    struct SCoordWithOffset {
        GmNat3 Coord;
        GmVec3 Offset;
    };
    std::optional<SCoordWithOffset> GetCoordAtWorldPos(const GmVec3& position) const;

    // Ground. Heights are -1 where there is none.
    CGameCtnBlock* GetTerrainBlockAt(u32 x, u32 z) const { return m_Columns.GetTerrainBlock(x, z); }
    void FillDefaultGround(); // fills the columns that have no ground
    CGameCtnZoneGenealogy* GetTerrainCell(const GmNat3& cell) const;
    CGameCtnZone* GetZoneAt(const GmNat3& cell) const;
    EHeightRelation GetHeightClassAt(const GmNat3& cell) const;
    // Returns whether the surface of the ground is in the cell, and not above or below it.
    bool HasGroundSurface(const GmNat3& cell) const;
    s32 GetTerrainHeightAt(u32 x, u32 z) const;
    s32 GetTerrainTopAt(u32 x, u32 z) const;
    CGameCtnBlock* GetBlockOnTerrainAt(u32 x, u32 z) const;
    static s32 GetZoneGroundHeight(const CGameCtnBlockInfo& model, s32 y);
    bool IsGroundPlacement(const CGameCtnBlockInfo* model, const GmNat3& cell, u32 dir) const;
    // Blocks that are made for one zone may also stand on some others. BaseZoneIds and ReplacementZoneIds of the
    // collection hold these pairs of zones. Returns the index of the given pair, or -1 if there is no such pair.
    s32 FindReplacementZone(CMwId baseZoneId, CMwId replacementZoneId) const;
    CMwId GetColumnTerrainModifierId(u32 x, u32 z) const; // blocks may change the look of the ground below them
    // IsSolidCell and GetUndergroundCellFaces describe what lies below the ground. Only tests call them.
    bool IsSolidCell(const GmNat3& cell) const;
    // Returns the faces of the cell at which an underground block ends and joins no other, as bits from 1 on: West,
    // East, down, up, South, North. 64 stands for a solid cell.
    u32 GetUndergroundCellFaces(const GmNat3& cell) const;

    // Returns the cells of a column whose blocks are affected if the column gets `ground`.
    std::vector<GmNat3> CollectTerrainChangeCells(u32 x, u32 z, const CGameCtnZoneGenealogy* ground) const;
    struct SPlacedVariant {
        const CGameCtnBlockInfoVariant& Variant;
        GmNat3 Coord;
        u32 Dir;
    };
    bool IsTerrainChangeBlocked(u32 x, u32 z, const CGameCtnZoneGenealogy& ground,
                                const SPlacedVariant* newBlock = nullptr) const;

    // Clips, null where there are none. Plain blocks are neither ground nor roads nor clips.
    using ClipRef = CMwNodRef<CGameCtnBlockInfoClip>;
    ClipRef GetFacingClip(const GmNat3& cell, u32 side) const;
    ClipRef GetPlainUnitClip(const GmNat3& cell, u32 side) const;
    ClipRef GetPlainFacingClip(const GmNat3& cell, u32 side) const;
    ClipRef GetGroundClip(const GmNat3& cell) const; // the clip of this cell's ground, or else that of default ground
    bool AreClipsMatched(const CGameCtnBlock& block, u32 side) const;
    struct SClipNeeds {
        bool ClipChange = false, RoadChange = false, Mismatch = false;
        std::array<bool, 4> RoadSidesToOpen = {}, RoadSidesToClose = {}; // the sides of the road that have to change
    };
    SClipNeeds ComputeCellClipNeeds(const GmNat3& cell) const;
    // Places, replaces or removes the clip in the cell. Returns false if nothing had to change.
    bool FixCellClip(const GmNat3& cell);
    void PlaceClipFromNeighbours(const GmNat3& cell);

    // Free clips. CreateBlock, AddBlock and RemoveBlock do not update them: code that calls these must also call
    // AddFreeClips or RemoveFreeClips.
    const CFreeClips& GetFreeClips() const { return m_FreeClips; }
    void AddFreeClips(const CGameCtnBlock& block);
    void RemoveFreeClips(const CGameCtnBlock& block);
    void AddUnitFreeClip(const CGameCtnBlockUnit& unit, u32 face);
    void RemoveFreeClip(const GmNat3& cell, u32 face);

    // What a road becomes if a side is opened or closed. The functions below return no value if that is not possible.
    struct SRoadShape {
        CMwNodRef<CGameCtnBlockInfo> BlockInfo;
        GmNat3 Coord;
        u32 MobilIndex, Dir;
    };
    std::optional<SRoadShape> RoadWithSideOpened(const GmNat3& cell, u32 side) const;
    std::optional<SRoadShape> RoadWithSideClosed(const GmNat3& cell, u32 side) const
    {
        return TurnRoadSide(cell, side, false);
    }

    // Pylons have eight positions around a cell, two on each side.
    const CGameCtnPylonColumn* GetPylonColumnAt(u32 x, u32 z, u32 position) const;

    // Items stand free or on an anchor of a block. If the block has no anchor of that name, the anchor is in the middle
    // of its first cell.
    CMwNodRef<CGameCtnAnchorPoint> CreateAnchorPoint(CGameCtnBlock& block, CMwId treeId) const;
    static bool HasAnchor(const CGameCtnBlock& block, CMwId treeId);
    // Returns the first anchor in the block's Mobil that fits the name and the index of `wanted`, or null if there is
    // none.
    static CMwNodRef<CGameCtnAnchorPoint> CreateAnchorPointFromVisual(CGameCtnBlock& block,
                                                                      const CGameCtnAnchoredObject::SAnchor& wanted);
    std::vector<CMwNodRef<CGameCtnAnchorPoint>>
    CollectAnchorPoints(const CGameCtnAnchoredObject::SAnchor& wanted) const;
    struct SItemPlace {
        const CGameCtnAnchorPoint* Anchor = nullptr;
        GmNat3 Coord = CGameCtnAnchoredObject::kNoCell;
        // The position relative to `Anchor`, along the axes of the map. If `Coord` is kNoCell, the position in the
        // world.
        GmVec3 RelativeOrAbsolutePosition;
        float Yaw = 0, Pitch = 0, Roll = 0;
        u32 PivotIndex = 0;
    };
    // Adds an item to the map. Returns null if the block of its anchor has no identifier, unless the model has the flag
    // IsFreelyAnchorable.
    CGameCtnAnchoredObject* CreateItem(CGameCtnObjectInfo& model, const SItemPlace& place);
    void PlaceLoadedItem(CGameCtnAnchoredObject& item) const; // finds the model and the place of a loaded item

    // Cameras for pictures of the map. Roll and lens are those of `camera`.
    SGameCtnThumbnailCamera GetDefaultThumbnailCamera(const SGameCtnThumbnailCamera& camera = {}) const;
    SGameCtnThumbnailCamera GetThumbnailCameraOnBlocks(const SGameCtnThumbnailCamera& camera = {}) const;
    bool IsDefaultThumbnailCamera(const SGameCtnThumbnailCamera& camera) const;

    CMapBases Bases;
    CMapSceneQueues Scene;
    // Hides the ground in the cells of a new block, or the block that covers the ground there, so that an editor can
    // show the new block. All this stays hidden until ShowHiddenBlocks. Hides no roads, and nothing if the new block
    // changes the ground.
    void HideBlocksUnderVariant(const CGameCtnBlockInfo& model, u32 groundVariantIndex, const GmNat3& cell, u32 dir);
    void ShowHiddenBlocks();
    // Shows or hides marks on the blocks, for editors: `show` is for the HelperMobil of their models,
    // `showConstruction` for the FacultativeHelperMobil.
    void SetBlockHelpers(bool show, bool showConstruction);
    void ApplyBlockHelpers(const CGameCtnBlock& block) const;

private:
    friend CGameCtnChallenge; // its InitChallenge and RebuildBakedBlocks call functions below

    void ResolveBlockModels();
    void AssignBakedClips();
    void PrepareBlockModels() const;
    void InitTerrainCells();
    void AddTerrainBlocks(EUpdates updates);
    void AddBakedTerrain();
    void AddNonTerrainBlocksToGrid(EUpdates updates);
    void ApplyTerrainModifiers();
    void AddBakedClipsAndPylons();
    void ResolveClips();
    void RebuildBakedBlocks() const;
    template <class F> void AddBlocksToGridWhere(EUpdates updates, F isChosen);
    void PlaceOnAnchor(CGameCtnAnchoredObject& item, const CGameCtnBlock& block, const GmIso4& anchor) const;

    bool FitsOnMap(const CGameCtnBlock& block) const;
    bool CreateBlockUnits(CGameCtnBlock& block) const;
    void EnterUnits(CGameCtnBlock& block);
    void CoverTerrain(const CGameCtnBlock& block);
    void UncoverTerrain(const CGameCtnBlock& block);
    bool RemoveFromGridAndScene(CGameCtnBlock* block);

    struct SGround {
        CGameCtnZone* Zone;
        s32 Height;
        u32 MobilIndex = 0, Dir = kNorth;
    };
    void SetTerrainCellFromModel(CGameCtnZoneGenealogy& column, const CGameCtnZoneGenealogy& neighbourColumn,
                                 const SGround& ground) const;
    std::vector<CGameCtnBlock*> CollectGroundAndDropOthers();
    CMwId FindTerrainModifierId(const CGameCtnBlock& block) const;
    void UpdateTerrainModifier(CGameCtnBlock& block);
    void UpdateTerrainModifiersBelow(const CGameCtnBlock& changed);
    bool IsCellFaceOpen(const GmNat3& cell, u32 side) const;
    bool IsCellAtBlockBoundary(const GmNat3& cell, u32 side) const;
    bool IsFreeClipOnGround(const GmNat3& cell, u32 face) const;

    void GiveClipsToClipBlock(CGameCtnBlock& block) const;
    bool KeepsClip(const GmNat3& cell, u32 side, const CGameCtnZoneGenealogy& ground,
                   const SPlacedVariant* newBlock) const;
    bool IsClassicSideFitting(const GmNat3& neighbour, const CGameCtnBlockUnit& unit, u32 side) const;
    ClipRef FindOfferedClip(const GmNat3& cell) const;
    std::optional<SRoadShape> TurnRoadSide(const GmNat3& cell, u32 side, bool open) const;

    using PylonColumnRef = CMwNodRef<CGameCtnPylonColumn>;
    struct SPylonUnit;
    PylonColumnRef& GetPylonSlot(u32 x, u32 z, u32 position);
    void UpdatePylonMasks(const CGameCtnBlock& block) const;
    void UpdateBlockPylons(const CGameCtnBlock& block);
    void RebuildPylonColumns(u32 x, u32 z);
    PylonColumnRef BuildPylonColumnOnCellGround(u32 x, u32 z, u32 position) const;
    PylonColumnRef BuildPylonColumn(u32 x, u32 z, u32 position) const;
    s32 GetCarriedLevel(u32 x, u32 z, u32 side) const;
    std::vector<PylonColumnRef> GetPylonColumns() const;
    s32 GetPylonBottom(const CGameCtnZoneGenealogy& column, const CGameCtnBlock* terrain, u32 side) const;

    SGameCtnThumbnailCamera LookAt(const GmVec3& target, SGameCtnThumbnailCamera camera) const;

    CGameCtnChallenge& m_Map;
    const CMwNodRef<CGameCtnCollection> m_Collection; // held because the ground refers to its zones
    const GmNat3 m_Size;
    const s32 m_GroundLevel; // the level of the default ground
    const SCellGeometry m_CellGeometry;
    CBlockColumns m_Columns;
    CFreeClips m_FreeClips;
    std::optional<std::unordered_set<const CGameCtnBlock*>>
        m_RemovedBlocks; // removed blocks that are still on the list
    // The columns of pylons. GetPylonSlot returns the entry for a position.
    std::array<std::vector<PylonColumnRef>, 4> m_Pylons;
    std::optional<std::vector<std::pair<u32, u32>>> m_PylonCellsToRebuild; // columns whose pylons are not updated yet
    std::vector<CMwNodRef<CGameCtnBlock>> m_HiddenBlocks;
};
