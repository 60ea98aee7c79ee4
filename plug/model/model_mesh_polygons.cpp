// The functions that build and change meshes in memory.
#include "plug/model/model_mesh.h"

#include "core/gm/gm_triangle.h"

#include <algorithm>

// Assigns through the data base class, so a field added to SPlugModelMeshData is copied with no
// change here, while the CMwNod part stays that of the new object. KeepPolygons uses such a copy
// to read polygons that it has already cleared in itself.
CMwNodRef<CPlugModelMesh> CPlugModelMesh::Copy() const
{
    CMwNodRef<CPlugModelMesh> copy(new CPlugModelMesh);
    static_cast<SPlugModelMeshData&>(*copy) = *this;
    return copy;
}

void CPlugModelMesh::SetVertexCount(u32 count)
{
    Positions.resize(count);
    InfluenceIndices.resize(size_t(count) * VertexInfluenceCount);
    // A vertex with n influences stores n - 1 weights: 3 bones take 3 indices but 2 weights.
    // Without the check, a count of 0 would make the unsigned 0 - 1 wrap to a huge factor.
    if (VertexInfluenceCount) InfluenceWeights.resize(size_t(count) * (VertexInfluenceCount - 1));
    for (SPlugModelMeshVertexStream& stream : VertexStreams) stream.Data.resize(size_t(count) * stream.BytesPerVertex);
}

u32 CPlugModelMesh::AddVertex()
{
    SetVertexCount(GetVertexCount() + 1);
    return GetVertexCount() - 1;
}

u32 CPlugModelMesh::GetPolyCountOfSize(u32 cornerCount) const
{
    const auto group = std::ranges::find(PolyGroups, cornerCount, &SPlugModelMeshPolyGroup::CornerCount);
    // PolyCount divides by CornerCount, so a size of 0 has to be answered without asking a group.
    return cornerCount && group != PolyGroups.end() ? group->PolyCount() : 0;
}

// Calls `call` for each corner list that the format asks for, with the number of its values for each corner. The lists
// with the largest elements come last: if all are made anew, they can use the memory that the others have freed.
template <class Do> static void ForCornerLists(const SPlugModelMeshPolyFormat& format, Do call)
{
    using Group = SPlugModelMeshPolyGroup;
    call(&Group::VertexIndices, 1);
    if (format.UvLayerCount()) call(&Group::UvsByCorner, format.UvLayerCount());
    if (format.IsVertexNormal) call(&Group::Normals, 1);
    if (format.IsVertexColor) call(&Group::Colors, 1);
    if (format.IsVertexTangent) call(&Group::Tangents, 1);
}

// Hands out member pointers, so that one callback can reach the same list in two meshes, as
// AddSprites does. Lists whose flag is off are skipped, not emptied.
template <class Do> static void ForSpriteLists(const SPlugModelMeshSpriteFormat& format, Do call)
{
    using Data = SPlugModelMeshData;
    const auto& flags = format.Flags;
    call(&Data::SpriteVertexIndices);
    if (flags.SpriteIsMaterialIndex) call(&Data::SpriteMaterialIndices);
    if (flags.SpriteIsDiameter) call(&Data::SpriteDiameters);
    if (flags.SpriteIsColor) call(&Data::SpriteColors);
    if (flags.SpriteIsRotAngle) call(&Data::SpriteRotAngles);
    if (flags.SpriteIsXYRatio) call(&Data::SpriteXYRatios);
    if (flags.SpriteIsTextureAtlas) call(&Data::SpriteTextureAtlases);
    if (flags.SpriteIsTextureSubId) call(&Data::SpriteTextureSubIds);
}

// Adds some items of another list. `items` are their places in `from`, and each item has `perItem` values.
template <class T>
static void AddItems(std::vector<T>& list, const std::vector<T>& from, const CIndexRuns& items, size_t perItem = 1)
{
    // Example: for triangles with 2 UV layers, perItem is 2 * 3 = 6, so a run with first 1 and
    // last 2 copies the values 6 to 11.
    const size_t count = items.GetCount() * perItem;
    list.resize(list.size() + count);
    // Taken after the resize, which may move the list's memory.
    auto end = list.end() - count;
    for (const auto& [first, last] : items)
        end = std::copy(from.begin() + first * perItem, from.begin() + last * perItem, end);
}

// Searching first keeps the groups unique by corner count. A new group may move the others in
// memory, so references to groups taken before this call must not be used after it; the index
// stays valid.
u32 CPlugModelMesh::FindOrAddPolyGroup(u32 cornerCount)
{
    const auto group = std::ranges::find(PolyGroups, cornerCount, &SPlugModelMeshPolyGroup::CornerCount);
    const u32 index = u32(group - PolyGroups.begin());
    if (group == PolyGroups.end()) PolyGroups.emplace_back().CornerCount = cornerCount;
    return index;
}

