// What the clip editor draws over the character, and what it tells its user.
#include "core/text/format.h"
#include "game/asset_editors/animation/clip_actions.h"
#include "game/cameras/editor_camera.h"
#include "game/editors/editor.h"
#include "game/editors/gizmos/control_edit.h"
#include "game/editors/gizmos/drawing.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "scene/helpers/debug_text.h"
#include "scene/helpers/surface_drawing.h"

#include <algorithm>

namespace {

constexpr GmVec4 kWhite{ 1, 1, 1, 1 }, kPink{ 1, 0.5f, 1, 1 }, kYellow{ 1, 1, 0, 1 };

// The colours of a handle. The first index is whether the handle is selected, the second whether the pointer is on it.
using CHandleColors = GmVec4[2][2];
// An example: [0][1] is a handle under the pointer that is not selected, drawn with an alpha of
// 0.1 instead of 0.05. Once the handle is selected, the pointer makes no difference.
constexpr CHandleColors kTrackColors = { { { 1, 1, 0, 0.05f }, { 1, 1, 0, 0.1f } },
                                         { { 0, 1, 0, 0.1f }, { 0, 1, 0, 0.1f } } };
constexpr CHandleColors kCameraColors = { { { 0, 1, 1, 0.05f }, { 0, 1, 0.5f, 1 } },
                                          { { 0, 0, 1, 1 }, { 0, 0, 1, 1 } } };

// Pads the name on the left to 23 characters, so that the colons of several rows stand at the same
// character: "OpMode" gets 17 spaces. A longer name is not cut but pushes its colon to the right.
CFastString FormatPair(const char* name, const char* value) { return Format("%23s : %s", name, value); }

const char* ToText(bool value) { return value ? "True" : "False"; }

// Marks `place` on the ground by two arrows, one for each foot of a character who stands there.
void DrawFrameMark(CPlugVisualIndexedTriangles& triangles, const GmIso4& place, float size, const GmVec4& color)
{
    for (const float side : { 0.2f, -0.2f }) {
        // The offset is applied before `place`, so it runs along the axes of the character: 0.2 to
        // each side, and 0.001 up, which keeps the triangle from lying in the same plane as the
        // ground.
        const GmIso4 foot = GmIso4{ {}, { side, 0.001f, 0 } }.MultLeft(place);
        // The tip of the triangle lies at +z and shows which way the character faces.
        triangles.AddPolygon({ { size, 0, -size }, { -size, 0, -size }, { 0, 0, size } }, color, foot);
    }
}

} // namespace

void CGameEditorAnimClip::Draw(const SEditorHelperDrawContext& context) const
{
    // The methods called below use the clip and the skeleton without asking whether they exist.
    if (!GetClip() || !GetSkel()) return;
    if (context.Scene) DrawScene(*context.Scene);
    if (m_Gizmos) m_Gizmos->Draw(context.NormalizedOverlay, {});
    DrawTexts(context.Overlay16By9);
}

