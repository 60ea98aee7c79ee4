#include "plug/vehicle/vehicle_body.h"

#include "core/text/format.h"
#include "plug/anim/skel.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/physics/gm_surf_compound.h"
#include "plug/vehicle/vehicle_body_trees.h"

namespace {

using enum EPlugVertexUsage;
using CEntries = std::span<const SPlugVehicleGeomEntry>;

constexpr const char* kQualityNames[kVehicleQualityCount] = { "Low", "Medium", "High" };
// limits for one visual, which numbers its vertices with 16 bits, and the pieces of the body in it with 8
constexpr size_t kMaxVertices = 65535, kMaxEntries = 256;
constexpr size_t kMaxIndices = 6 * kMaxVertices; // a closed mesh without seams has about six indices for each vertex
constexpr float kMinPartHalfSize = 0.001f;       // a part as thin as a line would have no inertia about its axis

struct SPartVertex {
    GmVec3 Pos, Normal;
    GmVec2 Uv;
};

template <class Vertex> u32 FormatOf()
{
    u32 format = VertexFormatBit(Position) | VertexFormatBit(Normal) | VertexFormatBit(TexCoord0);
    if (!std::is_same_v<Vertex, SPartVertex>) format |= VertexFormatBit(BlendIndices);
    if (std::is_same_v<Vertex, SPlugVehicleDamageVertex>)
        format |= VertexFormatBit(Position1) | 2 * VertexFormatBit(BlendWeights) | VertexFormatBit(Normal1);
    return format;
}

template <class Vertex> std::span<Vertex> RowsOf(CPlugVisual& visual)
{
    const SPlugVertexData data = visual.VertexStreams[0]->FindVertexData(Position);
    return { reinterpret_cast<Vertex*>(data.Data), data.Count };
}

template <class Vertex> CPlugVisualIndexedTriangles& AddGeometry(CPlugSolid2Model& solid, u32 slot, size_t vertexCount)
{
    auto* const visual = new CPlugVisualIndexedTriangles;
    solid.ShadedGeoms.push_back({ .MaterialIndex = s32(slot), .Visual = visual });
    visual->VertexStreams.emplace_back(new CPlugVertexStream)->SetFormat(FormatOf<Vertex>(), u32(vertexCount));
    return *visual;
}

// The vertices and triangles of one piece of the body. They are not copied, but stay in the visuals of `entry`.
struct SSource {
    explicit SSource(const SPlugVehicleGeomEntry& entry)
    {
        const CPlugVisualIndexedTriangles& visual = *entry.NormalVisual;
        const SPlugVisualFrame frame = GetIntactFrame(visual);
        const auto vertices = visual.GetVertexArray().subspan(frame.FirstVertex);
        Intact = Damaged = vertices.first(frame.VertexCount);
        Indices = visual.GetIndexArray().subspan(frame.FirstIndex, frame.IndexCount);
        if (HasDamageFrame(visual) && vertices.size() == 2 * Intact.size())
            Damaged = vertices.last(Intact.size());
        else if (const CPlugVisualIndexedTriangles* damaged = entry.DamageVisual)
            Damaged = damaged->GetVertexArray().subspan(GetIntactFrame(*damaged).FirstVertex, Intact.size());
        m_Uvs = visual.FindVertexData<GmVec2>(TexCoord0);
        m_FirstVertex = frame.FirstVertex;
    }
    GmVec2 GetUv(u32 vertex) const { return m_Uvs ? m_Uvs[m_FirstVertex + vertex] : GmVec2(); }