void CPlugModelMesh::FillPolyMap()
{
    // The count is fixed before the loop: once the first entry is in, GetPolyCount returns the
    // size of PolyMap, and the loop would stop after one polygon.
    const u32 count = PolyMap.empty() ? GetPolyCount() : 0;
    for (u32 i = 0; i < count; ++i) PolyMap.push_back({ 0, i });
}

// New vertex and material indices start at 0. Example: adding polygons with 3, 4 and 3 corners to
// an empty mesh returns 0, 1 and 2. The first needs no map. The quad opens group 1, so the map
// gets { 0, 0 } for the triangle, then { 1, 0 }. The last triangle gets { 0, 1 }.
u32 CPlugModelMesh::AddPolygons(u32 cornerCount, u32 count)
{
    // Both this count and firstOfGroup must be read before the corner lists grow, since PolyCount
    // follows from the size of VertexIndices.
    const u32 first = GetPolyCount(), groupIndex = FindOrAddPolyGroup(cornerCount);
    SPlugModelMeshPolyGroup& group = PolyGroups[groupIndex];
    const u32 firstOfGroup = group.PolyCount();
    if (groupIndex) FillPolyMap();
    if (groupIndex || !PolyMap.empty())
        for (u32 i = 0; i < count; ++i) PolyMap.push_back({ groupIndex, firstOfGroup + i });
    if (PolyFormat.IsSmoothingGroup) PolySmoothingGroups.resize(first + count);
    if (PolyFormat.IsMaterialIndex) PolyMaterialIndices.resize(first + count);

    const size_t corners = size_t(firstOfGroup + count) * cornerCount;
    ForCornerLists(PolyFormat, [&](auto list, u32 perCorner) { (group.*list).resize(corners * perCorner); });
    return first;
}

void CPlugModelMesh::AddPolygons(const CPlugModelMesh& from, const CIndexRuns& polygons)
{
    // An empty selection may come with a mesh that has no groups, where PolyGroups[0] below would
    // not exist.
    if (polygons.IsEmpty()) return;
    // These lists run over the polygons of the whole mesh, whatever their group, so one copy
    // serves both paths below.
    if (PolyFormat.IsSmoothingGroup) AddItems(PolySmoothingGroups, from.PolySmoothingGroups, polygons);
    if (PolyFormat.IsMaterialIndex) AddItems(PolyMaterialIndices, from.PolyMaterialIndices, polygons);

    const auto addCorners = [&](u32 groupIndex, const SPlugModelMeshPolyGroup& source, const CIndexRuns& ofGroup) {
        SPlugModelMeshPolyGroup& group = PolyGroups[groupIndex];
        ForCornerLists(PolyFormat, [&](auto list, u32 perCorner) {
            AddItems(group.*list, source.*list, ofGroup, perCorner * source.CornerCount);
        });
    };
    // If neither mesh has a map and the corner counts match, appending to group 0 keeps the
    // polygon order and no map is needed. Otherwise the index is not 0, and the general path below
    // finds the same group again.
    if (from.PolyMap.empty() && PolyMap.empty()) {
        const u32 group = FindOrAddPolyGroup(from.PolyGroups[0].CornerCount);
        if (!group) return addCorners(group, from.PolyGroups[0], polygons);
    }

    FillPolyMap();
    struct SAdded {
        u32 Group = 0, End = 0;
        CIndexRuns Places; // which polygons of a group in `from` are added
    };
    std::vector<SAdded> addedByGroup(from.PolyGroups.size());
    // Example: this mesh has two triangles, and `from` has a quad in its group 0 and a triangle in
    // its group 1. The quad opens group 1 here and gets { 1, 0 }. The triangle goes to group 0,
    // where End starts at 2, and gets { 0, 2 }.
    polygons.ForEach([&](u32 polygon) {
        const auto [group, place] = from.GetPolyPlace(polygon);
        SAdded& added = addedByGroup[group];
        // Empty Places mark a group of `from` that is met for the first time. Groups without a
        // selected polygon thus add no group here.
        if (added.Places.IsEmpty()) {
            added.Group = FindOrAddPolyGroup(from.PolyGroups[group].CornerCount);
            added.End = PolyGroups[added.Group].PolyCount();
        }
        PolyMap.push_back({ added.Group, added.End++ });
        added.Places.Add(place);
    });
    for (u32 i = 0; i < addedByGroup.size(); ++i)
        if (const SAdded& added = addedByGroup[i]; !added.Places.IsEmpty())
            addCorners(added.Group, from.PolyGroups[i], added.Places);
}

