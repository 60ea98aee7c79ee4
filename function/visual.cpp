/*
 * Moves the vertices of a visual in a wave and drives blend shape weights from keys. For the wave,
 * Apply finds the SShiver of the visual through the caller's state or, failing that, through the
 * map in SShiver::All. It then computes every position afresh from the shape at rest, scaled by a
 * factor per vertex that depends on the planes. States own the SShiver and the map only observes
 * it, so its life ends with the last state that uses it.
 */
#include "function/visual.h"

#include "core/archive.h"
#include "core/commands/cmd_buffer_core.h"
#include "curve/keys.h"
#include "plug/geometry/visuals/blend_shapes.h"
#include "plug/geometry/visuals/rest_shape.h"
#include "plug/geometry/visuals/visual_3d.h"

#include <algorithm>
#include <unordered_map>

// clang-format off
MW_CLASS_TABLE(CFuncVisualShiver) = {
    .ClassId = 0x0501D000,
    .Factory = MwNew<CFuncVisualShiver>,
    .Members = {
        FIELD(Amplitude),
        FIELD(OffsetPlane),
        FIELD(ShiverType),
        FIELD(Axis),
        FIELD_AS(UsePlane, Planes[0].IsUsed),
        FIELD_AS(PlanePoint, Planes[0].Point),
        FIELD_AS(PlaneNormal, Planes[0].Normal, SET(SetPlaneNormal)),
        FIELD_AS(PlaneMinDist, Planes[0].MinDist),
        FIELD_AS(UsePlane2, Planes[1].IsUsed),
        FIELD_AS(Plane2Point, Planes[1].Point),
        FIELD_AS(Plane2Normal, Planes[1].Normal, SET(SetPlane2Normal)),
        FIELD_AS(Plane2MinDist, Planes[1].MinDist),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& func, CClassicArchive& archive) {
            // This form holds one plane, so Planes[1] keeps the values it had before reading.
            func.ArchiveWave(archive);
            func.ArchivePlane(archive, 0);
        }},
        {0x001, kSaved, [](Self& func, CClassicArchive& archive) {
            func.ArchiveWave(archive);
            func.ArchivePlane(archive, 0);
            func.ArchivePlane(archive, 1);
        }},
    },
};

// Keys is a const reference set by the constructor, so reading fills the existing keys object in
// place.
MW_CLASS_TABLE(CFuncVisualBlendShapeSequence) = {
    .ClassId = 0x0502B000,
    .Factory = MwNew<CFuncVisualBlendShapeSequence>,
    .Chunks = {{0x000, kSaved, [](Self& func, CClassicArchive& archive) { func.Keys->Archive(archive); }}},
};
// clang-format on

namespace {

// How much each vertex of a visual moves. All functions that move the same visual share one SShiver. When the last of
// these functions ends, the visual gets its own shape back.
struct SShiver {
    static std::shared_ptr<SShiver> Of(CPlugVisual& visual)
    {
        // The map holds weak pointers, so an entry alone does not keep a SShiver alive. If lock
        // succeeds, another owner exists, so replacing the local pointer below does not run the
        // destructor and `known` stays valid.
        std::weak_ptr<SShiver>& known = All()[&visual];
        std::shared_ptr<SShiver> shiver = known.lock();
        if (!shiver || !shiver->Rest.IsOf(visual))
            // There is no SShiver yet, or it belongs to a former visual at the same address.
            known = shiver = std::make_shared<SShiver>(visual);
        return shiver;
    }

    explicit SShiver(CPlugVisual& visual) : Rest(visual), Key(&visual) {}
    ~SShiver()
    {
        // The entry may already belong to a newer SShiver for another visual at the same address.
        // Only an expired entry is this object's own leftover.
        if (const auto own = All().find(Key); own != All().end() && own->second.expired()) All().erase(own);
    }

    void UpdateShares(const SFuncShiverPlane (&planes)[2])
    {
        // Computing the factors takes an exponential per vertex and plane, so it is skipped while
        // planes and vertex count stay the same.
        if (Shares.size() == Rest.Positions.size() && std::ranges::equal(Planes, planes)) return;
        std::ranges::copy(planes, Planes);
        Shares.assign(Rest.Positions.size(), 1);
        for (const SFuncShiverPlane& plane : planes)
            for (size_t i = 0; plane.IsUsed && i < Shares.size(); ++i) {
                // Distance counts on both sides of the plane. Up to MinDist the factor is 0, then
                // it rises smoothly towards 1: with MinDist 0 and distance 3 it is 1 - exp(-3),
                // about 0.95. Two used planes multiply their factors, so a vertex held by either
                // one keeps still.
                const float distance = std::fabs(Dot(plane.Normal, Rest.Positions[i] - plane.Point));
                Shares[i] *= distance > plane.MinDist ? 1 - std::exp(plane.MinDist - distance) : 0;
            }
    }

