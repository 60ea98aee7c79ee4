#pragma once

#include "game/map/catalog/article_finder.h"
#include "game/map/catalog/collection_header.h"
#include "game/map/collection_names.h"
#include "game/map/terrain/zone.h"
#include "system/fid_nod_ref.h"

#include <array>
#include <optional>
#include <unordered_map>
#include <unordered_set>

class CGameCtnBlock;
class CGameCtnBlockInfoVariantGround;
class CGameCtnZoneGenealogy;
class CGameCtnZoneTransition;
enum class EGenealogyRelation : u32;
enum class EHmsVertexLighting : u32;

enum class EBlocksShadow : u32 { None, AllButLandscape, AllButWaterOrUnderGnd, All };
template <>
inline constexpr SMwEnum EnumOf<EBlocksShadow> = { "EBlocksShadow::",
                                                   { "None", "AllButLandscape", "AllButWaterOrUnderGnd", "All" } };

enum class EBackgroundShadow : u32 { None, Receive, CastAndReceive };
template <>
inline constexpr SMwEnum EnumOf<EBackgroundShadow> = { "EBackgroundShadow::", { "None", "Receive", "CastAndReceive" } };

enum class ELightMapMapper : u32 { HalvoryBlockUs, Tech3AutoScale01 };
template <>
inline constexpr SMwEnum EnumOf<ELightMapMapper> = { "ELightMapMapper::", { "HalvoryBlockUs", "Tech3AutoScale01" } };

// An environment: the ground of its maps and the grid that they are built on, where its blocks and items are, and how
// menus present it. It owns its zones, also those that it generates and that no file holds.
class CGameCtnCollection : public CMwNod {
    MW_CLASS(CGameCtnCollection, CMwNod)

    CGameCtnCollection();
    ~CGameCtnCollection() override;
    CMwId* GetIdPtr() override { return &CollectionId; }
    void OnCreate() override;
    void OnArchiveRead() override;

    SGameCtnCollectionHeader GetHeader() const;
    SGameCtnCollectionFolders GetCollectorFolders() const;

    // Zones in use, by their ids. Null if no zone in use has the id.
    CGameCtnZone* FindZone(CMwId zoneId) const;
    CGameCtnZoneFlat* FindFlatZone(CMwId zoneId) const;
    CGameCtnZoneFrontier* FindFrontierZone(CMwId zoneId) const;
    CGameCtnZoneTransition* FindTransitionZone(CMwId zoneId) const;
    // A frontier is the strip between two flat zones, its parent and its child. For a frontier, returns the child.
    CGameCtnZoneFlat* FindFlatZoneOrChild(CMwId zoneId) const;
    u32 GetZoneIndex(CMwId zoneId) const; // 0 also if there is no such zone
    bool IsGroundOnlyZone(const CGameCtnZone* zone) const;
    CMwNodRef<CGameCtnBlockInfoClip> GetClipBlockInfo(CMwId zoneId, bool useDefault) const;

    // Each flat zone in use has a frontier that leads to it from the void.
    static CFastString MakeVoidFrontierName(CMwId zoneId) { return "VoidTo" + zoneId.GetText(); }
    static CMwId MakeVoidFrontierId(CMwId zoneId) { return CMwId(MakeVoidFrontierName(zoneId)); }
    CGameCtnZoneFrontier* FindVoidFrontier(CMwId zoneId) const { return FindFrontierZone(MakeVoidFrontierId(zoneId)); }
    bool IsVoidFrontierId(CMwId zoneId) const;

    // Finds the zones of a column by the ids that files store. Returns false if the zone that the column shows does not
    // fit on the others, or if there is no ground at all.
    bool RebuildGenealogy(CGameCtnZoneGenealogy& column, s32 baseHeight, bool computeHeights) const;
    // Tells which zones `column` expects next to it. `slot` is an eight-way direction (see game/map/cells.h), or 8 for
    // the place of `column` itself.
    void GetNeighbourGenealogy(const CGameCtnZoneGenealogy& column, u32 slot, CGameCtnZoneGenealogy& neighbour) const;
    void GetNeighbourGenealogies(const CGameCtnZoneGenealogy& column,
                                 std::span<CGameCtnZoneGenealogy, 9> neighbours) const;
    // If `column` shows a transition, tells which zones it expects in `slot`. For other columns, `neighbour` becomes a
    // copy of `column`.
    void GetNeighbourGenealogyOrCopy(const CGameCtnZoneGenealogy& column, u32 slot,
                                     CGameCtnZoneGenealogy& neighbour) const;
    // Returns whether a neighbour of a frontier's cell lies on the side of the child zone. The cell shows the piece
    // `pieceIndex` of the frontier, turned to `dir`, and `slot` leads from there to the neighbour.
    static bool GetFrontierNeighbourFlag(u32 slot, u32 dir, u32 pieceIndex);
    EGenealogyRelation CompareNeighbourGenealogies(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b,
                                                   u32 slot, bool* viaTails) const;

