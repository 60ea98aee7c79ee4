/*
 * Lets leaves fall from emitters in front of the camera and draws them as quads. Each view has its
 * own pool of slots in m_Leaves; UpdateLeaves refills the slots of expired or unseen leaves from
 * emitters in view and writes the vertices into one visual, which the views share. A leaf keeps
 * only its start, its end and random factors, from which DrawLeaf computes its place at any time.
 * While a leaf points to an emitter, it is counted in that emitter's LeafCounts, and the two must
 * stay in step.
 */
#include "scene/environment/mobil_leaves.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_random.h"
#include "core/gm/gm_real.h"
#include "motion/emitters/emitter_leaves.h"
#include "motion/frame.h"
#include "plug/geometry/visuals/visual_quads.h"
#include "plug/shading/shader.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CSceneMobilLeaves) = {
    .ClassId = 0x0A05E000,
    .Factory = MwNew<CSceneMobilLeaves>,
    .Members = {
        FIELD(LeafMaxCount, SET(SetLeafMaxCount)),
        FIELD(LeafEmitterMaxCount),
        NODE(LeafShader, CPlugShader),
        ACTION(ResetLeaves),
        FIELD(LeafRadiusBase),
        FIELD(LeafRadiusRandom),
        FIELD(Wind),
        FIELD(LeafOscillationAmplitudeBase),
        FIELD(LeafOscillationAmplitudeRandom),
        FIELD(LeafOscillationPeriodBase),
        FIELD(LeafOscillationPeriodRandom),
        FIELD(LeafFallingSpeedBase),
        FIELD(LeafFallingSpeedRandom),
        FIELD(LeafAlphaSpeedMax),
        FIELD(LeafBetaSpeedlMax),
        FIELD(RespawnPeriod),
        FIELD(FarZ),
        FIELD(Curvature, .Min = 0, .Max = 1),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(DoFields(archive, it.LeafShader, it.LeafRadiusBase, it.LeafRadiusRandom, OldReals<2>(),
                                         it.LeafMaxCount, it.LeafFallingSpeedBase, it.LeafAlphaSpeedMax,
                                         it.LeafBetaSpeedlMax, OldReals<3>(), it.Wind, OldReals<4>(), it.RespawnPeriod,
                                         OldReals<1>()))},
        {0x001, kReadOnly, RUNS(DoFields(archive, it.LeafShader, it.LeafRadiusBase, it.LeafRadiusRandom,
                                         it.LeafMaxCount, it.LeafFallingSpeedBase, it.LeafFallingSpeedRandom,
                                         it.LeafAlphaSpeedMax, it.LeafBetaSpeedlMax, it.LeafOscillationAmplitudeBase,
                                         it.LeafOscillationAmplitudeRandom, it.LeafOscillationPeriodBase,
                                         it.LeafOscillationPeriodRandom, it.Wind, it.RespawnPeriod, it.FarZ))},
        {0x002, kReadOnly, RUNS(DoFields(archive, it.LeafShader, it.LeafRadiusBase, it.LeafRadiusRandom,
                                         it.LeafMaxCount); it.ArchiveSettings(archive))},
        {0x003, kSaved, RUNS(DoFields(archive, it.LeafShader, it.LeafRadiusBase, it.LeafRadiusRandom, it.LeafMaxCount,
                                      it.LeafEmitterMaxCount); it.ArchiveSettings(archive))},
    },
};
// clang-format on

void CSceneMobilLeaves::ArchiveSettings(CClassicArchive& archive)
{
    // Chunks 0x002 and 0x003 both end with this list, so another order would misread files that
    // are already saved.
    DoFields(archive, LeafFallingSpeedBase, LeafFallingSpeedRandom, LeafAlphaSpeedMax, LeafBetaSpeedlMax,
             LeafOscillationAmplitudeBase, LeafOscillationAmplitudeRandom, LeafOscillationPeriodBase,
             LeafOscillationPeriodRandom, Wind, RespawnPeriod, FarZ, Curvature);
}

CSceneMobilLeaves::CSceneMobilLeaves()
{
    Id.SetName("Leaves");
    Item->SetCallback(0, this);
}

CSceneMobilLeaves::~CSceneMobilLeaves() { Item->SetCallback(0, nullptr); }

void CSceneMobilLeaves::OnAddedToScene()
{
    CSceneMobil::OnAddedToScene();
    ResetLeaves();
}

void CSceneMobilLeaves::AddEmitter(CMotionEmitterLeaves& emitter)
{
    // Leaves point to their SEmitter, so each one is allocated on its own and keeps its address
    // when the vector grows. It refers to the caller's emitter, which has to stay alive until
    // RemoveEmitter.
    m_Emitters.push_back(std::make_unique<SEmitter>(SEmitter{ emitter }));
}