// Draws the pose in State.Edited, not the one stored in the clip. Changes for which the user has
// not set a key yet are therefore visible.
void CGameEditorAnimClip::DrawScene(const SSceneHelperDrawSet& set) const
{
    const SGameEditorAnimClipOptions& options = State.Options;
    const CPlugSkel& skel = *GetSkel();
    const std::vector<GmTransQuat>& joints = State.Edited.Pose.Globals;
    // The joints are given relative to the character. This brings them to where the character
    // stands in the world.
    const auto getPlace = [&](const GmTransQuat& pose) {
        return GmIso4().SetFromTransQuat(pose).MultLeft(m_Character.Location);
    };
    for (u32 joint = 0; joint < joints.size(); ++joint) {
        const GmIso4 place = getPlace(joints[joint]);
        if (options.DrawJointRefs) set.Lines0->AddAxes(place, 0.05f);
        // A joint without a parent has kNoJoint here, which must not be used as an index into
        // `joints`.
        if (const u32 parent = skel.JointParentIndexs[joint]; options.DrawBoneLines && parent != kNoJoint)
            set.Lines0->AddLine(getPlace(joints[parent]).Transl, place.Transl, kYellow);
        const auto [isPinned, isLocked] = State.Edited.Pose.Iks[joint];
        // The sprite is red for a pinned joint that is also locked, and orange for one that is
        // just pinned. A joint that is locked but not pinned gets no sprite; DrawJointStateList
        // still lists it.
        if (isPinned && options.EditsPoses())
            set.Sprites0->AddSprite({ place.Transl, 10, { 1, isLocked ? 0 : 0.5f, 0, 0.4f } });
    }
    for (const SPlugSkelSocket& socket : skel.Sockets) {
        // Sockets whose joint is not in the pose are skipped, because their index would lie behind
        // the end of `joints`.
        if (!options.DrawSockets || socket.JointIndex >= joints.size()) continue;
        const GmIso4 place = GmIso4(socket.Loc).MultLeft(getPlace(joints[socket.JointIndex]));
        set.Lines0->AddAxes(place, 0.05f);
        set.Lines0->AddAlignedBox({ {}, { 0.05f, 0.05f, 0.05f } }, place, kPink);
    }

    const bool isHovered = m_Gizmos && m_Gizmos->Selection.PickObject() != kNothingPicked;
    // What is marked depends on the layer: parts of the skin where poses are edited, otherwise the
    // handle of the track. The handle of the camera is left out during the first person preview.
    if (options.EditsPoses())
        DrawMarkedSkinParts(set);
    else if (options.GetLayer() != ELayer::CameraLayer)
        DrawHandle(set, kTrackColors[State.IsHandleSelected][isHovered]);
    else if (!options.FirstPersonCameraPreview)
        DrawHandle(set, kCameraColors[State.IsHandleSelected][isHovered]);

    if (options.DrawRefFrame) {
        DrawFrameMark(*set.Triangles1, m_Character.Location, 0.1f, kTrackColors[0][0]);
        // The box depends on both options: DrawRefBox has no effect while DrawRefFrame is off.
        if (options.DrawRefBox) set.Lines0->AddAlignedBox(m_Character.DrawnRefBox, m_Character.Location, kWhite);
    }
    if (options.DrawGrid) set.Lines1->AddGridLines({ 0, 0.01f, 0 }, 1, { 0.1f, 0.5f, 1 }, 5, m_Character.Location);
    if (options.DbgIKs && skel.Setup)
        for (const auto& [root, middle, end] : skel.Setup->IkChains)
            if (std::max({ root, middle, end }) < joints.size() && State.Edited.Pose.Iks[end].IkOn)
                for (const auto& [from, to] : { std::pair(root, middle), { middle, end } })
                    set.Lines0->AddLine(getPlace(joints[from]).Transl, getPlace(joints[to]).Transl, kPink);
    if (options.DbgDrawJointCurves) DrawJointCurves(*set.Lines0);
}

// Draws the first selectable of the gizmos, which is the handle in the layers without poses. For
// the camera layer, a frustum is added that shows how far players may look.
void CGameEditorAnimClip::DrawHandle(const SSceneHelperDrawSet& set, const GmVec4& color) const
{
    if (!m_Gizmos || m_Gizmos->Selection.Selectables.empty()) return;
    const SGmSurfPickItem& handle = m_Gizmos->Selection.Selectables[0];
    CSceneSurfaceDrawer().Draw(*set.Triangles1, *handle.Surf, handle.Location, color);
    set.Sprites0->AddSprite({ handle.Location.Transl, 5, color });
    if (State.Options.GetLayer() != ELayer::CameraLayer) return;
    const GmVec2 ranges = State.Edited.Camera.LookRanges * 0.5f;
    // Gives half the width of the frustum at its near end, at a distance of 0.2. A range of 1.5 is
    // 0.75 to each side, and tan(0.75) * 0.2 is about 0.19. The limit of 1.5 keeps the angle below
    // a quarter turn, where the tangent grows without bound and then changes its sign.
    const auto getSize = [](float angle) { return std::tan(std::min(angle, 1.5f)) * 0.2f; };
    const GmVec2 half{ getSize(ranges.x), getSize(ranges.y) };
    set.Lines0->AddFrustum({ false, -half.x, -half.y, 0.2f, half.x, half.y, 1 }, handle.Location, color);
}

