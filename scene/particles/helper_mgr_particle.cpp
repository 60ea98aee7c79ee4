/*
 * Displays the state of a scene's particle manager for debugging. Draw fetches the manager,
 * optionally adds lines for emitters and beams to the scene itself, and then prints counters on
 * the overlay. The counters are summed afresh on each call from the particle groups and the beam
 * groups, so nothing is kept between frames.
 */
#include "scene/particles/helper_mgr_particle.h"

#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "scene/helpers/debug_text.h"
#include "scene/particles/mgr_particle.h"
#include "scene/scene.h"

// Emitters switches only the lines in the scene; the counters are printed either way.
MW_CLASS_TABLE(CSceneHelperMgrParticle) = {
    .ClassId = 0x0A092000,
    .Factory = MwNew<CSceneHelperMgrParticle>,
    .Members = { FIELD(Emitters) },
};

namespace {

void DrawEmitters(const CSceneMgrParticle& particles, u32 time, CPlugVisualIndexedLines& lines)
{
    constexpr float kLength = 0.2f;
    // Goes through links, not emitters, so an emitter linked to several groups gets its axes once
    // per link, at the same place. Emitters without a start time, or with one still to come, are
    // left out.
    for (const auto& group : particles.GetGroups())
        for (const auto& link : group->GetLinks())
            if (link->Emitter.StartTime != kNoTime && time >= link->Emitter.StartTime)
                lines.AddAxes(link->Emitter.Loc, kLength);
    for (const auto& group : particles.GetBeamGroups())
        for (const auto& beam : group->GetActive()) lines.AddLine(beam->Start, beam->End, { 0, 1, 1, 1 });
}

void ShowCounters(const CSceneMgrParticle& particles, const SSceneHelperDrawSet& set)
{
    s32 shownCount = 0, capacity = 0, arrayCount = 0, lightCount = 0, beamCount = 0;
    s32 triangleVertices = 0, triangleIndices = 0, spriteCount = 0, lineVertices = 0, lineIndices = 0;
    // Adds a visual to the counters of its kind. Null is accepted because some groups and tree
    // nodes have no visual, and a visual of another kind counts nowhere. For sprites, each vertex
    // counts as one sprite.
    const auto countVisual = [&](const CPlugVisual* visual) {
        if (!visual) return;
        const s32 vertexCount = s32(visual->GetVertexCount()), indexCount = s32(visual->GetIndexArray().size());
        if (visual->IsKindOf(ClassIdOf<CPlugVisualIndexedTriangles>)) {
            triangleVertices += vertexCount;
            triangleIndices += indexCount;
        } else if (visual->IsKindOf(ClassIdOf<CPlugVisualSprite>))
            spriteCount += vertexCount;
        else if (visual->IsKindOf(ClassIdOf<CPlugVisualIndexedLines>)) {
            lineVertices += vertexCount;
            lineIndices += indexCount;
        }
    };
    for (const auto& group : particles.GetGroups()) {
        // A group that the graphics processor moves reports 1 when drawn, whatever its true
        // number, so this sum can be too low.
        shownCount += s32(group->GetShownCount());
        capacity += s32(group->GetCapacity());
        if (const CHmsLightArray* lights = group->GetEmittedLights()) {
            ++arrayCount;
            lightCount += s32(lights->Balls.size());
        }
        countVisual(group->GetVisual());
    }
    // Beam groups add to the vertex and index counters, but not to shownCount or capacity. Only
    // the root of the tree and its direct children are counted.
    for (const auto& group : particles.GetBeamGroups()) {
        beamCount += s32(group->GetCount());
        countVisual(group->GetTree().Visual.Get());
        for (const auto& child : group->GetTree().GetChilds()) countVisual(child->Visual.Get());
    }

    CSceneDebugTextCursor cursor({ -0.3f, 0.9f }, set);
    cursor.Print("$0f0Particles");
    cursor.PrintInt("Particle Emitters", s32(particles.GetEmitterCount()));
    // Pending means emitters that are ending, not ones that have yet to start.
    cursor.PrintInt("Pending Particle Emitters", s32(particles.GetEndingEmitterCount()));
    cursor.PrintInt("Particle Groups", s32(particles.GetGroups().size()));
    cursor.PrintInt("Beam Emitters", beamCount);
    cursor.PrintInt("Beam Groups", s32(particles.GetBeamGroups().size()));
    cursor.NewLine();
    cursor.PrintInt("cActivePart", shownCount);
    cursor.PrintInt("cMaxPart", capacity);
    cursor.PrintInt("cLightArray", arrayCount);
    cursor.PrintInt("cLight", lightCount);
    cursor.PrintInt("cTriangleVerts", triangleVertices);
    cursor.PrintInt("cTriangleIndexs", triangleIndices);
    cursor.PrintInt("cSprite", spriteCount);
    cursor.PrintInt("cLineVerts", lineVertices);
    cursor.PrintInt("cLineIndexs", lineIndices);
}

} // namespace

bool CSceneHelperMgrParticle::CanShow(const CScene& scene) const { return scene.GetManager<CSceneMgrParticle>(); }

void CSceneHelperMgrParticle::Draw(CScene& scene, const SSceneHelperDrawSet& overlay,
                                   const SSceneHelperDrawSet& inScene)
{
    const CSceneMgrParticle* const particles = scene.GetManager<CSceneMgrParticle>();
    // A scene without a particle manager shows nothing, which matches CanShow.
    if (!particles) return;
    if (Emitters) DrawEmitters(*particles, scene.GetTime(), *inScene.Lines1);
    ShowCounters(*particles, overlay);
}