    using FAll = std::unordered_map<const CPlugVisual*, std::weak_ptr<SShiver>>;
    static FAll& All()
    {
        static FAll& s_All = *new FAll; // never destroyed, because states may live until the program ends
        return s_All;
    }

    CPlugRestShape Rest;
    // Serves only to find the map entry and is not dereferenced, as the visual may be gone by
    // then.
    const CPlugVisual* const Key;
    std::vector<float> Shares;
    SFuncShiverPlane Planes[2]; // the planes from which the factors in `Shares` were computed
    u32 Frame = 0;
};

struct SShiverState : CFuncState {
    std::shared_ptr<SShiver> Shiver;
};

} // namespace

void CFuncVisualShiver::ArchiveWave(CClassicArchive& archive)
{
    // Apply compares the type with Axis alone, so any other value read here acts like Normal.
    archive.DoUncheckedEnum(&ShiverType);
    archive.DoReal(&Amplitude);
    OffsetPlane.Archive(archive);
    Axis.Archive(archive);
}

void CFuncVisualShiver::ArchivePlane(CClassicArchive& archive, u32 plane)
{
    archive.DoBool(&Planes[plane].IsUsed);
    archive.DoReal(&Planes[plane].MinDist);
    Planes[plane].Point.Archive(archive);
    Planes[plane].Normal.Archive(archive);
}

// UpdateShares takes the dot product with the normal as a distance, which holds only for unit
// length.
void CFuncVisualShiver::SetPlaneNormal(const GmVec3& normal) { (Planes[0].Normal = normal).Normalize(); }
void CFuncVisualShiver::SetPlane2Normal(const GmVec3& normal) { (Planes[1].Normal = normal).Normalize(); }

void CFuncVisualShiver::Apply(float x, CPlugVisual& visual, CFuncStateRef& state)
{
    if (!visual.IsKindOf(CPlugVisual3D::ClassInfo.ClassId)) return;
    const auto positions = visual.FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    if (!positions) return;
    std::shared_ptr<SShiver>& shared = GetFuncState<SShiverState>(state).Shiver;
    // Assigning the new SShiver drops this state's hold on the former one, which ends there if no
    // other state uses it.
    if (!shared || !shared->Rest.IsOf(visual)) shared = SShiver::Of(visual);
    SShiver& shiver = *shared;

    // Without a command buffer core there is no frame count, so each call counts as a new frame.
    const u32 frame = CMwCmdBufferCore::s_Instance ? CMwCmdBufferCore::s_Instance->FrameCount : shiver.Frame + 1;
    if (frame == shiver.Frame) return;
    shiver.Frame = frame;
    // The loop below indexes the rest shape by the visual's vertex numbers, so the shape must be
    // taken again when their count differs.
    if (shiver.Rest.Positions.size() != positions.Count) {
        shiver.Rest.Take();
        shiver.Shares.clear();
    }
    shiver.UpdateShares(Planes);

    visual.SetIsGeometryStatic(false);
    for (u32 i = 0; i < positions.Count; ++i) {
        const GmVec3& position = shiver.Rest.Positions[i];
        // One run of x from 0 to 1 is one full wave, and x = 0.5 turns the x = 0 movement round.
        // Positions whose dot product with OffsetPlane differs by 2 * kPi move in step.
        const float way = shiver.Shares[i] * std::cos(2 * kPi * x + Dot(OffsetPlane, position)) * Amplitude;
        // Starting from the rest position keeps movements from adding up. Axis is used at its full
        // length, so a longer one moves the vertices further.
        positions[i] = position + (ShiverType == EFuncShiverType::Axis ? Axis : shiver.Rest.Normals[i]) * way;
    }
    visual.MarkChanged();
}

CFuncVisualBlendShapeSequence::CFuncVisualBlendShapeSequence() : Keys(new CFuncKeysReals) {}

void CFuncVisualBlendShapeSequence::Apply(float x, CPlugVisual& visual, CFuncStateRef&)
{
    auto* const mesh = NodAs<CPlugVisual3D>(&visual);
    CPlugBlendShapes* const shapes = mesh ? mesh->GetBlendShapes() : nullptr;
    if (!shapes) return;
    // x spans the whole track: with the last key at time 4, x = 0.25 evaluates at time 1. Without
    // keys the last time is not asked for.
    const std::vector<float> values = Keys->Evaluate(Keys->GetKeyCount() ? x * Keys->Track.GetLastTime() : 0);
    // The weights must match the number of shapes, whatever the keys deliver. Surplus values are
    // dropped, and one value for two shapes fills the first weight only.
    CFastArray<float> blend(shapes->BlendVals.size());
    std::copy_n(values.begin(), std::min(values.size(), blend.size()), blend.begin());
    shapes->SetBlendVals(blend);
}