// Marks parts of the skin: with the option DrawJointWeights, those that follow joints with a weight in the clip;
// otherwise those that follow the joint DbgJoint.
void CGameEditorAnimClip::DrawMarkedSkinParts(const SSceneHelperDrawSet& set) const
{
    // kNone has an alpha of 0. The code below takes this as the sign that a corner is not marked,
    // so the other colours need an alpha above 0.
    constexpr GmVec4 kWeighted{ 1, 1, 0, 0.1f }, kMarked{ 1, 0, 0, 0.1f }, kNone{ 1, 1, 0, 0 };
    if (m_Gizmos && (m_Gizmos->Move.IsDragging() || m_Gizmos->Rotate.IsDragging())) return;
    const std::vector<float>& weights = GetClip()->JointWeights;
    const auto getColor = [&](u32 joint) {
        // The list of weights may be shorter than the skeleton. Joints behind its end count as
        // joints without a weight.
        const bool isWeighted = joint < weights.size() && weights[joint] != 0;
        // DbgJoint is -1 by default. As a u32 this is 0xFFFFFFFF, which equals no index of a real
        // joint, so nothing is marked.
        GmVec4 color = State.Options.DrawJointWeights         ? isWeighted ? kWeighted : kNone
                       : joint == u32(State.Options.DbgJoint) ? kMarked
                                                              : kNone;
        const float grey = (color.x + color.y + color.z) / 3;
        return CanEditNow() ? GmVec4{ grey, grey, grey, color.w } : color;
    };
    std::vector<SPlugVisual3DVertex> corners;
    std::vector<u16> indices;
    for (const GmSurfMesh::STriangle& triangle : m_Skin.Surf.Triangles) {
        const auto isShown = [&](u32 vertex) { return getColor(m_Skin.VertexJoints[vertex]).w != 0; };
        // One marked corner is enough to draw a triangle. Its other corners keep an alpha of 0, so
        // the mark fades out at its border. As indices are u16, triangles that would bring the
        // mesh above 65535 corners are left out, which allows 21845 triangles.
        if (std::ranges::none_of(triangle.Vertices, isShown) || corners.size() + 3 > 0xFFFF) continue;
        // Corners are not shared between triangles, because each one carries the normal of its own
        // triangle.
        for (const u32 vertex : triangle.Vertices) {
            indices.push_back(u16(corners.size()));
            corners.push_back({ GmVec3(m_Skin.Surf.Vertices[vertex]).MultIso4(m_Character.Location),
                                triangle.Plane.Normal, getColor(m_Skin.VertexJoints[vertex]) });
        }
    }
    if (!corners.empty()) set.Triangles1->AddMesh(corners, indices);
}

void CGameEditorAnimClip::DrawJointCurves(CPlugVisualIndexedLines& lines) const
{
    constexpr u32 kMaxSteps = 1000;
    // A clip of 2 seconds gives about 200 steps. Clips longer than 10 seconds reach kMaxSteps, and
    // just their first 10 seconds are drawn, which bounds the work done in one frame.
    const u32 count = u32(std::clamp(GetClipDuration() / 0.01f, 0.f, float(kMaxSteps)));
    SPlugAnimPose pose;
    std::vector<GmVec3> before;
    for (u32 step = 0; step <= count && !State.SelectedJoints.empty(); ++step) {
        GetClip()->EvalPose(*GetSkel(), float(step) * 0.01f, &pose);
        std::vector<GmVec3> places;
        for (const u32 joint : State.SelectedJoints)
            places.push_back(GmVec3(pose.Globals[joint].Trans).MultIso4(m_Character.Location));
        // In the first step `before` is empty, so lines start with the second sample.
        for (size_t i = 0; i < before.size(); ++i) lines.AddLine(before[i], places[i], kYellow);
        before = std::move(places);
    }
}

// Texts.

u32 CGameEditorAnimClip::GetHoveredJoint() const
{
    // Returns kNothingPicked without gizmos, in layers without poses and while the editor is busy.
    // Callers must check for this value before they use the result as an index.
    return m_Gizmos && State.Options.EditsPoses() && !IsBusy() ? m_Gizmos->GetHoveredIndex() : kNothingPicked;
}

