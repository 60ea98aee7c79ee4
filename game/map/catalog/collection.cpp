/*
 * Ties the members of a collection to a property table and to file chunks, and supplies the
 * functions that those tables call. Chunks marked kSaved hold the layout that is written, while
 * the kReadOnly ones accept older layouts. Some of these copy a value into a member that the old
 * layout lacks, such as WaterBottomDeep into WaterBottomShallow. Chunks fill the members directly,
 * whereas the property setters may also update ids or values shared with the renderer. The
 * replacement zones are five parallel lists, and every change of their length here ends with all
 * five equally long. Header chunks are built on demand from the current members.
 */
#include "game/map/catalog/collection.h"

#include "core/chunk_rows.h"
#include "core/members/member_tags.h"
#include "core/text/format.h"
#include "game/map/blocks/block_info_kinds.h"
#include "hms/packer/vertex_lighting.h"
#include "plug/shading/effects/particle_emitter.h"
#include "system/engine.h"

namespace {

// Reads an enumeration that old files store as a bool: false is its value 0, true its value 1.
template <class T> struct OldFlag {
    // A reference to the member itself, so the value read lands in the collection although the
    // OldFlag is a temporary in the chunk table.
    T& Value;
    // The bool is read first and then cast, because the file holds a bool and not the
    // enumeration's own u32. A stored true in chunk 0x00A thus makes BlocksShadow AllButLandscape,
    // which is value 1. Values above 1 cannot come from such a chunk. There is no branch for
    // writing, so use this in kReadOnly chunks.
    void Archive(CClassicArchive& archive) { Value = T(ReadField<bool>(archive)); }
};
// Lets the chunk table write OldFlag{ it.BlocksShadow } without naming the enumeration: T is
// deduced from the member.
template <class T> OldFlag(T&) -> OldFlag<T>;

// Reads a list of id and node pairs into a local vector and drops it. The data has to be consumed
// even though nothing uses it, or the fields after it would be read from the wrong position. Chunk
// 0x001 holds two such lists in a row and so calls this twice.
void SkipOldZones(CClassicArchive& archive)
{
    std::vector<std::pair<CMwId, OldNod>> zones;
    archive.DoCount(&zones, 2 * sizeof(u32));
    // The id comes before the node in each pair, and this order is part of the file format.
    for (auto& [id, nod] : zones) DoFields(archive, id, nod);
}

// Consumes a list of file references in the same way, for chunk 0x005. The list dies with the
// function, so the collection keeps none of the references.
void SkipOldFids(CClassicArchive& archive)
{
    std::vector<FidNodRef<CMwNod>> fids;
    DoList(archive, fids);
}

} // namespace

// The folder members are declared with the wider type CSystemFids, so the table names
// CSystemFidsFolder as the target class explicitly.
#define FOLDER(name) FIELD(name, .Target = ClassIdOf<CSystemFidsFolder>)