void CPlugModelMesh::KeepPolygons(u32 count)
{
    // An empty map must stay empty: resizing it would create entries that all point to polygon 0
    // of group 0.
    if (!PolyMap.empty()) PolyMap.resize(count);
    if (PolyFormat.IsSmoothingGroup) PolySmoothingGroups.resize(count);
    if (PolyFormat.IsMaterialIndex) PolyMaterialIndices.resize(count);
    for (SPlugModelMeshPolyGroup& group : PolyGroups) {
        const size_t corners = size_t(count) * group.CornerCount;
        ForCornerLists(PolyFormat, [&](auto list, u32 perCorner) { (group.*list).resize(corners * perCorner); });
    }
}

void CPlugModelMesh::KeepPolygons(const CIndexRuns& polygons)
{
    // Rising order rules out repeats, so an equal count means that every polygon stays.
    if (polygons.GetCount() == GetPolyCount()) return;
    if (!PolyMap.empty() || polygons.IsEmpty()) {
        // ClearPolygons destroys the lists that AddPolygons has to read, so they are read from a
        // copy. With an empty selection AddPolygons returns at once, and no groups remain.
        const CMwNodRef<CPlugModelMesh> source = Copy();
        ClearPolygons();
        return AddPolygons(*source, polygons);
    }
    // Replaces `list` by a copy that has only the elements of `polygons`, and no spare memory.
    const auto keep = [&](auto& list, size_t perItem) {
        std::decay_t<decltype(list)> kept;
        AddItems(kept, list, polygons, perItem);
        list = std::move(kept);
    };
    if (PolyFormat.IsSmoothingGroup) keep(PolySmoothingGroups, 1);
    if (PolyFormat.IsMaterialIndex) keep(PolyMaterialIndices, 1);
    // Without a map, a polygon's index is also its place in group 0, so the same runs select its
    // corners.
    SPlugModelMeshPolyGroup& group = PolyGroups[0];
    ForCornerLists(PolyFormat, [&](auto list, u32 perCorner) { keep(group.*list, perCorner * group.CornerCount); });
}

// Removing the groups too lets the next corner count become group 0, so that the mesh can do
// without a map again.
void CPlugModelMesh::ClearPolygons()
{
    PolyMap.clear();
    PolySmoothingGroups.clear();
    PolyMaterialIndices.clear();
    PolyGroups.clear();
}

// Leaves the material, smoothing group and double-side flags as they are, and the lists for each
// polygon with them.
void CPlugModelMesh::SetPolyFormat(const SPlugModelMeshPolyFormat& format)
{
    const u32 oldLayers = PolyFormat.UvLayerCount(), layers = format.UvLayerCount();
    for (SPlugModelMeshPolyGroup& group : PolyGroups) {
        const size_t corners = group.VertexIndices.size();
        group.Normals.resize(format.IsVertexNormal ? corners : 0, { 1, 0, 0 });
        group.Colors.resize(format.IsVertexColor ? corners : 0, { 1, 1, 1, 1 });
        group.Tangents.resize(format.IsVertexTangent ? corners : 0);
        if (layers == oldLayers) continue;
        // The layers of a corner lie side by side, so a change in their number moves the values of
        // the later corners, and a plain resize would mix them up. Going from 1 layer to 2 turns
        // a, b into a, { 1, 0 }, b, { 1, 0 }. Going down drops the last layers.
        std::vector<GmVec2> uvs(corners * layers, { 1, 0 });
        for (size_t corner = 0; corner < corners; ++corner)
            std::copy_n(group.UvsByCorner.data() + corner * oldLayers, std::min(oldLayers, layers),
                        uvs.data() + corner * layers);
        group.UvsByCorner = std::move(uvs);
    }
    PolyFormat.IsVertexNormal = format.IsVertexNormal;
    PolyFormat.IsVertexColor = format.IsVertexColor;
    PolyFormat.IsVertexTangent = format.IsVertexTangent;
    PolyFormat.UvLayerIds = format.UvLayerIds;
}

