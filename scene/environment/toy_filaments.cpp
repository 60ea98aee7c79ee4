/*
 * Draws 40 lines that start at slowly moving points and roll downhill through a field that itself
 * stays still. In each frame, Update empties the one visual, picks the start points from the game
 * time alone and lets DrawFilament follow the gradient from each. The visual is made when the toy
 * first enters a scene, and Update relies on it.
 */
#include "core/chunk_rows.h"
#include "core/commands/frame_moments.h"
#include "core/gm/gm_finite.h"
#include "core/gm/gm_real.h"
#include "hms/item.h"
#include "motion/frame.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "scene/objects/toy.h"

// Lines in space that run down the slopes of an invisible field, and are drawn anew in each frame. The field is low
// near three points, and some noise changes it.
class CSceneToyFilaments : public CSceneToy {
    MW_CLASS(CSceneToyFilaments, CSceneToy)

    CSceneToyFilaments();
    void OnAddedToScene() override;

private:
    void Update();
    GmVec3 GetGradient(const GmVec3& point) const;
    void DrawFilament(GmVec3 point);
    void DrawGradient();

    // The field sums -exp(-Alpha * x * x) + k1 * exp(k2 * x * x) over the axes and attractors:
    // Alpha sets how narrow the dips are, k1 and k2 the walls far outside. k3 turns a slope into
    // the length of a step.
    float Alpha = 0.1f, k1 = 0.075f, k2 = 0.0125f, k3 = 3;
    // Inertia: the share of a line's last step that goes into its next one. MaxSpeed: the greatest length of a step.
    float MaxSpeed = 1;
    float Inertia = 0.6f;
    // The noise shifts each component of the gradient by at most NoiseAmp.
    float NoiseAmp = 0.15f, NoiseFreq = 2;
    // The chunk stores these two in the reverse order.
    bool AddNoise = true, ShowGradient = false;
    CMwNodRef<CPlugVisualIndexedLines> m_Lines;
};

// clang-format off
MW_CLASS_TABLE(CSceneToyFilaments) = {
    .ClassId = 0x0A067000,
    .Factory = MwNew<CSceneToyFilaments>,
    .Members = {
        FIELD(Alpha),
        FIELD(k1),
        FIELD(k2),
        FIELD(k3),
        FIELD(MaxSpeed),
        FIELD(Inertia),
        FIELD(NoiseAmp),
        FIELD(NoiseFreq),
        FIELD(AddNoise),
        FIELD(ShowGradient),
    },
    .Chunks = {{0x000, kSaved, STORES(it.Alpha, it.k1, it.k2, it.k3, it.MaxSpeed, it.Inertia, it.NoiseAmp,
                                      it.NoiseFreq, it.ShowGradient, it.AddNoise)}},
};
// clang-format on

CSceneToyFilaments::CSceneToyFilaments()
{
    // The lines are made anew in each frame, so the file does without them.
    Item->IsSolidSaved = false;
    Commands->AddFastCall(MwBind<&CSceneToyFilaments::Update>(*this), kMomentObjects);
}

void CSceneToyFilaments::OnAddedToScene()
{
    CSceneToy::OnAddedToScene();
    // A toy that enters a scene again keeps its lines and its tree.
    if (m_Lines) return;
    m_Lines = new CPlugVisualIndexedLines;
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisual(m_Lines.Get(), nullptr, nullptr, true);
    SetTree(tree.Get());
}

GmVec3 CSceneToyFilaments::GetGradient(const GmVec3& point) const
{
    constexpr GmVec3 kAttractors[] = { { 6, 0, -2 }, { -6, 0, -2 }, { 0, 4, 8 } };
    GmVec3 sum;
    for (const GmVec3& attractor : kAttractors)
        for (u32 axis : { 0, 1, 2 }) { // the field is low at each attractor, and rises steeply far away from it
            const float x = point[axis] - attractor[axis];
            // This is the derivative of the field along one axis. With the default values, a
            // distance of 1 gives 2 * (0.1 * 0.905 + 0.00094) = 0.183, and the attractor itself
            // gives 0.
            sum[axis] += 2 * x * (Alpha * std::exp(-Alpha * x * x) + k1 * k2 * std::exp(k2 * x * x));
        }
    if (!AddNoise) return sum;
    // Each line uses the sums that the lines before it have already changed, so their order is
    // part of the pattern.
    sum.x += std::sin((point.x + sum.y + sum.z) * NoiseFreq) * NoiseAmp;
    sum.y += std::sin((sum.x + point.y + sum.z) * NoiseFreq) * NoiseAmp;
    sum.z += std::sin((sum.y + point.z + sum.x) * NoiseFreq) * NoiseAmp;
    return sum;
}