// clang-format off
MW_CLASS_TABLE(CGameCtnCollection) = {
    .ClassId = 0x03033000,
    .Factory = MwNew<CGameCtnCollection>,
    .Members = {
        VALUE(EGameCollection, CollectionId, GET(GetCollection), SET(SetCollection)),
        NODE(CompleteZoneList, CGameCtnZone, .Access = kReadWrite | kAdd | kRemove | kWriteMovesNode, .ElementName = "Zone"),
        NODE(ArticleBlockInfoList, CGameCtnArticle, .Access = kRead, .ElementName = "BlockInfoArticle"),
        NODE(ArticleObjectInfoList, CGameCtnArticle, .Access = kRead, .ElementName = "ObjectInfo"),
        NODE(ArticleCardEventInfoList, CGameCtnArticle, .Access = kRead, .ElementName = "CardEventInfoArticle"),
        FIELD(DisplayName),
        FIELD_AS(CollectionPackMask, CollectionPackMask.First),
        NODE(DefaultZone, CGameCtnZoneFlat),
        FIELD(SquareSize),
        FIELD(SquareHeight),
        FIELD(BoardSquareHeight),
        FIELD(BoardSquareBorder),
        FIELD(TerrainHeightOffset),
        FIELD(WaterTop),
        FIELD(WaterBottomDeep),
        FIELD(WaterBottomShallow),
        FIELD(IsWaterOutsidePlayField),
        FIELD(IsWaterMultiHeight),
        FIELD(WaterFogMaxDepth),
        FIELD(WaterFogClampAboveDist),
        FIELD(CameraMinHeight),
        FIELD(NeedUnlock),
        FIELD(BlocksShadow),
        FIELD(BackgroundShadow),
        FIELD(ShadowCastBack),
        FIELD(ShadowSoftSizeInWorld),
        FIELD(VertexLighting, .Values = {"None", "Calloran", "Ostrel"}),
        FIELD(ColorVertexMin, .Min = 0, .Max = 1, SET(SetColorVertexMin)),
        FIELD(ColorVertexMax, .Min = 0, .Max = 1, SET(SetColorVertexMax)),
        FIELD(LightMapMapper),
        FIELD(Tech3TunnelSpecularExpScaleMax, SET(SetTunnelSpecular)),
        FIELD(ParticleSrgb_Dirt),
        NODE(DefaultDecoration, CGameCtnDecoration),
        FIELD_AS(VehicleName, VehicleIdent.Id),
        FIELD_AS(VehicleAuthor, VehicleIdent.Author),
        VALUE(EGameCollection, VehicleCollection, GET(GetVehicleCollection), SET(SetVehicleCollection)),
        FIELD(IsEditable),
        NODE(IconFid, CPlugBitmap),
        NODE(LoadScreenFid, CPlugBitmap),
        FIELD(SortIndex),
        FOLDER(FolderBlockInfo),
        FOLDER(FolderObjectInfo),
        FOLDER(FolderDecoration),
        FOLDER(FolderMenusIcons),
        FOLDER(FolderCardEventInfo),
        FOLDER(FolderMacroBlockInfo),
        FOLDER(FolderDecalModels),
        FOLDER(FolderMacroDecals),
        NODE(MapFid, CPlugBitmap),
        FIELD(MapRectMin),
        FIELD(MapRectMax),
        FIELD(MapCoordElem),
        FIELD(MapCoordIcon),
        FIELD(MapCoordDesc),
        FIELD(LongDesc),
        ACTION(SetMapCoordFromRect),
        FIELD(BaseZoneStrings, .Access = kReadWrite | kFixedLength, .ElementName = "BaseZoneString", SET(SetBaseZoneStrings)),
        FIELD(ReplacementZoneStrings, .Access = kReadWrite | kFixedLength, .ElementName = "ReplacementZoneString",
              SET(SetReplacementZoneStrings)),
        NODE(ReplacementTerrainModifiers, CGameCtnDecorationTerrainModifier, .Access = kReadWrite | kFixedLength,
             .ElementName = "ReplacementTerrainModifier"),
        ACTION(AddReplacementZone),
        ACTION(RemoveReplacementZone),
        NODE(ParticleEmitterModelsFids, CPlugParticleEmitterModel, .Access = kRead | kAdd | kRemove,
             .ElementName = "ParticleEmitterModel", ADD(AddParticleEmitterModel)),
        FIELD(DecalsTypesId, .ElementName = "DecalsType"),
        NODE(MarksModel, CSceneVehicleCarMarksModel),
        NODE(FidFuncShaderCloudsX2, CFuncShaderLayerUV),
        NODE(FidPlugBitmapCloudsX2, CPlugBitmap),
        NODE(OffZone_FogMatter, CPlugFogMatter),
        NODE(ZoneList, CGameCtnZone, .Access = kRead, .ElementName = "Zone"),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            it.ArchiveZones(archive);
            DoFields(archive, OldNod()))},
        {0x001, kReadOnly, RUNS(
            SkipOldZones(archive);
            SkipOldZones(archive))},
        {0x002, kReadOnly, STORES(OldNods<3>())},
        {0x003, kReadOnly, RUNS(
            it.CollectionId = CMwId("Temp");
            it.ArchiveZones(archive))},
        {0x004, kReadOnly, RUNS(
            DoFields(archive, it.CollectionId);
            it.ArchiveZones(archive);
            it.NeedUnlock = false)},
        {0x005, kReadOnly, RUNS(SkipOldFids(archive))},
        {0x006, kReadOnly, RUNS(
            DoFields(archive, it.CollectionId);
            it.ArchiveZones(archive);
            DoFields(archive, it.NeedUnlock))},
        {0x007, kReadOnly, RUNS(
            DoFields(archive, it.CollectionId);
            it.ArchiveZones(archive);
            DoFields(archive, it.NeedUnlock, it.VehicleIdent))},
        {0x008, kReadOnly, RUNS(it.DefaultDecoration.ArchiveNod(archive))},
        {0x009, kSaved, RUNS(
            DoFields(archive, it.CollectionId);
            it.ArchiveZones(archive);
            DoFields(archive, it.NeedUnlock, it.SquareSize, it.SquareHeight, it.VehicleIdent))},
        {0x00A, kReadOnly, STORES(OldFlag{ it.BlocksShadow })},
        {0x00B, kReadOnly, STORES(it.BlocksShadow)},
        {0x00C, kSaved, STORES(it.IsEditable, u32())},
        {0x00D, kSaved, RUNS(
            bool hasIcon = bool(it.IconFid.Fid), hasOldFile = false;
            DoFields(archive, hasIcon);
            if (hasIcon) DoFields(archive, it.IconFid);
            DoFields(archive, hasOldFile);
            if (hasOldFile) DoFields(archive, FidNodRef<CMwNod>()))},
        {0x00E, kSaved, STORES(it.SortIndex)},
        {0x00F, kReadOnly, STORES(it.BlocksShadow, OldFlag{ it.VertexLighting })},
        {0x010, kReadOnly, STORES(it.BlocksShadow, it.ShadowSoftSizeInWorld, OldFlag{ it.VertexLighting })},
        {0x011, kSaved, STORES(it.DefaultDecoration)},
        {0x012, kReadOnly, STORES(it.WaterTop, it.CameraMinHeight)},
        {0x013, kReadOnly, STORES(it.WaterTop, it.WaterBottomDeep, it.CameraMinHeight)},
        {0x014, kReadOnly, STORES(it.BlocksShadow, it.ShadowCastBack, it.ShadowSoftSizeInWorld, OldFlag{ it.VertexLighting })},
        {0x015, kReadOnly, STORES(it.BlocksShadow, it.ShadowCastBack, it.ShadowSoftSizeInWorld, OldFlag{ it.VertexLighting },
                                  it.ColorVertexMin, it.ColorVertexMax)},
        {0x016, kReadOnly, STORES(it.BlocksShadow, it.ShadowCastBack, OldFlag{ it.BackgroundShadow }, it.ShadowSoftSizeInWorld,
                                  OldFlag{ it.VertexLighting }, it.ColorVertexMin, it.ColorVertexMax)},
        {0x017, kReadOnly, RUNS(
            DoFields(archive, it.MapFid, it.MapRectMin, it.MapRectMax, it.MapCoordElem);
            it.MapCoordIcon = it.MapCoordDesc = it.MapCoordElem)},
        {0x018, kReadOnly, RUNS(
            DoFields(archive, it.MapFid, it.MapRectMin, it.MapRectMax, it.MapCoordElem, it.MapCoordIcon);
            it.MapCoordDesc = it.MapCoordIcon)},
        {0x019, kSaved, STORES(it.LoadScreenFid)},
        {0x01A, kSaved, STORES(it.MapFid, it.MapRectMin, it.MapRectMax, it.MapCoordElem, it.MapCoordIcon, it.MapCoordDesc,
                               it.LongDesc)},
        {0x01B, kReadOnly, STORES(it.BlocksShadow, it.ShadowCastBack, OldFlag{ it.BackgroundShadow }, it.ShadowSoftSizeInWorld,
                                  it.VertexLighting, it.ColorVertexMin, it.ColorVertexMax)},
        {0x01C, kReadOnly, STORES(it.FolderBlockInfo, it.FolderObjectInfo, it.FolderDecoration)},
        {0x01D, kSaved, RUNS(it.ArchiveReplacementZones(archive))},
        {0x01E, kReadOnly, STORES(it.WaterTop, it.WaterBottomDeep, it.CameraMinHeight, it.IsWaterOutsidePlayField)},
        {0x01F, kSaved, RUNS(DoList(archive, it.ParticleEmitterModelsFids))},
        {0x020, kSaved, STORES(it.FolderBlockInfo, it.FolderObjectInfo, it.FolderDecoration, it.FolderMenusIcons)},
        {0x021, kSaved, STORES(it.DisplayName)},
        {0x022, kReadOnly, STORES(it.IsWaterMultiHeight)},
        {0x023, kReadOnly, STORES(bool())},
        {0x024, kReadOnly, STORES(it.BlocksShadow, it.BackgroundShadow, it.ShadowCastBack, it.ShadowSoftSizeInWorld,
                                  it.VertexLighting, it.ColorVertexMin, it.ColorVertexMax)},
        {0x025, kSaved, STORES(it.BlocksShadow, it.BackgroundShadow, it.ShadowCastBack, it.ShadowSoftSizeInWorld,
                               it.VertexLighting, it.ColorVertexMin, it.ColorVertexMax, it.LightMapMapper)},
        {0x026, kReadOnly, RUNS(
            CMwNodRef<CSystemFids> folder;
            DoFields(archive, folder);
            if (!it.FolderObjectInfo) it.FolderObjectInfo = folder)},
        {0x027, kSaved, STORES(it.BoardSquareHeight, it.BoardSquareBorder)},
        {0x028, kSaved, STORES(it.FolderCardEventInfo)},
        {0x029, kSaved, STORES(it.FolderMacroBlockInfo)},
        {0x02A, kSaved, STORES(it.FolderDecalModels)},
        {0x02B, kReadOnly, STORES(it.DefaultZoneVoidFrontier)},
        {0x02C, kSaved, RUNS(archive.DoData(&it.CollectionPackMask, sizeof it.CollectionPackMask))},
        {0x02D, kReadOnly, RUNS(
            DoFields(archive, it.WaterTop, it.WaterBottomDeep, it.CameraMinHeight, it.IsWaterOutsidePlayField,
                     it.IsWaterMultiHeight, it.WaterFogMaxDepth, it.WaterFogClampAboveDist);
            it.WaterBottomShallow = it.WaterBottomDeep)},
        {0x02E, kReadOnly, RUNS(
            std::vector<CFastString> names;
            DoList(archive, names);
            it.DecalsTypesId.clear();
            for (const CFastString& name : names) it.DecalsTypesId.emplace_back(name))},
        {0x02F, kSaved, STORES(it.Tech3TunnelSpecularExpScaleMax)},
        {0x030, kSaved, STORES(it.MarksModel)},
        {0x031, kSaved, STORES(it.FolderMacroDecals)},
        {0x032, kReadOnly, STORES(it.FidFuncShaderCloudsX2)},
        {0x033, kSaved, VERSIONED(0, DoList(archive, it.DecalsTypesId))},
        {0x034, kSaved, VERSIONED(0, DoFields(archive, it.FidFuncShaderCloudsX2, it.FidPlugBitmapCloudsX2))},
        {0x035, kReadOnly, STORES(OldNod())},
        {0x036, kSaved, VERSIONED(0, DoFields(archive, it.OffZone_FogMatter))},
        {0x037, kSaved, STORES(it.TerrainHeightOffset)},
        {0x038, kSaved, VERSIONED(0, DoFields(archive, it.WaterTop, it.WaterBottomDeep, it.WaterBottomShallow,
                                              it.CameraMinHeight, it.IsWaterOutsidePlayField, it.IsWaterMultiHeight,
                                              it.WaterFogMaxDepth, it.WaterFogClampAboveDist))},
        {0x039, kSaved, VERSIONED(0, DoFields(archive, it.ParticleSrgb_Dirt))},
    },
    .HeaderChunks = {
        {0x001, kSaved, RUNS(if (it.CollectionId.IsAssigned()) it.GetHeader().Archive(archive))},
        {0x002, kSaved, RUNS(
            SGameCtnCollectionFolders folders = it.GetCollectorFolders();
            if (folders.HasAny()) folders.Archive(archive))},
        {0x003, kSaved, RUNS(if (it.FolderMenusIcons) SGameCtnMenusIconsFolder{ it.FolderMenusIcons }.Archive(archive))},
    },
};
// clang-format on