    std::span<const SPlugVisual3DVertex> Intact, Damaged;
    std::span<const u16> Indices;

private:
    SPlugVertexValues<const GmVec2> m_Uvs;
    u32 m_FirstVertex;
};

size_t CountVertices(CEntries entries)
{
    size_t count = 0;
    for (const SPlugVehicleGeomEntry& entry : entries) count += GetIntactFrame(*entry.NormalVisual).VertexCount;
    return count;
}

// Returns false, and sets `messages` to the reason, if the pieces of the body in `entries` do not fit into one visual.
// This is checked before any mesh is copied, because many trees may share one mesh, which is copied for each of them.
bool FitsOneVisual(CEntries entries, CFastString& messages)
{
    size_t indexCount = 0, storedCount = 0;
    for (const SPlugVehicleGeomEntry& entry : entries) {
        indexCount += GetIntactFrame(*entry.NormalVisual).IndexCount;
        storedCount += entry.NormalVisual->GetVertexCount(); // all vertices, also those of a damaged shape
    }
    constexpr size_t kMaxFrames = 4;
    if (const size_t count = std::max(CountVertices(entries), storedCount / kMaxFrames); count > kMaxVertices)
        messages = Format("Too many vertexs for primitive :%zu > %zu", count, kMaxVertices);
    else if (indexCount > kMaxIndices)
        messages = Format("Too many indexes for primitive :%zu > %zu", indexCount, kMaxIndices);
    else if (entries.size() > kMaxEntries)
        messages = Format("Too many trees for primitive :%zu > %zu", entries.size(), kMaxEntries);
    else
        return true;
    return false;
}

GmVec3 TurnNormal(GmVec3 normal, const GmMat3& forNormals)
{
    normal.MultMat3(forNormals).Normalize();
    return normal;
}

// The place of a tree relative to the joint of its piece. Returns nothing if both have the same place.
std::optional<GmIso4> GetLocationInJoint(const CPlugSkel& skel, const SPlugVehicleGeomEntry& entry)
{
    const GmIso4& joint = skel.RefGlobalJoints[skel.GetJointIndex(entry.PieceName)];
    if (joint.IsNearlyEqual(entry.Location)) return {};
    return GmIso4(entry.Location).MultLeftInverse(joint);
}

// Turns a wheel so that its x axis is the axle, because wheels roll about x and are steered about y. The axle is the
// axis of the tree that goes most from side to side.
void SetWheelUpright(GmMat3& wheel)
{
    constexpr float kUpright = 0.9f;
    const GmVec3 axes[] = { wheel.GetAxisX(), wheel.GetAxisY(), wheel.GetAxisZ() };
    if (axes[0].x > kUpright && axes[1].y > kUpright) return;
    GmVec3 axle = *std::ranges::max_element(axes, {}, [](const GmVec3& axis) { return std::fabs(axis.x); });
    if (axle.x < 0) axle = -axle;
    const GmVec3 ahead = Cross(axle, { 0, 1, 0 });
    wheel.SetFromDirUp(ahead, Cross(ahead, axle));
}

void AddToJoint(SPlugVehicleVisQuality& record, const SPlugVehicleGeomEntry& entry)
{
    CPlugSkel& skel = *record.Solid->Skel;
    u16 joint = skel.GetJointIndex(entry.PieceName);
    if (joint == kNoJoint) {
        GmIso4 place = GetPlaceWithoutScale(entry.Location);
        if (entry.PieceName.GetText().ends_with("Wheel")) SetWheelUpright(place);
        joint = skel.AddJoint(entry.PieceName, kNoJoint, place);
        record.JointBoxes.emplace_back();
    }
    GmBoxAligned& box = record.JointBoxes[joint];
    if (const std::optional<GmIso4> location = GetLocationInJoint(skel, entry))
        for (const SPlugVisual3DVertex& vertex : entry.NormalVisual->GetVertexArray())
            box.AddBox({ GmVec3(vertex.Pos).MultIso4(*location), {} });
    else
        box.AddBox(entry.NormalVisual->GetBBox());
}

// Adds the geometry of a part that can come loose, in the space of its joint, and in its damaged shape if it has one.
// Does nothing for other pieces.
void AddPartGeometry(SPlugVehicleVisQuality& record, const SPlugVehicleGeomEntry& entry, u32 slot)
{
    const auto name = std::ranges::find(kVehiclePartNames, entry.PieceName.GetText());
    const SSource source(entry);
    if (name == std::end(kVehiclePartNames) || source.Damaged.empty()) return;
    CMwNodRef<CPlugSolid2Model>& solid = record.PartSolids[name - kVehiclePartNames];
    if (!solid) {
        solid = new CPlugSolid2Model;
        solid->Kind = CPlugSolid2Model::kCar;
        solid->Flags.IsVehiclePart = true;
    }
    CPlugVisualIndexedTriangles& visual = AddGeometry<SPartVertex>(*solid, slot, source.Damaged.size());
    const std::span<SPartVertex> rows = RowsOf<SPartVertex>(visual);
    const GmIso4 location = GetLocationInJoint(*record.Solid->Skel, entry).value_or(GmIso4());
    const GmMat3 forNormals = GmMat3().SetForNormals(location);
    for (u32 i = 0; i < rows.size(); ++i) {
        const SPlugVisual3DVertex& vertex = source.Damaged[i];
        rows[i] = { GmVec3(vertex.Pos).MultIso4(location), TurnNormal(vertex.Normal, forNormals), source.GetUv(i) };
    }
    visual.GetIndices().assign(source.Indices.begin(), source.Indices.end());
    visual.ComputeBBox();
}

template <class Vertex>
void WriteVertices(const SSource source, const GmIso4 location, u8 visualJointIndex, Vertex* rows)
{
    const GmMat3 forNormals = GmMat3().SetForNormals(location);
    for (u32 i = 0; i < source.Intact.size(); ++i) {
        Vertex& row = rows[i];
        row.Pos = GmVec3(source.Intact[i].Pos).MultIso4(location);
        row.Normal = TurnNormal(source.Intact[i].Normal, forNormals);
        row.Uv = source.GetUv(i);
        row.VisualJointIndex = visualJointIndex;
        if constexpr (std::is_same_v<Vertex, SPlugVehicleDamageVertex>) {
            row.DamageOffset = GmVec3(source.Damaged[i].Pos).MultIso4(location) - row.Pos;
            row.DamagedNormal = TurnNormal(source.Damaged[i].Normal, forNormals);
        }
    }
}

template <class Vertex> void MergeMaterialList(SPlugVehicleVisQuality& record, CEntries entries, u32 slot)
{
    CPlugSolid2Model& solid = *record.Solid;
    CPlugVisualIndexedTriangles& visual = AddGeometry<Vertex>(solid, slot, CountVertices(entries));
    visual.SetSkinInfluenceCount(4);
    visual.SetIsGeometryStatic(true);
    visual.SetIsIndexationStatic(true);
    auto& joints = visual.GetSkin()->Joints;
    CFastBuffer<u16>& indices = visual.GetIndices();

    size_t firstVertex = 0;
    for (const SPlugVehicleGeomEntry& entry : entries) {
        const SSource source(entry);
        const u32 firstIndex = u32(indices.size());
        for (SPlugVehicleGlassPart& pane : record.GlassParts) {
            if (pane.GlassName != entry.PieceName) continue;
            pane.ShadedGeomIndex = s32(solid.ShadedGeoms.size() - 1);
            pane.FirstIndex = firstIndex;
            pane.IndexCount = u32(source.Indices.size());
        }
        WriteVertices(source, entry.Location, u8(joints.size()), RowsOf<Vertex>(visual).data() + firstVertex);
        joints.push_back({ entry.PieceName, solid.Skel->GetJointIndex(entry.PieceName) });
        indices.insert(indices.end(), source.Indices.begin(), source.Indices.end());
        for (u16& index : std::span(indices).subspan(firstIndex)) index += u16(firstVertex);
        firstVertex += source.Intact.size();
    }
    visual.ComputeBBox();
}

// Places the damage zones: eight around the body at half its height, and one on its top. A hit can damage the two zones
// that are nearest to it.
void PlaceDamageZones(SPlugVehicleVisQuality& record)
{
    const GmBoxAligned box = record.Solid->GetBox();
    const GmVec3 min = box.Min(), max = box.Max(), center = box.Center;
    const float y = center.y;
    // clang-format off
    record.DamageZonePoints = { {
        { min.x, y, min.z }, { min.x, y, center.z }, { min.x, y, max.z }, { center.x, y, max.z },
        { max.x, y, max.z }, { max.x, y, center.z }, { max.x, y, min.z }, { center.x, y, min.z },
        { center.x, max.y, center.z },
    } };
    // clang-format on
    record.SideLocations[0] = { GmMat3().SetRotYQuarterTurns(3), { min.x, y, center.z } };
    record.SideLocations[1] = { GmMat3().SetRotYQuarterTurns(1), { max.x, y, center.z } };
}

void BindToDamageZones(SPlugVehicleVisQuality& record)
{
    record.Solid->DamageZoneCount = record.kDamageZoneCount;
    for (const CPlugSolid2Model::SShadedGeom& geom : record.Solid->ShadedGeoms) {
        for (SPlugVehicleDamageVertex& row : RowsOf<SPlugVehicleDamageVertex>(*geom.Visual)) {
            const SPlugVehicleZoneBinding binding = FindTwoNearestZones(record.DamageZonePoints, row.Pos);
            std::ranges::copy(binding.Zones, row.Zones);
            std::ranges::copy(binding.Weights, row.Weights);
        }
        geom.Visual->MarkChanged();
    }
}

// Each loose part has the inertia of its box, and collides like the ellipsoid that fills this box.
void BuildPartBodies(SPlugVehicleVisQuality& record)
{
    for (u32 part = 0; part < kVehiclePartCount; ++part) {
        if (!record.PartSolids[part]) continue;
        const GmBoxAligned box = record.PartSolids[part]->GetBox();
        const GmVec3 half = Max({ kMinPartHalfSize, kMinPartHalfSize, kMinPartHalfSize }, box.HalfDiag);
        record.PartBodies[part].CenterOfMass = box.Center;
        record.PartBodies[part].SetBoxInertia(1, half);
        const auto ellipsoid = std::make_shared<GmSurfEllipsoid>();
        ellipsoid->Radii = half;
        const auto compound = std::make_shared<GmSurfCompound>();
        compound->AddSurface(ellipsoid, { {}, box.Center });
        record.PartSurfaces[part] = compound;
    }
}

bool BuildSkeletonAndMerge(SPlugVehicleVisQuality& record, const SPlugVehicleGeomLists& lists, bool withDamage,
                           CFastString& messages)
{
    if (!std::ranges::all_of(lists, [&](CEntries entries) { return FitsOneVisual(entries, messages); })) return false;
    record.Solid->Skel = new CPlugSkel;
    bool isDamaged = false;
    for (const CEntries entries : lists)
        for (const SPlugVehicleGeomEntry& entry : entries) {
            AddToJoint(record, entry);
            isDamaged |= withDamage && (entry.DamageVisual || HasDamageFrame(*entry.NormalVisual));
        }
    record.Solid->Skel->UpdateDerived();

    const auto merge = isDamaged ? MergeMaterialList<SPlugVehicleDamageVertex> : MergeMaterialList<SPlugVehicleVertex>;
    for (u32 slot = 0; slot < lists.size(); ++slot)
        if (!lists[slot].empty()) merge(record, lists[slot], slot);
    // a body that shows no dents needs damage zones, too: its doors open where the body is hit, and come off
    PlaceDamageZones(record);
    if (isDamaged) BindToDamageZones(record);
    if (!withDamage) return true;

    for (u32 slot = 0; slot < lists.size(); ++slot)
        for (const SPlugVehicleGeomEntry& entry : lists[slot]) AddPartGeometry(record, entry, slot);
    BuildPartBodies(record);
    return true;
}

} // namespace

