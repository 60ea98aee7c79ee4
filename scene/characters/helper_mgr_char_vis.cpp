/*
 * Marks characters in the scene and graphs how the view of the first one moves. Draw passes each
 * instance to DrawChar, then lets ShowNotices collect the named events of the manager, and last
 * prints the state and the graphs. The notices and the graph samples live on between draws, while
 * the marks are made again each time.
 */
#include "scene/characters/helper_mgr_char_vis.h"

#include "core/text/format.h"
#include "hms/solid_vis_cst.h"
#include "plug/anim/skel.h"
#include "plug/geometry/solid2_model.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/helpers/colors.h"
#include "scene/scene.h"

// clang-format off
MW_CLASS_TABLE(CSceneHelperMgrCharVis) = {
    .ClassId = 0x0A110000,
    .Factory = MwNew<CSceneHelperMgrCharVis>,
    .Members = {
        FIELD(DrawPos),
        FIELD(DrawSkel),
        FIELD(DrawParticleEmitters),
        FIELD(DrawNotices),
    },
};
// clang-format on

bool CSceneHelperMgrCharVis::CanShow(const CScene& scene) const { return scene.GetManager<CSceneMgrCharVis>(); }

void CSceneHelperMgrCharVis::DrawChar(const SCharVisInstance& instance, CPlugVisualIndexedLines& lines) const
{
    const GmVec3& pos = instance.State.Pos;
    const CPlugSkel* const skel = instance.VisCst ? instance.VisCst->Visual.Model->Skel.Get() : nullptr;
    // Joints are relative to the character, so its position is added to both ends. A joint without
    // a skeleton, or whose parent GetJoint does not find, adds no line.
    for (u16 joint = 0; DrawSkel && skel && joint < skel->GetJointCount(); ++joint) {
        const GmIso4* const from = instance.GetJoint(joint);
        const GmIso4* const to = instance.GetJoint(u16(skel->JointParentIndexs[joint]));
        if (from && to) lines.AddLine(from->Transl + pos, to->Transl + pos, { 1, 1, 0, 1 });
    }
    // An emitter brings its own location, so the position of the character is not added here.
    for (const CCharEmitterSlot& slot : instance.Emitters)
        if (const SSceneParticleEmitter* emitter = DrawParticleEmitters ? slot.Get() : nullptr)
            lines.AddAlignedBox({ {}, { 0.05f, 0.05f, 0.05f } }, emitter->Loc, kPink);
    if (DrawPos) lines.AddCircle({ 1, 0, 0, 1 }, pos, { 0, 1, 0 }, 0.2f, 8, 2);
}

void CSceneHelperMgrCharVis::ShowNotices(std::span<const SSceneEvent> events, const SSceneHelperDrawSet& overlay,
                                         CPlugVisualIndexedLines& lines)
{
    // Inserting at the front puts the last event on top. Types without a name are dropped, so the
    // lookup of the name while printing finds one for each notice.
    for (const SSceneEvent& event : events)
        if (FindCharNoticeName(event.Type)) m_Notices.insert(m_Notices.begin(), event);
    // Cuts the oldest from the end: 12 notices become 10, while 3 stay 3.
    m_Notices.resize(std::min(m_Notices.size(), kMaxNotices));
    CSceneDebugTextCursor cursor({ -0.3f, 0.9f }, overlay);
    cursor.Print("$0f0Notices");
    for (const SSceneEvent& notice : m_Notices) {
        // The second vector serves as the axis of the circle, where DrawChar uses straight up.
        lines.AddCircle(kPink, notice.Vectors[0], notice.Vectors[1], 0.2f, 8);
        cursor.Print(Format("Notice %s, Time %u, Speed %f", FindCharNoticeName(notice.Type), notice.Time,
                            double(notice.Speed * 3.6f)));
    }
}

void CSceneHelperMgrCharVis::Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene)
{
    // Needs the manager to exist, which CanShow tests.
    const CSceneMgrCharVis& manager = *scene.GetManager<CSceneMgrCharVis>();
    for (const std::unique_ptr<SCharVisInstance>& instance : manager.GetInstances())
        DrawChar(*instance, *inScene.Lines0);
    // Done before the return for an empty list, so old notices stay visible after the last
    // character has gone.
    if (DrawNotices) ShowNotices(manager.Events.Events, overlay, *inScene.Lines0);
    if (manager.GetInstances().empty()) return;

    const SCharVisInstance& first = *manager.GetInstances()[0];
    CSceneDebugTextCursor cursor({ -0.7f, 0.9f }, overlay);
    cursor.Print("$0f0State");
    cursor.PrintString("CharPhyState", GetCharPhyStateName(first.State.State));
    // One StepPhase cycle holds two steps, so NormStep runs from 0 to 1 twice: a phase of 0.7
    // leaves 0.2 and shows 0.4. The number of entries must match m_Graphs.
    const struct {
        const char* Name;
        float Value, Min, Max;
    } graphs[] = {
        { "FpsFov", first.View.Fov, 60, 110 },
        { "NormStep", 2 * std::fmod(first.StepPhase, 0.5f), -0.1f, 1.1f },
        { "OffsetPosY", first.View.Pos.y, -0.1f, 0.1f },
        { "OffsetPitch", first.View.Pitch, -0.1f, 0.1f },
        { "OffsetRoll", first.View.Roll, -0.1f, 0.1f },
    };
    CSceneDebugPanel panel(overlay);
    for (u32 i = 0; i < std::size(graphs); ++i)
        panel.AddSampleAndDraw(m_Graphs[i], graphs[i].Value, { 0, i },
                               { .Name = graphs[i].Name, .Min = graphs[i].Min, .Max = graphs[i].Max });
}