CGameCtnCollection::CGameCtnCollection()
{
    // Counts from 1, so index 0 is "Unassigned1" and index 9 is "Unassigned10". GetDecalsTypeId
    // returns an empty id from index 10 on. Chunk 0x02E clears these placeholders before it
    // appends the names of the file, which would otherwise start at index 10.
    for (u32 i = 1; i <= 10; ++i) DecalsTypesId.emplace_back(Format("Unassigned%d", i));
}

// Gives a new collection a usable grid and ground. The member initialisers alone leave both square
// sizes at 0 and DefaultZone null.
void CGameCtnCollection::OnCreate()
{
    SquareSize = 32;
    SquareHeight = 8;
    BoardSquareHeight = BoardSquareBorder = 0;
    NeedUnlock = false;
    DefaultZone = new CGameCtnZoneFlat;
    // The new expression runs only the constructor, so the zone's own defaults need this separate
    // call.
    DefaultZone->OnCreate();
}

// Shared by all chunks that hold zones, from 0x000 to 0x009, for reading as well as writing. The
// order of the two steps is the file layout, so changing it would break every one of those chunks.
// It fills CompleteZoneList but not ZoneList, which holds the zones in use.
void CGameCtnCollection::ArchiveZones(CClassicArchive& archive)
{
    archive.DoNodList(&CompleteZoneList);
    DoFields(archive, DefaultZone);
}