void CSceneMobilLeaves::RemoveEmitter(CMotionEmitterLeaves& emitter)
{
    const auto found = std::ranges::find(m_Emitters, &emitter, [](const auto& each) { return &each->Motion; });
    if (found == m_Emitters.end()) return;
    // Leaves in the air live on without an emitter, and UpdateLeaves then has no count to lower
    // for them. A pointer left here would dangle after the erase.
    for (auto& leaves : m_Leaves)
        for (SLeaf& leaf : leaves)
            if (leaf.Emitter == found->get()) leaf.Emitter = nullptr;
    m_Emitters.erase(found);
}

void CSceneMobilLeaves::SetLeafMaxCount(u32 count)
{
    if (count > kMaxLeaves) return;
    LeafMaxCount = count;
    ResetLeaves();
}

void CSceneMobilLeaves::ResetLeaves()
{
    if (!GetTree()) {
        const CMwNodRef<CPlugVisualQuads> visual = new CPlugVisualQuads;
        visual->SetIsGeometryStatic(false);
        visual->SetUseVertexColor(true);
        visual->AddTexCoordLayer();
        const CMwNodRef<CPlugTree> tree = new CPlugTree;
        tree->Flags.TestBBoxVisibility = false;
        tree->SetVisual(visual.Get(), LeafShader.Get());
        SetTree(tree.Get());
    }
    CPlugTree& tree = *GetTree();
    if (LeafShader) tree.Shader = LeafShader;
    tree.Flags.IsVisible = false;
    // Counts and leaves have to be cleared together: a leaf left without its count would later
    // bring the unsigned count below 0. The limit is applied again because reading a file sets
    // LeafMaxCount without SetLeafMaxCount.
    for (const auto& emitter : m_Emitters) emitter->LeafCounts = {};
    for (auto& leaves : m_Leaves) leaves.assign(std::min(LeafMaxCount, kMaxLeaves), {});
}

// RespawnPeriod is in ms. The upper limit keeps a life well below the range of u32, which the
// wrapping subtraction in UpdateLeaves needs.
u32 CSceneMobilLeaves::GetMaxLifeMs() const
{
    constexpr float kLongest = 1e9f;
    return u32(ClampReal(RespawnPeriod, 1, kLongest));
}

void CSceneMobilLeaves::UpdateLeaves(SPlugTreeView& view)
{
    view.IsShown = false;
    CPlugTree* const tree = GetTree();
    auto* const visual = tree ? NodAs<CPlugVisualQuads>(tree->Visual.Get()) : nullptr;
    if (!visual) return;
    const u32 now = MwGetTime(EMwClock::Game), viewNumber = m_Views.GetNumber(view.Camera.Transl, now);
    // Emitters are looked for in a box that is as high as a view of 75 degrees at FarZ. kSlope is the tangent of half
    // of that angle.
    constexpr float kSlope = 0.76732699f;
    // With FarZ 100 and a 16:9 view, the box reaches 76.7 up and down, 136.4 to each side and 100
    // ahead.
    const float height = FarZ * kSlope, width = height * view.Frustum.XMax / view.Frustum.YMax;
    const auto sees = [&, box = GmBoxAligned().SetMinMax({ -width, -height, 0 }, { width, height, FarZ })](
                          GmVec3 point) { return box.ContainsPoint(point.InverseTransform(view.Camera)); };
    std::vector<SEmitter*> inView;
    for (const auto& emitter : m_Emitters) {
        const SMotionSceneObject* const owner = emitter->Motion.GetSceneObject();
        emitter->Position = GmVec3(emitter->Motion.Pos).MultIso4(owner ? owner->GetLocation() : GmIso4());
        if (sees(emitter->Position)) inView.push_back(emitter.get());
    }
    if (inView.empty()) return;

    visual->SetVertexCount(u32(m_Leaves[viewNumber].size()) * 4);
    u32 vertexCount = 0;
    for (SLeaf& leaf : m_Leaves[viewNumber]) {
        // The subtraction wraps round. With a life of 5000 ms and an end at 12000, 2000 are left
        // at 10000; at 12001 the result is 4294967295, and with the clock back at 6000 it is 6000,
        // both above 5000.
        const bool hasLived = leaf.End - now > GetMaxLifeMs(); // true after leaf.End, or if the clock was set back far
        if (leaf.End == 0 || hasLived || !sees(leaf.Start)) {
            if (leaf.Emitter) --leaf.Emitter->LeafCounts[viewNumber];
            leaf = {};
            // On failure the slot stays empty with End 0, so the next update that gets this far
            // tries again.
            if (!SpawnLeaf(leaf, viewNumber, inView, now)) continue;
        }
        DrawLeaf(leaf, view.Camera.Transl, now, *visual, vertexCount);
        vertexCount += 4;
    }
    for (const auto& emitter : m_Emitters) emitter->Motion.MaxCountFactorUntilNextDraw = 1;
    visual->SetVertexCount(vertexCount);
    visual->MarkChanged();
    tree->Flags.IsVisible = view.IsShown = vertexCount != 0;
}