void CSceneToyFilaments::Update()
{
    constexpr u32 kCount = 40;
    m_Lines->SetVertexCount(0);
    m_Lines->GetIndices().clear();
    // h grows by one full turn in 100 s. With the factors 1, 1.2 and 1.7 below, the whole picture
    // repeats after 10 turns, or 1000 s.
    const float h = 0.1f * float(MwGetTime(EMwClock::Game)) * 6.28318f * 0.0001f;
    for (u32 i = 0; i < kCount; ++i) {
        const float n = float(i);
        DrawFilament({ std::sin(0.1f * n + h) * float(i % 7 + 5),
                       std::sin(1.2f * h + 1 - 0.7f * n) * float(2 * i % 5 + 5),
                       std::sin(1.7f * h + 2 + 0.33f * n) * float(3 * i % 5 + 5) });
    }
    if (ShowGradient) DrawGradient();
    m_Lines->MarkChanged();
    m_Lines->MarkIndexationChanged();
    // The box of the tree builds on that of the visual, so this comes first.
    m_Lines->ComputeBBox();
    if (CPlugTree* tree = GetTree()) tree->UpdateBBox();
}

void CSceneToyFilaments::DrawFilament(GmVec3 point)
{
    constexpr u32 kSteps = 25;
    constexpr float kWidth = 0.2f, kSlowest = 0.01f;
    const CPlugVisualIndexedLines::SEnd start{ point, { 1, 1, 1, 1 }, kWidth };
    // A line without length gives ContinueLine an end to go on from.
    m_Lines->AddLineEx(start, start);
    GmVec3 step;
    for (u32 i = 0; i < kSteps; ++i) {
        // Because of the factor 1 - Inertia, the step on an even slope settles at k3 times the
        // gradient, whatever the inertia is.
        const GmVec3 pull = GetGradient(point) * ((1 - Inertia) * k3);
        step = step * Inertia - pull;
        if (const float speed = Length(step); speed > MaxSpeed) step *= MaxSpeed / speed;
        // Far outside, the exponential overflows. Shortening an infinite step yields NaN, and the
        // line ends before such a point is added.
        if (!AreFinite(step)) return;
        point += step;
        const float left = 1 - float(i) / kSteps;
        // The line turns from white to blue while it thins and fades. At i = 16, `left` is 0.36,
        // which gives the colour (0.13, 0.13, 0.36, 0.6) and a width of 0.072.
        m_Lines->ContinueLine({ point, { left * left, left * left, left, std::sqrt(left) }, kWidth * left });
        // Both must be small: a line that crosses the bottom of a dip with some speed has no pull
        // there, but still moves on.
        if (SquaredLength(pull) + SquaredLength(step) < kSlowest) return;
    }
}

void CSceneToyFilaments::DrawGradient()
{
    for (float x = -8; x <= 8; x += 2)
        for (float y = -8; y <= 8; y += 2)
            for (float z = -8; z <= 8; z += 2) {
                const GmVec3 point{ x, y, z }, gradient = GetGradient(point);
                // The small addition prevents a division by zero where the field is level, and
                // shortens the arrows there: a slope of 0.01 gives half the length of 0.75.
                const float steepness = Length(gradient) + 0.01f;
                if (!IsRealValid(steepness)) continue;
                // Red is full at a slope of 1/3 and green at 2/3 with the default k3, so steep
                // places turn yellow.
                const GmVec4 color{ ClampReal(steepness * k3, 0, 1), ClampReal(steepness * k3 * 0.5f, 0, 1), 0.1f, 1 };
                m_Lines->AddLineEx({ point, color, 0.1f }, { point - gradient * (0.75f / steepness), color, 0.01f });
            }
}