// Layout: a count, then that many pairs of base id and replacement id, then the terrain modifiers
// as a node list of their own. The texts are not stored, as they follow from the ids.
void CGameCtnCollection::ArchiveReplacementZones(CClassicArchive& archive)
{
    archive.DoCount(&BaseZoneIds, 2 * sizeof(u32));
    // When reading, only BaseZoneIds has the new length at this point. The loop indexes three
    // other lists with the same i, so they must grow first.
    ResizeReplacementZones(BaseZoneIds.size());
    for (size_t i = 0; i < BaseZoneIds.size(); ++i) {
        DoFields(archive, BaseZoneIds[i], ReplacementZoneIds[i]);
        // The texts are derived from the ids, so they need a refresh only after the ids have been
        // read. Writing leaves them alone.
        if (archive.IsWriting) continue;
        BaseZoneStrings[i] = Widen(BaseZoneIds[i].GetText());
        ReplacementZoneStrings[i] = Widen(ReplacementZoneIds[i].GetText());
    }
    archive.DoNodList(&ReplacementTerrainModifiers);
    // The node list is read independently of the pair count, so its length may differ. With 3
    // pairs and 2 modifiers this adds a third, empty entry; with 4 modifiers it drops the last.
    // All five lists are then equally long again.
    ReplacementTerrainModifiers.resize(BaseZoneIds.size());
}