    // Sorts the articles of the catalogue's chapter for this environment into lists, by their classes. The lists stay
    // as they are if there is no chapter, or if it is empty.
    void BuildArticleLists();
    CGameCtnArticle* FindBlockInfoArticle(const SGameCtnIdentifier& ident) const; // ignores the author
    // Objects of articles. They are loaded when they are first asked for, unless `onlyIfLoaded` is set. Null if there
    // is no such article, or if the object does not load.
    CMwNodRef<CGameCtnBlockInfo> FindBlockInfo(const SGameCtnIdentifier& ident) const;
    CMwNodRef<CGameCtnMacroBlockInfo> FindMacroBlockInfo(const SGameCtnIdentifier& ident) const;
    CMwNodRef<CGameCtnBlockInfo> GetBlockInfo(u32 index) const;
    CMwNodRef<CGameCardEventInfo> GetCardEventInfo(u32 index) const;
    CMwNodRef<CGameCtnMacroBlockInfo> GetMacroBlockInfo(u32 index, bool onlyIfLoaded = false) const;
    bool RemoveCollectorFromChapter(const CGameCtnCollector& collector) const; // false if the collector was not there
    std::optional<SGameCtnIdentifier> GetDefaultDecorationIdent() const;

    // Finds the ground that blocks need, which must be known before the blocks are placed. Does the same for the clips
    // of the blocks, for their mirrored forms and for the blocks that they replace. As models lead to each other, many
    // models should be given in one call. Returns how many columns of ground the last ground variant of the first model
    // has, or 0 if there are several columns that differ or are not flat.
    u32 PrepareBlockInfos(std::span<const CMwNodRef<CGameCtnBlockInfo>> blockInfos) const;
    u32 PrepareBlockInfo(CGameCtnBlockInfo* blockInfo) const;
    // Gives the blocks and items of a macroblock their models. If a model is missing, no block or item gets one, and
    // the function returns false.
    bool ConnectMacroBlock(CGameCtnMacroBlockInfo& macroBlock);
    void DisconnectMacroBlocks(); // undoes ConnectMacroBlock for all macroblocks in ArticleMacroBlockInfoList
    bool DoesBlockCastShadow(const CGameCtnBlock& block) const;
    bool TerrainBlocksCastShadows() const;

    CMwId GetDecalsTypeId(u32 index) const { return index < DecalsTypesId.size() ? DecalsTypesId[index] : CMwId(); }

    // Articles for the maps of this environment. The map editor fills ArticleDecalList and ArticlePluginList,
    // BuildArticleLists the others.
    CFastBuffer<CMwNodRef<CGameCtnArticle>> ArticleBlockInfoList, ArticleObjectInfoList, ArticleCardEventInfoList,
        ArticleMacroBlockInfoList, ArticleDecalList, ArticlePluginList, ArticleMacroDecalsList;
    bool HasTerrainArticles = true;

    // Ground.
    CFastBuffer<CMwNodRef<CGameCtnZone>> CompleteZoneList; // the zones that the file holds
    CFastBuffer<CMwNodRef<CGameCtnZone>> ZoneList;         // the zones in use, including generated ones
    CFastBuffer<CMwNodRef<CGameCtnZone>> SetAsideZoneList;
    CMwNodRef<CGameCtnZoneFlat> DefaultZone; // the ground of an empty map
    CMwNodRef<CGameCtnZoneFrontier> DefaultZoneVoidFrontier;
    u32 MaxZoneHeightChange = 0; // the largest height change of the zones in use
    // A block that needs the zone `BaseZoneIds[i]` below it may also stand on the zone `ReplacementZoneIds[i]`.
    // `ReplacementTerrainModifiers[i]` then makes the ground in the block's model look like that zone. The five lists
    // are equally long.
    CFastBuffer<CMwId> BaseZoneIds, ReplacementZoneIds;
    CFastBuffer<CFastStringInt> BaseZoneStrings, ReplacementZoneStrings;
    CFastBuffer<CMwNodRef<CGameCtnDecorationTerrainModifier>> ReplacementTerrainModifiers;

    // What menus show of the collection.
    CMwId CollectionId;
    CFastStringInt DisplayName = u"Unassigned", LongDesc;
    bool NeedUnlock = false;
    bool IsEditable = true;
    s32 SortIndex = 0;
    FidNodRef<CPlugBitmap> IconFid, LoadScreenFid, MapFid;
    // the rectangle of this environment on the map of the world; the places below are on that map, too
    GmVec2 MapRectMin{ -1, -1 }, MapRectMax{ 1, 1 };
    GmVec2 MapCoordElem, MapCoordIcon, MapCoordDesc;

    // Maps of this environment: their default vehicle and decoration, and their grid.
    SGameCtnIdentifier VehicleIdent{ {}, kVehiclesCollection, {} };
    FidNodRef<CGameCtnDecoration> DefaultDecoration;
    struct SPackMask {
        u32 First = 0;
        std::array<u32, 3> Others = {};
    } CollectionPackMask;
    float SquareSize = 0, SquareHeight = 0;
    float BoardSquareHeight = 0, BoardSquareBorder = 0;
    float TerrainHeightOffset = 0;