void CGameEditorAnimClip::DrawTexts(const SSceneHelperDrawSet& set) const
{
    const SGameEditorAnimClipOptions& options = State.Options;
    const CPlugSkel& skel = *GetSkel();
    const auto getName = [&](u32 joint) { return skel.JointNames[joint].GetText(); };
    if (options.Debug && skel.Setup) {
        CSceneDebugTextCursor page({ 1.03f, 0.97f }, set, { .Color = kPink });
        page.Print(Format("%d IK2 chains :", s32(skel.Setup->IkChains.size())));
        for (const auto& [root, middle, end] : skel.Setup->IkChains)
            for (const u16 joint : { root, middle, end })
                if (joint != kNoJoint) page.Print(Format("%s (%d)", getName(joint).c_str(), joint));
    }
    if (options.DrawHelp) {
        // The page starts higher by 0.03 for each action, so that the list ends at the same height
        // however many actions there are. With 20 actions it starts at -0.2.
        CSceneDebugTextCursor page({ 1.6f, -0.8f + 0.03f * kActionCount }, set);
        for (const SAction& action : s_Actions) page.Print(FormatPair(action.Name, action.KeysInHelp));
    }
    if (options.DrawBoneInfos) DrawJointStateList(set);
    if (options.DrawOptionValues) {
        // GizmoMode is the index, so the names must stay in the order of EGizmoMode.
        constexpr const char* kModes[] = { "Auto", "MoveGlobal", "Rotate" };
        // The 7 is the number of rows printed below. Whoever adds a row must raise it, or the list
        // runs down into the help line.
        CSceneDebugTextCursor page({ -0.53f, -0.86f + 0.03f * 7 }, set); // ends above the help line
        page.Print(FormatPair("DrawBoneLines", ToText(options.DrawBoneLines)));
        page.Print(FormatPair("DrawJointRefs", ToText(options.DrawJointRefs)));
        page.Print(FormatPair("DrawBoneInfos", ToText(options.DrawBoneInfos)));
        page.Print(FormatPair("DrawBoneVertexs", ToText(options.DrawVertexInfluences)));
        page.Print(FormatPair("OpMode", kModes[u32(options.GizmoMode)]));
        page.Print(FormatPair("Debug", ToText(options.Debug)));
        page.Print(FormatPair("BlockOnConstraint", ToText(options.BlockOnConstraint)));
    }
    // The help line does not depend on any option. GetHelpLine returns an empty text if there is
    // nothing to tell.
    CSceneDebugTextCursor({ 1.6f, -0.89f }, set, { .VAlign = SSceneDebugTextStyle::Above }).Print(GetHelpLine());
}

// Lists pinned and locked joints in red with the letters P and R, then the selected joints in
// green, and last the joint under the pointer in yellow. A joint can appear in more than one of
// these groups.
void CGameEditorAnimClip::DrawJointStateList(const SSceneHelperDrawSet& set) const
{
    // The role of a joint is the index, so this list needs one name for each value of
    // EPlugSkelJointRole, in the same order.
    constexpr const char* kRoles[] = { "Normal", "Root", "IK2End", "IK2Member", "IK2LimbEnd", "IK2LimbMember" };
    const CPlugSkel& skel = *GetSkel();
    const auto getName = [&](u32 joint) { return skel.JointNames[joint].GetText(); };
    CSceneDebugTextCursor page({ 1.6f, 0.9f }, set);
    for (u32 joint = 0; joint < State.Edited.Pose.Iks.size(); ++joint)
        if (const auto [isPinned, isLocked] = State.Edited.Pose.Iks[joint]; isPinned || isLocked)
            page.Print(Format("$f00%s %s %s$fff", getName(joint).c_str(), isPinned ? "P" : "", isLocked ? "R" : ""));
    for (const u32 joint : State.SelectedJoints) page.Print("$0f0" + getName(joint) + "$fff");
    const u32 hovered = GetHoveredJoint();
    if (hovered == kNothingPicked) return;
    CFastString line = "$ff0" + getName(hovered) + "$fff";
    if (State.Options.Debug && skel.Setup && hovered < skel.Setup->JointInfos.size()) {
        const SPlugSkelJointInfo& info = skel.Setup->JointInfos[hovered];
        line += Format(" (%d) (Hupper=%d, IK2=%d, Type=%s)", s32(hovered), s32(info.IsUpperBody), info.ChainIndex,
                       kRoles[u32(info.Role)]);
    }
    page.Print(line);
}