bool CSceneMobilLeaves::SpawnLeaf(SLeaf& leaf, u32 viewNumber, std::span<SEmitter* const> emitters, u32 now) const
{
    SEmitter& emitter = *emitters[u32(GmRandInt(0, s32(emitters.size()) - 1))];
    u32& count = emitter.LeafCounts[viewNumber];
    // With a factor of 0.5 and LeafEmitterMaxCount 100, an emitter gets new leaves while it has
    // fewer than 50 in this view. If the chosen emitter is full, no other one is tried in this
    // call.
    if (!(float(count) < emitter.Motion.MaxCountFactorUntilNextDraw * float(LeafEmitterMaxCount))) return false;
    leaf.Emitter = &emitter;
    ++count;

    GmVec3 inUnitBall; // a random point in a ball of radius 1; 0 along each axis on which the emitter is flat
    // Points outside the ball are drawn again, which spreads the accepted ones evenly; with three
    // axes, about 52% of the tries succeed. An emitter that is flat on all axes gives 0 and ends
    // the loop at once.
    do {
        for (u32 axis : { 0, 1, 2 }) inUnitBall[axis] = emitter.Motion.Radius[axis] != 0 ? GmRandReal(-1, 1) : 0;
    } while (SquaredLength(inUnitBall) >= 1);
    leaf.Start = emitter.Position;
    for (u32 axis : { 0, 1, 2 }) leaf.Start[axis] += inUnitBall[axis] * emitter.Motion.Radius[axis];

    const auto around = [](float base, float random) { return base + GmRandReal(-random, random); };
    leaf.SwayAmplitude = around(LeafOscillationAmplitudeBase, LeafOscillationAmplitudeRandom);
    // DrawLeaf multiplies seconds by this value, so a larger one makes the leaf sway faster, not
    // slower.
    leaf.SwayFrequency = around(LeafOscillationPeriodBase, LeafOscillationPeriodRandom);
    leaf.StartBeta = around(0, kPi);
    leaf.AlphaSpeed = around(0, LeafAlphaSpeedMax);
    leaf.BetaSpeed = around(0, LeafBetaSpeedlMax);
    leaf.HalfSize = around(LeafRadiusBase, LeafRadiusRandom);
    // The remaining life is random, and DrawLeaf counts the rest as already passed: with a period
    // of 8000 ms and 3000 drawn, the leaf appears as if it had fallen for 5 s and lasts 3 s more.
    leaf.End = now + u32(GmRandReal(0, float(GetMaxLifeMs())));
    leaf.FallingSpeed = around(LeafFallingSpeedBase, LeafFallingSpeedRandom);
    return true;
}

void CSceneMobilLeaves::DrawLeaf(const SLeaf& leaf, const GmVec3& eye, u32 now, CPlugVisualQuads& visual,
                                 u32 firstVertex) const
{
    const float t = float(s64(GetMaxLifeMs()) - (leaf.End - now)) * 0.001f;
    const GmVec3 center =
        leaf.Start + GmVec3{ std::cos(t * leaf.SwayFrequency) * leaf.SwayAmplitude, -t * leaf.FallingSpeed,
                             std::sin(t * leaf.SwayAmplitude) * leaf.SwayAmplitude };
    const float a = t * leaf.AlphaSpeed, b = leaf.StartBeta + t * leaf.BetaSpeed;
    const float sa = std::sin(a), ca = std::cos(a), sb = std::sin(b), cb = std::cos(b);
    // The three axes are perpendicular and of length 1 for any angles: x and y span the leaf, and
    // z is at right angles to it.
    const GmMat3 turn{ sa * cb, sb, ca * cb, -ca, 0, sa, sa * sb, -cb, ca * sb };
    const GmVec3 x = turn.GetAxisX() * leaf.HalfSize, y = turn.GetAxisY() * leaf.HalfSize, z = turn.GetAxisZ();

    // Fading starts at FarZ / sqrt(2). With FarZ 100 that is 70.7; at a distance of 80, alpha is
    // (10000 - 6400) / 5000 = 0.72.
    const float squared = SquaredLength(center - eye), fadeStart = FarZ * FarZ / 2;
    const float alpha = squared > fadeStart ? ClampReal((FarZ * FarZ - squared) / fadeStart, 0, 1) : 1;
    const GmVec3 bend = z * Curvature;
    // The bend moves two diagonally opposite corners out of the plane of the leaf. It is a length
    // in the scene and does not grow with HalfSize. The order of the corners has to match kUvs.
    const GmVec3 corners[] = { center + x - y, center - x - y + bend, center + x + y + bend, center - x + y };
    constexpr GmVec2 kUvs[] = { { 0, 0 }, { 1, 0 }, { 0, 1 }, { 1, 1 } };
    const auto uvs = visual.FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0);
    for (u32 i = 0; i < 4; ++i) {
        visual.GetVertexArray()[firstVertex + i] = { corners[i], -z, { 1, 1, 1, alpha } };
        if (uvs) uvs[firstVertex + i] = kUvs[i];
    }
}