// Gathers the summary that header chunk 0x001 archives. That chunk calls this only if CollectionId
// is assigned.
SGameCtnCollectionHeader CGameCtnCollection::GetHeader() const
{
    // Paths are made relative to the engine's data folder. Without an engine the root is null and
    // all three paths stay empty.
    CSystemFids* const root = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetDataFolder() : nullptr;
    // Yields an empty path for a reference that has no file, so an unset icon, load screen or
    // world map needs no special case below.
    const auto pathOf = [&](const auto& file) {
        CFastStringInt path;
        if (file.Fid && root) file.Fid->GetRelativePath(*root, &path);
        return path;
    };
    // Either link may be missing: there may be no default zone, or a zone without a flat block. In
    // both cases the header gets an empty block id.
    const CGameCtnBlockInfo* const ground = DefaultZone ? DefaultZone->BlockInfoFlat.Get() : nullptr;
    // Designated initialisers must follow the order in which the struct declares its members, so a
    // new field goes at the matching place and not simply at the end.
    return { .CollectionId = CollectionId,
             .NeedUnlock = NeedUnlock,
             .IsEditable = IsEditable,
             .IconPath = pathOf(IconFid),
             .LoadScreenPath = pathOf(LoadScreenFid),
             .WorldMapPath = pathOf(MapFid),
             .SortIndex = SortIndex,
             .DefaultZoneBlockId = ground ? ground->Ident.Id : CMwId(),
             .Vehicle = VehicleIdent,
             .MapRectMin = MapRectMin,
             .MapRectMax = MapRectMax,
             .MapCoordElem = MapCoordElem,
             .MapCoordIcon = MapCoordIcon,
             .MapCoordDesc = MapCoordDesc,
             .LongDesc = LongDesc,
             .DisplayName = DisplayName };
}

// Supplies header chunk 0x002, which is written only if at least one of these folders is set.
// FolderMenusIcons is left out because header chunk 0x003 carries it separately.
SGameCtnCollectionFolders CGameCtnCollection::GetCollectorFolders() const
{
    // The values are matched by position. Swapping two folders would still compile, since they
    // have the same type, but would store them under each other's role.
    return { FolderBlockInfo,     FolderObjectInfo,     FolderDecoration,
             FolderCardEventInfo, FolderMacroBlockInfo, FolderMacroDecals };
}