bool CGameEditorAnimClip::IsJointKindSelected(std::initializer_list<EPlugSkelJointRole> roles) const
{
    // Without a skeleton or its setup the roles are unknown, and the answer is false.
    const CPlugSkelSetup* const setup = GetSkel() ? GetSkel()->Setup.Get() : nullptr;
    return setup && std::ranges::any_of(State.SelectedJoints, [&](u32 joint) {
               return joint < setup->JointInfos.size() &&
                      std::ranges::find(roles, setup->JointInfos[joint].Role) != roles.end();
           });
}

// The first condition that holds decides the text, so the order is a ranking: a drag of the
// camera, a drag of joints, held keys, and last the general help. Shift during a drag therefore
// explains the drag and not how to add joints to the selection.
CFastString CGameEditorAnimClip::GetHelpLine() const
{
    using enum EPlugSkelJointRole;
    using EMode = CGameControlEdit::EMode;
    if (OrbitalCamera->IsDragging()) return "Rotate camera. ";
    if (!m_Gizmos || !State.Options.EditsPoses()) return {};
    const bool isShift = IsHeld("_LShift");
    if (m_Gizmos->Move.IsDragging()) {
        // This is asked before the root. If a limb end and the root are both selected, the user
        // still learns what Shift does.
        if (IsJointKindSelected({ Head, LimbEnd }))
            return isShift ? "Move selected joints, and don't rotate IKEnds. "
                           : "Move selected joints. Use $ff0Shift$fff for additional options. ";
        return IsJointKindSelected({ Root }) ? "Move selected joints. " : "";
    }
    if (m_Gizmos->Rotate.IsDragging()) {
        if (IsJointKindSelected({ LimbChain }))
            return isShift ? "Roll limbs, don't rotate IKEnds. "
                           : "Roll limbs, use $ff0Shift$fff for additional options. ";
        // The conversion to CFastString is needed because two plain C strings cannot be joined by
        // +.
        return CFastString("Rotate joint ") +
               (isShift               ? "around pitch. "
                : IsHeld("_LControl") ? "around roll. "
                                      : "around yaw. Use $ff0Shift$fff, $ff0Ctrl$fff for additional options. ");
    }
    const u32 hovered = GetHoveredJoint();
    // GetIkChainEnd returns the hovered joint itself just for the end of a chain, and this is the
    // kind of joint that can be locked.
    if (IsHeld("_Capital"))
        return hovered != kNothingPicked && GetSkel()->GetIkChainEnd(hovered) == hovered
                   ? "Lock joint with $ff0Left mouse button$fff (only on IKEnds)."
                   : "Move mouse over Lockable joints. ";
    if (isShift) return "Add joints to selection with $ff0Left mouse button$fff. ";
    if (IsHeld("_LMenu")) return "Rotate camera with $ff0Right mouse button$fff. Use $ff0Mouse wheel$fff to zoom. ";

    const EMode mode = m_Gizmos->GetMode();
    // If the pointer is on no joint, `hovered` is kNothingPicked, which is not in the selection.
    // The user is then told how to select.
    const bool isSelected = std::ranges::find(State.SelectedJoints, hovered) != State.SelectedJoints.end();
    CFastString line;
    if (!isSelected || mode == EMode::Select) {
        line = "Select joints with $ff0Left mouse button$fff. ";
    } else {
        // The left button is explained in the mode Move alone, while the right button rotates in
        // any mode that gets here.
        if (mode == EMode::Move) line = "Move selected joints with $ff0Left mouse button$fff. ";
        line += "Rotate selected joints with $ff0Right mouse button$fff. ";
    }
    return line + "Press $ff0X$fff to reset rotations. Use $ff0CapsLock$fff, $ff0Shift$fff, $ff0Alt$fff for additional "
                  "options. ";
}