bool BuildQualityFromSolid(const CPlugVehicleVisModelShared* shared, const CPlugSolid& solid,
                           const SPlugVehicleBodyOptions& options, SPlugVehicleVisQuality& target,
                           CFastString& messages)
{
    if (!shared) {
        messages += "No shared visual model.";
        return false;
    }
    SPlugVehicleVisQuality record;
    record.Solid = new CPlugSolid2Model;
    record.Solid->Name.SetName(kQualityNames[options.Quality]);
    record.Solid->Kind = CPlugSolid2Model::kCar;
    record.Solid->Flags.CanHideJoints = true;
    record.DamperMinLen = options.DamperMinLen;
    record.WheelOffsetY = options.WheelOffsetY;
    std::ranges::copy(shared->PartMotions, record.PartMotions);

    CPlugVehicleBodyTrees trees(shared->Look, options.Quality, options.RefusesOldGeometry, record, messages);
    if (!trees.AddChildsOf(solid.GetTree())) return false;
    if (!BuildSkeletonAndMerge(record, trees.Lists, options.WithDamage, messages)) return false;

    const CPlugSkel& skel = *record.Solid->Skel;
    if (const u16 wheel = skel.GetJointIndex("FRWheel"); trees.FullyRaisedWheelHeight && wheel != kNoJoint)
        record.DamperMinLen = skel.RefGlobalJoints[wheel].Transl.y - *trees.FullyRaisedWheelHeight;
    target = std::move(record);
    return true;
}