// Shared by the two collection setters. A value outside the enumeration leaves the id as it was,
// so an id that has no enumeration value is not overwritten by accident.
static void SetKnownCollection(CMwId& id, EGameCollection collection)
{
    // The cast to u32 covers both ends with one comparison: a negative value becomes a very large
    // one and fails the test too.
    if (u32(collection) < EnumOf<EGameCollection>.Values.size()) id = GetCollectionId(collection);
}

void CGameCtnCollection::SetCollection(EGameCollection collection) { SetKnownCollection(CollectionId, collection); }
// Replaces only the collection part of the vehicle's identifier; its name and author are separate
// properties and stay.
void CGameCtnCollection::SetVehicleCollection(EGameCollection collection)
{
    SetKnownCollection(VehicleIdent.Collection, collection);
}

// SetColorVertexMin and SetColorVertexMax both come here, each passing the current value of the
// other bound, so the shared range is always set from a complete pair.
void CGameCtnCollection::SetColorVertexRange(float min, float max)
{
    ColorVertexMin = min;
    ColorVertexMax = max;
    // The packer takes the lower bound and the width, not the two bounds: a range from 0.25 to
    // 0.75 becomes { 0.25, 0.5 }. The value is global, so the collection that was set last
    // determines it.
    CHmsVPackerVertexLighting::GlobalVertexColorRange = { min, max - min };
}

void CGameCtnCollection::SetTunnelSpecular(const GmVec3& value)
{
    Tech3TunnelSpecularExpScaleMax = value;
    // The static copy is shared by all collections and has four components, so the three values
    // are filled up with a 1.
    s_TunnelSpecularExpScaleMax = { value.x, value.y, value.z, 1 };
}

void CGameCtnCollection::SetMapCoordFromRect()
{
    // The sum is halved for each axis, which gives the centre of the rectangle. Corners (0.2, 0.4)
    // and (0.6, 0.8) give (0.4, 0.6). All three places get this same point, and any values set
    // separately before are lost.
    MapCoordElem = MapCoordIcon = MapCoordDesc = (MapRectMin + MapRectMax) * 0.5f;
}

// Sets each id whose text a tool has changed.
static void TakeZoneNames(const CFastBuffer<CFastStringInt>& texts, CFastBuffer<CMwId>& ids)
{
    // The loop runs over the ids, so `texts` must have at least as many entries; further ones are
    // ignored. The comparison is made in wide characters, and an id whose text is unchanged is not
    // assigned again.
    for (size_t i = 0; i < ids.size(); ++i)
        if (texts[i] != Widen(ids[i].GetText())) ids[i].SetText(ToUtf8(texts[i]));
}

void CGameCtnCollection::SetBaseZoneStrings(const CFastBuffer<CFastStringInt>& texts)
{
    TakeZoneNames(texts, BaseZoneIds);
}

void CGameCtnCollection::SetReplacementZoneStrings(const CFastBuffer<CFastStringInt>& texts)
{
    TakeZoneNames(texts, ReplacementZoneIds);
}

// Resizes all lists together, because entry i of each describes the same replacement. Growing adds
// empty entries at the end, and shrinking cuts entries off the end.
void CGameCtnCollection::ResizeReplacementZones(size_t count)
{
    BaseZoneIds.resize(count);
    ReplacementZoneIds.resize(count);
    BaseZoneStrings.resize(count);
    ReplacementZoneStrings.resize(count);
    ReplacementTerrainModifiers.resize(count);
}

// The new last entry has empty ids and texts and no terrain modifier until a tool fills them in.
void CGameCtnCollection::AddReplacementZone() { ResizeReplacementZones(BaseZoneIds.size() + 1); }

void CGameCtnCollection::RemoveReplacementZone()
{
    // Takes away the last entry, not a selected one. The test is needed because the size is
    // unsigned: 0 - 1 would wrap round to a huge count.
    if (!BaseZoneIds.empty()) ResizeReplacementZones(BaseZoneIds.size() - 1);
}

void CGameCtnCollection::AddParticleEmitterModel(CPlugParticleEmitterModel* model)
{
    // The list stores references to files, not the models themselves, so a model without a file
    // cannot be added. Such a model, or null, is ignored. Duplicates are not checked for.
    if (model && model->Fid) ParticleEmitterModelsFids.emplace_back(model->Fid);
}