    // What scenes look like.
    EBlocksShadow BlocksShadow = EBlocksShadow::None;
    EBackgroundShadow BackgroundShadow = EBackgroundShadow::None;
    bool ShadowCastBack = false;
    float ShadowSoftSizeInWorld = 1;
    EHmsVertexLighting VertexLighting{};
    float ColorVertexMin = 0, ColorVertexMax = 1;
    ELightMapMapper LightMapMapper = ELightMapMapper::HalvoryBlockUs;
    float WaterTop = -1000, WaterBottomDeep = -1000, WaterBottomShallow = -1000;
    bool IsWaterOutsidePlayField = true;
    bool IsWaterMultiHeight = false;
    float WaterFogMaxDepth = 1, WaterFogClampAboveDist = 0.1f;
    float CameraMinHeight = -1000;
    GmVec3 Tech3TunnelSpecularExpScaleMax{ 1, 0, 0 };
    // Tech3TunnelSpecularExpScaleMax of the collection in use, for shaders
    static inline GmVec4 s_TunnelSpecularExpScaleMax;
    FidNodRef<CFuncShaderLayerUV> FidFuncShaderCloudsX2;
    FidNodRef<CPlugBitmap> FidPlugBitmapCloudsX2;
    FidNodRef<CPlugFogMatter> OffZone_FogMatter;
    CFastBuffer<FidNodRef<CPlugParticleEmitterModel>> ParticleEmitterModelsFids;
    CFastBuffer<CMwId> ParticleEmitterModelIds; // the names of the files in ParticleEmitterModelsFids
    GmColor ParticleSrgb_Dirt{ 84 / 255.f, 74 / 255.f, 61 / 255.f };
    CMwNodRef<CSceneVehicleCarMarksModel> MarksModel;
    CFastBuffer<CMwId> DecalsTypesId;

    CMwNodRef<CSystemFids> FolderBlockInfo, FolderObjectInfo, FolderDecoration, FolderMenusIcons, FolderCardEventInfo,
        FolderMacroBlockInfo, FolderDecalModels, FolderMacroDecals;

private:
    void ArchiveZones(CClassicArchive& archive);
    void ArchiveReplacementZones(CClassicArchive& archive);
    EGameCollection GetCollection() const { return GetCollectionIndex(CollectionId); }
    void SetCollection(EGameCollection collection);
    EGameCollection GetVehicleCollection() const { return GetCollectionIndex(VehicleIdent.Collection); }
    void SetVehicleCollection(EGameCollection collection);
    void SetColorVertexMin(float value) { SetColorVertexRange(value, ColorVertexMax); }
    void SetColorVertexMax(float value) { SetColorVertexRange(ColorVertexMin, value); }
    void SetColorVertexRange(float min, float max);
    void SetTunnelSpecular(const GmVec3& value);
    void SetBaseZoneStrings(const CFastBuffer<CFastStringInt>& texts);
    void SetReplacementZoneStrings(const CFastBuffer<CFastStringInt>& texts);
    void AddParticleEmitterModel(CPlugParticleEmitterModel* model);
    void SetMapCoordFromRect();
    void AddReplacementZone();
    void RemoveReplacementZone();

    void ResizeReplacementZones(size_t count);

    // Zones: the steps of OnArchiveRead, and helpers of the public functions.
    void ReleaseZones();
    void SetMissingAuthors() const;
    void AddZone(CGameCtnZone& zone);
    CMwNodRef<CGameCtnZoneFrontier> CreateVoidFrontier(CMwId flatZoneId) const;
    CMwNodRef<CGameCtnZoneTransition> CreateTransitionSubZone(CGameCtnZoneTransition& model, u32 slot) const;
    void AddGeneratedZones();
    void LinkZones();
    void FinalizeZones();
    CMwId GetBorderZoneId(const CGameCtnZoneTransition& transition, u32 side) const;
    void RebuildTransitionGenealogies(CGameCtnZoneTransition& transition) const;
    void GetTransitionNeighbourGenealogy(const CGameCtnZoneGenealogy& column, u32 slot,
                                         CGameCtnZoneGenealogy& neighbour) const;
    void SetAutoTerrainToOwnZone(const CGameCtnBlockInfo& model, CGameCtnBlockInfoVariantGround& variant) const;
    using FrontierWay = std::vector<CGameCtnZoneFrontier*>;
    FrontierWay FindWayFromVoid(const CGameCtnZone& zone) const;
    void ReportUnknownZone(CMwId zoneId) const;

    struct SZonesOfId { // the first zone of each class that has a certain id
        CGameCtnZone* Zone = nullptr;
        CGameCtnZoneFlat* Flat = nullptr;
        CGameCtnZoneFrontier* Frontier = nullptr;
        CGameCtnZoneTransition* Transition = nullptr;
    };
    const SZonesOfId& FindZones(CMwId zoneId) const;
    std::unordered_map<u32, SZonesOfId> m_ZonesOfIds;  // the zones in use, by their ids
    mutable std::unordered_set<u32> m_ReportedZoneIds; // unknown zones that the log has already named
    mutable CArticleFinder m_BlockInfoFinder, m_MacroBlockInfoFinder;
};