// The numbers must lie between 1 and the old layer count. Example: with 2 layers and `layers` { 2,
// 1 }, the corner that starts at 4 gives the values 5 and 4.
void CPlugModelMesh::RemapUvLayers(std::span<const u32> layers)
{
    const u32 oldLayers = PolyFormat.UvLayerCount();
    for (SPlugModelMeshPolyGroup& group : PolyGroups) {
        std::vector<GmVec2> uvs;
        uvs.reserve(group.VertexIndices.size() * layers.size());
        for (size_t first = 0; first < group.UvsByCorner.size(); first += oldLayers)
            for (u32 layer : layers) uvs.push_back(group.UvsByCorner[first + layer - 1]);
        group.UvsByCorner = std::move(uvs);
    }
    PolyFormat.UvLayerIds.resize(layers.size());
}

void CPlugModelMesh::ComputeTangents()
{
    // Passing the present format with one more flag makes SetPolyFormat size the tangent lists and
    // leave the other corner values alone.
    SPlugModelMeshPolyFormat format = PolyFormat;
    format.IsVertexTangent = true;
    SetPolyFormat(format);
    const u32 layers = format.UvLayerCount();
    for (SPlugModelMeshPolyGroup& group : PolyGroups) {
        if (group.CornerCount < 3) continue;
        for (u32 first = 0; first < group.VertexIndices.size(); first += group.CornerCount) {
            std::array<GmVec3, 3> positions;
            std::array<GmVec2, 3> uvs;
            for (u32 i = 0; i < 3; ++i) {
                positions[i] = Positions[group.VertexIndices[first + i]];
                // Takes the first UV layer; further layers have no influence on the tangents.
                if (layers) uvs[i] = group.UvsByCorner[(first + i) * layers];
            }
            GmUvGradients gradients;
            SPlugModelMeshTangent tangent{ {}, {}, 0 };
            if (GmTriangleUvGradients(positions, uvs, &gradients))
                tangent = { gradients.AlongU, gradients.AlongV, gradients.IsCounterClockwise };
            // A quad's fourth corner keeps the tangent that it had, or the default if the list is
            // new.
            std::fill_n(&group.Tangents[first], 3, tangent);
        }
    }
}

void CPlugModelMesh::SetSpriteCount(u32 count)
{
    ForSpriteLists(SpriteFormat, [&](auto list) { (this->*list).resize(count); });
}

// `from` must have each list that this mesh's format asks for, or the copy would read past the end
// of an empty one.
void CPlugModelMesh::AddSprites(const CPlugModelMesh& from, const CIndexRuns& sprites)
{
    ForSpriteLists(SpriteFormat, [&](auto list) { AddItems(this->*list, from.*list, sprites); });
}

void CPlugModelMesh::SetFormat(const CPlugModelMesh& other)
{
    VertexInfluenceCount = other.VertexInfluenceCount;
    PolyFormat = other.PolyFormat;
    SpriteFormat = other.SpriteFormat;
    LineOptions = other.LineOptions;
    // The streams come over without their data, which SetVertices fills in later. `other` must be
    // another mesh, because its streams are read after this clear.
    VertexStreams.clear();
    for (const SPlugModelMeshVertexStream& stream : other.VertexStreams)
        VertexStreams.push_back({ stream.Name, stream.Kind, stream.BytesPerVertex, {} });
}

// `from` may be this mesh, so each new list is complete before it replaces the old one.
void CPlugModelMesh::SetVertices(const CPlugModelMesh& from, std::span<const u32> vertices)
{
    const auto take = [&](const auto& list, size_t perVertex) {
        std::decay_t<decltype(list)> taken(vertices.size() * perVertex);
        auto end = taken.begin();
        for (const u32 vertex : vertices) end = std::copy_n(list.begin() + vertex * perVertex, perVertex, end);
        return taken;
    };
    // The frames come first: if `from` is this mesh, replacing Positions changes the vertex count
    // that separates one frame from the next. Example: with 3 vertices and 2 frames, the vertices
    // { 2, 0 } take the positions 2, 0, 5 and 3.
    std::vector<GmVec3> framePositions;
    for (u32 first = 0; first < from.FramePositions.size(); first += from.GetVertexCount())
        for (const u32 vertex : vertices) framePositions.push_back(from.FramePositions[first + vertex]);
    FramePositions = std::move(framePositions);
    Positions = take(from.Positions, 1);
    InfluenceIndices = take(from.InfluenceIndices, VertexInfluenceCount);
    if (VertexInfluenceCount) InfluenceWeights = take(from.InfluenceWeights, VertexInfluenceCount - 1);
    // Streams are matched by their position in the list, so both meshes need the same ones in the
    // same order, as SetFormat leaves them.
    for (u32 i = 0; i < VertexStreams.size(); ++i)
        VertexStreams[i].Data = take(from.VertexStreams[i].Data, VertexStreams[i].BytesPerVertex);
}
