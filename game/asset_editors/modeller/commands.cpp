/*
 * Turns input events into modelling commands for CGameEditorModel and runs them later from a
 * queue. One constexpr table holds a row for each command, and the index of that row identifies
 * the command in the queue, in the rule check and in the engine's member list. OnInputEvent lets
 * the texture coordinate editor, the camera in freelook and EditPos3D take an event first;
 * QueueCommandsOf matches what is left against the table. RunCommands checks the rules again and
 * wraps commands that change the mesh or its texture coordinates in an undo step.
 */
#include "game/asset_editors/modeller/edit_pos3d.h"
#include "game/asset_editors/modeller/editor_model.h"
#include "game/asset_editors/modeller/editor_tex_coords.h"
#include "game/asset_editors/modeller/mesh_errors.h"
#include "game/cameras/editor_camera.h"
#include "input/clicks.h"
#include "input/held_inputs.h"
#include "input/port.h"
#include "plug/crystal/plug_crystal.h"

namespace {

using Model = CGameEditorModel;
using Op = CGameEditorModel::EOperation;

// When a command may run.
struct SCommandRule {
    enum ENeed { kNothing, kEditing, kFreelook, kIdleTexCoords };
    // The operation, the component mode and the need must all agree. `isFree` is true outside
    // freelook: kEditing and kIdleTexCoords demand it, kFreelook demands the opposite and kNothing
    // skips the test. kIdleTexCoords also refuses while the texture coordinate editor is busy, but
    // not when there is no such editor.
    bool Allows(const Model& model) const
    {
        const bool isFree = model.NavigationMode != Model::ENavigation::Freelook;
        // `%` binds tighter than `>>`, which binds tighter than `&`, so each mask is shifted down
        // to the tested bit: Operations = 8 with operation 3 gives 1. `% 32` keeps the shift count
        // legal, as shifting a 32-bit value by 32 or more is undefined.
        return (Operations >> u32(model.Operation) & 1) && (Modes >> model.ComponentMode % 32 & 1) &&
               (Need == kNothing || isFree == (Need != kFreelook)) &&
               (Need != kIdleTexCoords || !model.GameEditorTexCoords || !model.GameEditorTexCoords->IsBusy());
    }

    // The default ~0u has all bits set and so restricts nothing. An operation has to have a value
    // below 32 to own a bit, because its shift is not reduced like that of the mode.
    u32 Operations = ~0u, Modes = ~0u; // a bit for each operation and mode in which the command may run
    ENeed Need = kNothing;
};
// `<<` binds tighter than `|`, so this is the union of two single-bit masks.
constexpr u32 kLineModes = 1 << Model::kEdges | 1 << Model::kVerticesAndEdges;
// Leaves Need at kNothing, so these commands also run in freelook unless the camera or another
// handler takes the event first.
constexpr SCommandRule During(Op operation, u32 modes = ~0u) { return { 1u << u32(operation), modes }; }
// For mouse commands. The need kEditing keeps them out of freelook, where a double click has a
// different row in the table.
constexpr SCommandRule Clicking(Op operation) { return { 1u << u32(operation), ~0u, SCommandRule::kEditing }; }
constexpr SCommandRule kAlways, kInFreelook{ .Need = SCommandRule::kFreelook };
constexpr SCommandRule kIdle = During(Op::None), kIdleLines = During(Op::None, kLineModes);
constexpr SCommandRule kIdleEdges = During(Op::None, 1 << Model::kEdges);
constexpr SCommandRule kIdleFaces = During(Op::None, 1 << Model::kFaces), kIdleClick = Clicking(Op::None);
// Selecting faces and changing their texture coordinates wait until the texture coordinate editor
// is not busy. EditTexCoords_Stop uses During instead, so it can end the operation even then.
constexpr SCommandRule kUvs{ 1u << u32(Op::EditTexCoords), ~0u, SCommandRule::kIdleTexCoords };

// Conditions on the keys held together with the main one. A key and its absence have separate
// bits, so a row can demand the key, forbid it or, with neither bit, ignore it. OnInputEvent
// builds the matching mask of what is held.
enum EKeyCondition : u32 {
    kCtrl = 1,
    kNoCtrl = 2,
    kShift = 4,
    kNoShift = 8,
    kWithO = 16,
    kWithoutO = 32,
    kAnyCtrl = 64, // the command itself tests whether Ctrl is held
    kPlain = kNoCtrl | kNoShift
};
// These are compared with the value of an event, not with its input. They must not be zero, since
// a zero Value makes QueueCommandsOf look at Input instead.
enum class ETextEdit : u32 { Copy = 0x950000, Paste = 0x960000, Undo = 0x970000, Redo = 0x980000 };

// What triggers a command: an input, or an event value if Value is not zero. A default key has
// neither and matches no event, so its command runs only when something else queues it, such as
// the action of the same name.
struct SCommandKey {
    constexpr SCommandKey() = default;
    // Being consteval, this turns the name into an index into g_Inputs while compiling, so
    // matching an event needs no string comparison.
    consteval SCommandKey(const char* input, u32 conditions = 0)
        : Input(SInputName(input).IndexInInputs), Conditions(conditions)
    {
    }
    constexpr SCommandKey(ETextEdit edit, u32 conditions = 0) : Value(u32(edit)), Conditions(conditions) {}

    // Marks a key without an input. QueueCommandsOf tests for it before it indexes g_Inputs, where
    // this value would be far out of range.
    static constexpr u32 kNone = 0xFFFFFFFF;
    u32 Input = kNone, Value = 0, Conditions = 0;
};

// The undo stack to which `RunCommands` adds a step for the command: none, `m_Undo` or `m_UvUndo`.
enum EChanges : u32 { kNoMesh, kMesh, kMeshUvs };

// A row of the command table. Run is a plain function pointer, so the lambdas in the table cannot
// capture anything and have to reach all state through the model they are given.
struct SCommand {
    const char* Name;
    SCommandRule Rule;
    SCommandKey Key;
    EChanges Changes;
    void (*Run)(Model&);
};

} // namespace

// Ties the table to the engine's description of CGameEditorModel. It is a struct of static
// members, so the command lambdas and the member rows share one scope.
struct SModellerCommands {
    using Self = CGameEditorModel;
    using Whole = CGameEditorModel;
    static constexpr CMwClassInfo& ClassInfo = CGameEditorModel::ClassInfo;
    static SMwPartInfo PartInfo;

    // Only declared here, because its specialisation reads the names in kTable and so has to
    // follow the table's definition.
    template <class Numbers> struct SMembers;
    // The bound is left open and comes from the number of rows in the definition. The order of the
    // rows matters: when one event matches several commands, they are queued in this order.
    static const SCommand kTable[];
};

// clang-format off
constexpr SCommand SModellerCommands::kTable[] = {
    { "ComponentModeVertexAndEdge", kIdle, "_F1", kNoMesh, [](Model& m) { m.SetComponentMode(Model::kVerticesAndEdges); } },
    { "ComponentModeFace", kIdle, "_F2", kNoMesh, [](Model& m) { m.SetComponentMode(Model::kFaces); } },
    { "SimpleSelect", kIdleClick, "_MouseButLeft", kNoMesh, [](Model& m) { m.SimpleSelect(); } },
    { "FindFacesFromEdge", kIdleClick, "_MouseButRight", kNoMesh, [](Model& m) { m.FindFacesFromEdge(); } },
    { "QuickSelect", kIdleClick, "_MouseDoubleClick", kNoMesh, [](Model& m) { m.QuickSelect(m.SelectionMode); } },
    { "SetCursorToPickedVertex", kInFreelook, "_MouseDoubleClick", kNoMesh, [](Model& m) { m.SetCursorToPickedVertex(); } },
    { "CursorSnap", kAlways, { "_Numpad0", kPlain }, kNoMesh, [](Model& m) { m.SnapCursorToGrid(); } },
    { "InvertSel", kIdle, { "_I", kCtrl }, kNoMesh, [](Model& m) { m.InvertSelectionOfMode(); } },
    { "ShowHideHelpers", kIdle, { "_H", kNoCtrl }, kNoMesh, [](Model& m) { m.HelpersShown = !m.HelpersShown; } },
    { "CreateEdge_Start", kIdleLines, { "_D", kPlain }, kNoMesh, [](Model& m) { m.StartCreateEdge(); } },
    { "CreateEdge_Draw", During(Op::CreateEdge), "_D", kMesh, [](Model& m) { m.AddEdgeToCursor(); } },
    { "CreateEdge_Finish", During(Op::CreateEdge), "_Space", kMesh, [](Model& m) { m.AddEdgeToCursor(); m.EndCreateEdge(); } },
    { "CreateEdge_SelectVertex", Clicking(Op::CreateEdge), "_MouseButLeft", kNoMesh, [](Model& m) { m.SetCursorToPickedVertex(); } },
    { "CreateEdge_Cancel", During(Op::CreateEdge), "_Escape", kNoMesh, [](Model& m) { m.CancelCreateEdge(); } },
    { "DrawEdge_Start", kIdleLines, { "_B", kPlain }, kNoMesh, [](Model& m) { m.StartFromSelectedVertex(Op::DrawEdge); } },
    { "DrawEdge_SelectVertex", Clicking(Op::DrawEdge), "_MouseButLeft", kMesh, [](Model& m) { m.AddEdgeToPickedVertex(); } },
    { "DrawEdge_Cancel", During(Op::DrawEdge), "_Escape", kNoMesh, [](Model& m) { m.SetOperation(Op::None); } },
    { "CreateFaceFromSel", kIdleLines, "_F", kMesh, [](Model& m) { m.CreateFaceFromEdges(3, 4); } },
    { "Delete", kIdle, "_Delete", kMesh, [](Model& m) { m.Delete(); } },
    { "SwapFaceNormal", kIdle, { "_I", kNoCtrl }, kMesh, [](Model& m) { m.GetMesh().InvertFaces(m.GetSelectedFaces()); } },
    { "Move_Start", kIdle, { "_M", kPlain }, kNoMesh, [](Model& m) { m.StartMove(); } },
    { "Move_Finish", During(Op::Move), "_Space", kNoMesh, [](Model& m) { m.FinishTool(); } },
    { "Move_Cancel", During(Op::Move), "_Escape", kNoMesh, [](Model& m) { m.CancelTool(); } },
    { "SplitEdge2_Start", kIdle, { "_S", kPlain }, kNoMesh, [](Model& m) { m.StartSplitSelectedEdge(); } },
    { "SplitEdge2_Split", During(Op::SplitEdge2), "_Space", kMesh, [](Model& m) { m.SplitEdgeAtCursor(); } },
    { "SplitEdge2_Cancel", During(Op::SplitEdge2), "_Escape", kNoMesh, [](Model& m) { m.EndSplitAtCursor(); } },
    { "Extrude", kIdle, "_X", kMesh, [](Model& m) { m.Extrude(); } },
    { "MergePoints_Start", kIdleLines, { "_O", kPlain }, kNoMesh, [](Model& m) { m.StartFromSelectedVertex(Op::MergePoints); } },
    { "MergePoints_SelectVertex", Clicking(Op::MergePoints), "_MouseButLeft", kMesh, [](Model& m) { m.MergeWithPickedVertex(); } },
    { "MergePoints_Cancel", During(Op::MergePoints), "_Escape", kNoMesh, [](Model& m) { m.SetOperation(Op::None); } },
    { "SnapVertexsToGrid", kIdle, { "_Numpad0", kCtrl | kNoShift }, kMesh, [](Model& m) { m.SnapSelectionToGrid(); } },
    { "Rotate_Start", kIdle, "_R", kNoMesh, [](Model& m) { m.StartTransformBySteps(Op::Rotate); } },
    { "Rotate_SmallAngleXCw", During(Op::Rotate), { "_Numpad8", kNoShift }, kNoMesh, [](Model& m) { m.RotateStep(0, 1, false); } },
    { "Rotate_SmallAngleXCcw", During(Op::Rotate), { "_Numpad2", kNoShift }, kNoMesh, [](Model& m) { m.RotateStep(0, -1, false); } },
    { "Rotate_SmallAngleYCw", During(Op::Rotate), { "_Numpad4", kNoShift }, kNoMesh, [](Model& m) { m.RotateStep(1, 1, false); } },
    { "Rotate_SmallAngleYCcw", During(Op::Rotate), { "_Numpad6", kNoShift }, kNoMesh, [](Model& m) { m.RotateStep(1, -1, false); } },
    { "Rotate_SmallAngleZCw", During(Op::Rotate), { "_Numpad9", kNoShift }, kNoMesh, [](Model& m) { m.RotateStep(2, 1, false); } },
    { "Rotate_SmallAngleZCcw", During(Op::Rotate), { "_Numpad3", kNoShift }, kNoMesh, [](Model& m) { m.RotateStep(2, -1, false); } },
    { "Rotate_RightAngleXCw", During(Op::Rotate), { "_Numpad8", kShift }, kNoMesh, [](Model& m) { m.RotateStep(0, 1, true); } },
    { "Rotate_RightAngleXCcw", During(Op::Rotate), { "_Numpad2", kShift }, kNoMesh, [](Model& m) { m.RotateStep(0, -1, true); } },
    { "Rotate_RightAngleYCw", During(Op::Rotate), { "_Numpad4", kShift }, kNoMesh, [](Model& m) { m.RotateStep(1, 1, true); } },
    { "Rotate_RightAngleYCcw", During(Op::Rotate), { "_Numpad6", kShift }, kNoMesh, [](Model& m) { m.RotateStep(1, -1, true); } },
    { "Rotate_RightAngleZCw", During(Op::Rotate), { "_Numpad9", kShift }, kNoMesh, [](Model& m) { m.RotateStep(2, 1, true); } },
    { "Rotate_RightAngleZCcw", During(Op::Rotate), { "_Numpad3", kShift }, kNoMesh, [](Model& m) { m.RotateStep(2, -1, true); } },
    { "Rotate_Finish", During(Op::Rotate), "_Space", kNoMesh, [](Model& m) { m.FinishTool(); } },
    { "Rotate_Cancel", During(Op::Rotate), "_Escape", kNoMesh, [](Model& m) { m.CancelTool(); } },
    { "Scale_Start", kIdle, "_Z", kNoMesh, [](Model& m) { m.StartTransformBySteps(Op::Scale); } },
    { "Scale_SmallIncX", During(Op::Scale), { "_Numpad6", kNoShift }, kNoMesh, [](Model& m) { m.ScaleStep(0, Model::EScaleStep::Increase); } },
    { "Scale_SmallDecX", During(Op::Scale), { "_Numpad4", kNoShift }, kNoMesh, [](Model& m) { m.ScaleStep(0, Model::EScaleStep::Decrease); } },
    { "Scale_SmallIncY", During(Op::Scale), { "_Numpad9", kNoShift }, kNoMesh, [](Model& m) { m.ScaleStep(1, Model::EScaleStep::Increase); } },
    { "Scale_SmallDecY", During(Op::Scale), { "_Numpad3", kNoShift }, kNoMesh, [](Model& m) { m.ScaleStep(1, Model::EScaleStep::Decrease); } },
    { "Scale_SmallIncZ", During(Op::Scale), { "_Numpad8", kNoShift }, kNoMesh, [](Model& m) { m.ScaleStep(2, Model::EScaleStep::Increase); } },
    { "Scale_SmallDecZ", During(Op::Scale), { "_Numpad2", kNoShift }, kNoMesh, [](Model& m) { m.ScaleStep(2, Model::EScaleStep::Decrease); } },
    { "Scale_SmallIncAll", During(Op::Scale), { "_Numpad7", kNoShift }, kNoMesh, [](Model& m) { m.ScaleStep(3, Model::EScaleStep::Increase); } },
    { "Scale_SmallDecAll", During(Op::Scale), { "_Numpad1", kNoShift }, kNoMesh, [](Model& m) { m.ScaleStep(3, Model::EScaleStep::Decrease); } },
    { "Scale_DoubleX", During(Op::Scale), { "_Numpad6", kShift }, kNoMesh, [](Model& m) { m.ScaleStep(0, Model::EScaleStep::Double); } },
    { "Scale_HalfX", During(Op::Scale), { "_Numpad4", kShift }, kNoMesh, [](Model& m) { m.ScaleStep(0, Model::EScaleStep::Halve); } },
    { "Scale_DoubleY", During(Op::Scale), { "_Numpad9", kShift }, kNoMesh, [](Model& m) { m.ScaleStep(1, Model::EScaleStep::Double); } },
    { "Scale_HalfY", During(Op::Scale), { "_Numpad3", kShift }, kNoMesh, [](Model& m) { m.ScaleStep(1, Model::EScaleStep::Halve); } },
    { "Scale_DoubleZ", During(Op::Scale), { "_Numpad8", kShift }, kNoMesh, [](Model& m) { m.ScaleStep(2, Model::EScaleStep::Double); } },
    { "Scale_HalfZ", During(Op::Scale), { "_Numpad2", kShift }, kNoMesh, [](Model& m) { m.ScaleStep(2, Model::EScaleStep::Halve); } },
    { "Scale_DoubleAll", During(Op::Scale), { "_Numpad7", kShift }, kNoMesh, [](Model& m) { m.ScaleStep(3, Model::EScaleStep::Double); } },
    { "Scale_HalfAll", During(Op::Scale), { "_Numpad1", kShift }, kNoMesh, [](Model& m) { m.ScaleStep(3, Model::EScaleStep::Halve); } },
    { "Scale_Finish", During(Op::Scale), "_Space", kNoMesh, [](Model& m) { m.FinishTool(); } },
    { "Scale_Cancel", During(Op::Scale), "_Escape", kNoMesh, [](Model& m) { m.CancelTool(); } },
    { "Symetric", kIdle, {}, kMesh, [](Model& m) { m.AddMirroredFaces(); } },
    { "SnapAllEpsilon", kIdle, { "_Numpad0", kCtrl | kShift }, kMesh, [](Model& m) { m.SnapNearGrid(m.GetMesh().Vertices.GetAll()); } },
    { "WeldFaces", kIdleFaces, { "_W", kCtrl | kShift }, kMesh, [](Model& m) { m.GetMesh().WeldFaces(m.GetSelectedFaces(), m.WeldDist); } },
    { "SeparateFaces", kIdleFaces, { "_S", kCtrl | kShift }, kMesh, [](Model& m) { m.GetMesh().SeparateFaces(m.GetSelectedFaces()); } },
    { "SwitchSmooth", kIdle, { "_C", kPlain }, kMesh, [](Model& m) { m.SwitchSmooth(); } },
    { "QuadsToTriangles", kIdle, {}, kMesh, [](Model& m) { m.ReplaceFaces(&CCrystal::QuadsToTriangles); } },
    { "TrianglesToQuads", kIdle, {}, kMesh, [](Model& m) { m.ReplaceFaces(&CCrystal::TrianglesToQuads); } },
    { "EditTexCoords_Start", kIdleFaces, "_U", kNoMesh, [](Model& m) { m.StartEditTexCoords(); } },
    { "EditTexCoords_Select", kUvs, { "_MouseButLeft", kWithoutO }, kNoMesh, [](Model& m) { m.SimpleSelect(); m.ShowTexCoords(); } },
    { "EditTexCoords_QuickSelect", kUvs, { "_MouseDoubleClick", kWithoutO }, kNoMesh, [](Model& m) { m.QuickSelect(EMeshGrowth::Material); m.ShowTexCoords(); } },
    { "EditTexCoords_CopyMaterialAndUvs", kUvs, { "_MouseButLeft", kWithO }, kMeshUvs, [](Model& m) { m.CopyMaterialAndUvsToPickedFace(); } },
    { "EditTexCoords_RotateUvsCw", kUvs, "_L", kMeshUvs, [](Model& m) { m.RotateUvs(-1); } },
    { "EditTexCoords_RotateUvsCcw", kUvs, "_M", kMeshUvs, [](Model& m) { m.RotateUvs(1); } },
    { "EditTexCoords_HackPrevMaterial", kUvs, "_NumpadAdd", kMeshUvs, [](Model& m) { m.StepMaterial(-1); } },
    { "EditTexCoords_HackNextMaterial", kUvs, "_NumpadSubstract", kMeshUvs, [](Model& m) { m.StepMaterial(1); } },
    { "EditTexCoords_Undo", kUvs, ETextEdit::Undo, kNoMesh, [](Model& m) { m.Undo(m.m_UvUndo); } },
    { "EditTexCoords_Redo", kUvs, ETextEdit::Redo, kNoMesh, [](Model& m) { m.Redo(m.m_UvUndo); } },
    { "EditTexCoords_Stop", During(Op::EditTexCoords), "_Escape", kNoMesh, [](Model& m) { m.StopEditTexCoords(); } },
    { "Exit", kIdle, { "_Escape", kShift }, kNoMesh, [](Model& m) { m.m_IsExitRequested = true; } },
    { "Copy", kIdle, ETextEdit::Copy, kNoMesh, [](Model& m) { m.Copy(); } },
    { "Paste", kIdle, ETextEdit::Paste, kMesh, [](Model& m) { m.Paste(); } },
    { "Undo", kIdle, { ETextEdit::Undo, kNoShift }, kNoMesh, [](Model& m) { m.Undo(m.m_Undo); } },
    { "Redo", kIdle, { ETextEdit::Redo, kNoShift }, kNoMesh, [](Model& m) { m.Redo(m.m_Undo); } },
    { "SelectGroup1", kIdle, { "_1", kAnyCtrl }, kNoMesh, [](Model& m) { m.SelectOrFillGroup(1); } },
    { "SelectGroup2", kIdle, { "_2", kAnyCtrl }, kNoMesh, [](Model& m) { m.SelectOrFillGroup(2); } },
    { "SelectGroup3", kIdle, { "_3", kAnyCtrl }, kNoMesh, [](Model& m) { m.SelectOrFillGroup(3); } },
    { "SelectGroup4", kIdle, { "_4", kAnyCtrl }, kNoMesh, [](Model& m) { m.SelectOrFillGroup(4); } },
    { "SelectGroup5", kIdle, { "_5", kAnyCtrl }, kNoMesh, [](Model& m) { m.SelectOrFillGroup(5); } },
    { "SelectGroup6", kIdle, { "_6", kAnyCtrl }, kNoMesh, [](Model& m) { m.SelectOrFillGroup(6); } },
    { "SelectGroup7", kIdle, { "_7", kAnyCtrl }, kNoMesh, [](Model& m) { m.SelectOrFillGroup(7); } },
    { "SelectGroup8", kIdle, { "_8", kAnyCtrl }, kNoMesh, [](Model& m) { m.SelectOrFillGroup(8); } },
    { "SelectGroup9", kIdle, { "_9", kAnyCtrl }, kNoMesh, [](Model& m) { m.SelectOrFillGroup(9); } },
    { "ShowHideVertexNormals", kAlways, {}, kNoMesh, [](Model& m) { m.ShowVertexNormals = !m.ShowVertexNormals; } },
    { "SnapObjectToGrid", kIdle, {}, kNoMesh, [](Model&) {} },
    { "AlignVertex", kIdle, {}, kMesh, [](Model& m) { m.MoveToAlignTarget(false); } },
    { "AlignObject", kIdle, {}, kMesh, [](Model& m) { m.MoveToAlignTarget(true); } },
    { "SetAlignVertex", kIdle, {}, kNoMesh, [](Model& m) { m.AlignTarget = m.GetCursor(); } },
    { "SetPivotFromCursor", kIdle, {}, kNoMesh, [](Model& m) { m.m_UserPivot = m.GetCursor(); } },
    { "SetPivotFromObject", kIdle, {}, kNoMesh, [](Model& m) { m.m_UserPivot = m.m_SelectionPivot; } },
    { "CreatePortal", kIdle, {}, kMesh, [](Model& m) { m.TogglePortalOfFaces(); } },
    { "DeleteIsolatedVertexs", kIdle, {}, kMesh, [](Model& m) { m.GetMesh().DeleteUnusedVertices(); } },
    { "CheckErrors", kIdle, { "_E", kCtrl | kShift }, kNoMesh, [](Model& m) { CheckMeshErrors(m.GetMesh()); } },
    { "CreateQuadFromSel", kIdleEdges, {}, kMesh, [](Model& m) { m.CreateFaceFromEdges(4, 4); } },
    { "CreateTriangleFromSel", kIdleEdges, {}, kMesh, [](Model& m) { m.CreateFaceFromEdges(3, 3); } },
    { "ComponentModeVertex", kIdle, {}, kNoMesh, [](Model& m) { m.SetComponentMode(Model::kVertices); } },
    { "ComponentModeEdge", kIdle, {}, kNoMesh, [](Model& m) { m.SetComponentMode(Model::kEdges); } },
    { "CursorOnPivot", kAlways, {}, kNoMesh, [](Model& m) { m.EditPos3D->SetPosition(m.m_SelectionPivot, false); } },
    { "SplitEdge_Start", kIdleLines, {}, kNoMesh, [](Model& m) { m.SetOperation(Op::SplitEdge); } },
    { "SplitEdge_Split", During(Op::SplitEdge), {}, kMesh, [](Model& m) { m.SplitEdge(); } },
    { "SplitEdge_Cancel", During(Op::SplitEdge), {}, kNoMesh, [](Model& m) { m.SetOperation(Op::None); } },
};
// kCommandCount bounds the index check, the matching loop and the generated members. Adding or
// removing a row without changing it stops the build here, before any of them could read past the
// table or miss a row.
static_assert(std::size(SModellerCommands::kTable) == CGameEditorModel::kCommandCount);

// The commands are also members of the modeller, so that controls and tools can run them.
template <u32... Index> struct SModellerCommands::SMembers<std::integer_sequence<u32, Index...>> {
    // Each index gets its own instance, because the engine calls a plain function that is not told
    // which action was chosen. The arguments are ignored.
    template <u32 Command> static int Queue(CMwNod& nod, std::span<const SMwArgValue>)
    {
        // Does not test the rule: RunCommands does so for every queued index, so a command called
        // at the wrong moment is skipped there. The cast relies on `nod` being a CGameEditorModel.
        static_cast<CGameEditorModel&>(nod).QueueCommand(Command);
        return 0;
    }
    // The pack expands to one action per command in table order, followed by two ordinary members.
    // Renaming a row in kTable therefore also renames the action that controls and tools see.
    static constexpr std::initializer_list<SMwMemberInfo> kRows = {
        { .Owner = &ClassInfo, .Name = kTable[Index].Name, .Type = EMwParam::Action, .Access = kWrite, .Call = { Queue<Index> } }...,
        NODE(GameEditorTexCoords, CGameEditorTexCoords, .Access = kRead),
        FIELD(CurrentErrorMessage),
    };
};
// make_integer_sequence yields the indices 0 to kCommandCount - 1. Its element type must be u32 to
// match the specialisation of SMembers.
MW_PART_TABLE(SModellerCommands, [](CGameEditorModel& model) { return &model; }) = {
    102, SModellerCommands::SMembers<std::make_integer_sequence<u32, CGameEditorModel::kCommandCount>>::kRows
};
// clang-format on

bool CGameEditorModel::IsCommandAllowed(u32 index) const
{
    // The range test comes first and short-circuits, so an index outside the table gives false
    // instead of reading beyond it.
    return index < kCommandCount && SModellerCommands::kTable[index].Rule.Allows(*this);
}

// Runs the queued commands. Commands that are queued meanwhile are dropped.
void CGameEditorModel::RunCommands()
{
    // Loops over a copy, because a command may queue another one, and growing m_Queue would
    // invalidate the iterators of a loop over it.
    for (const u32 index : std::vector(m_Queue)) {
        // The rule held when a key press was queued, but a command that ran earlier in this loop
        // may have changed the operation or mode since. Actions queued through the member table
        // are tested here for the first time.
        if (!IsCommandAllowed(index)) continue;
        const SCommand& command = SModellerCommands::kTable[index];
        // Undo and redo are marked kNoMesh in the table although they change the mesh: run through
        // Edit, they would add a step to the very stack they are moving through.
        if (command.Changes == kNoMesh)
            command.Run(*this);
        else
            Edit(command.Changes == kMesh ? m_Undo : m_UvUndo, [&] { command.Run(*this); });
    }
    // Clearing after the loop, not before it, is what drops the commands queued while it ran.
    m_Queue.clear();
}

bool CGameEditorModel::OnInputEvent(const SInputValue& event)
{
    // The code below uses EditPos3D without further tests, so without it no event is handled and
    // the navigation mode stays as it was.
    if (!EditPos3D) return false;
    // The pointer position is stored before any handler can take the event, so picking stays
    // current even when the texture coordinate editor or the camera uses the movement. The event
    // is then passed on as usual.
    if (event.Input == Input("_MouseX") || event.Input == Input("_MouseY")) {
        // Positions within 0.00001 of the border count as on it. A place of 0.999995 becomes
        // exactly 1 and so fails the strict test for IsEnable below, while 0.5 is stored
        // unchanged.
        constexpr float kEdge = 1 - 1e-5f;
        const float place = event.BitsAsReal();
        CHmsPicker::SPick& pick = Picker->Result;
        (event.Input == Input("_MouseX") ? pick.InputPos.x : pick.InputPos.y) = place > kEdge    ? 1
                                                                                : place < -kEdge ? -1
                                                                                                 : place;
        // Both axes are tested although the event changed one of them: a pointer at the left
        // border must stay disabled when it moves vertically.
        pick.IsEnable = std::fabs(pick.InputPos.x) < 1 && std::fabs(pick.InputPos.y) < 1;
    }
    // Comes before the navigation mode is worked out, so an event taken here leaves NavigationMode
    // unchanged until a later event gets through.
    if (GameEditorTexCoords && GameEditorTexCoords->OnInputEvent(event)) return true;

    // The mode follows the left Alt key and is worked out anew for each event that gets here,
    // whichever input the event is about.
    const ENavigation navigation = IsInputHeld(Input("_LMenu")) ? ENavigation::Freelook : ENavigation::Edit3d;
    // exchange stores the new mode and returns the old one, so this branch runs once per change.
    // The side that loses control lets go of its keys or buttons, as their release may no longer
    // reach it. The event that brings the change skips the camera and goes on to EditPos3D.
    if (std::exchange(NavigationMode, navigation) != navigation) {
        if (navigation == ENavigation::Freelook)
            EditPos3D->ReleaseKeys();
        else
            ReleaseCameraButtons();
    } else if (navigation == ENavigation::Freelook && ControlCameraOrbital->OnInputEvent(event)) {
        return true;
    }
    if (EditPos3D->OnInputEvent(event)) return true;

    // Holds exactly one bit of each pair, plus kAnyCtrl. With only Ctrl down it is 1 + 8 + 32 + 64
    // = 105. A row with kCtrl then matches; kCtrl | kShift lacks bit 4, and kPlain lacks bit 2, so
    // neither of those does.
    const u32 held = (IsInputHeld(Input("_LControl")) ? kCtrl : kNoCtrl) |
                     (IsInputHeld(Input("_LShift")) ? kShift : kNoShift) |
                     (IsInputHeld(Input("_O")) ? kWithO : kWithoutO) | kAnyCtrl;
    // A double click that queues no command counts as a click.
    if (!QueueCommandsOf(event, held) && event.Input == Input("_MouseDoubleClick"))
        QueueCommandsOf(AsSingleClick(event), held);
    // Queuing a command does not count as taking the event. True is returned only when the texture
    // coordinate editor, the camera or EditPos3D took it.
    return false;
}

// Letter keys are named by an underscore and one character. "_1" fails because '1' sorts before
// 'A', and "_F1" because it has three characters, so digits and function keys are not letters
// here. The input of the event must not be null.
static bool IsLetter(const SInputValue& event)
{
    const CFastString& name = event.Input->Name;
    return IsKey(event.Input) && name.size() == 2 && name[1] >= 'A';
}

// Queues every command whose key, conditions and rule fit the event, and returns whether the queue
// grew. OnInputEvent uses the result to decide whether a double click should be tried again as a
// single one.
bool CGameEditorModel::QueueCommandsOf(const SInputValue& event, u32 held)
{
    const size_t before = m_Queue.size();
    for (u32 index = 0; index < kCommandCount; ++index) {
        const SCommandKey& key = SModellerCommands::kTable[index].Key;
        // A row with a Value looks at the event's value alone. Other rows need their own input
        // with a value other than zero, so letting go of a key, which reports zero, triggers
        // nothing.
        const bool isPressed =
            key.Value ? event.Value == key.Value
                      : key.Input != SCommandKey::kNone && event.Input == &g_Inputs[key.Input] && event.Value != 0;
        // With Ctrl held, a letter stands for another command, such as undo.
        const bool isOther = IsLetter(event) && (held & kCtrl) && !(key.Conditions & (kCtrl | kAnyCtrl));
        // `Conditions & ~held` leaves the demanded bits that are not held, so zero means all are
        // met. The rule is tested before anything has run: pressing D while idle queues
        // CreateEdge_Start but not CreateEdge_Draw, as the operation is still None. `isOther`
        // keeps Ctrl+X from extruding, although that row has no conditions.
        if (isPressed && !isOther && (key.Conditions & ~held) == 0 && IsCommandAllowed(index)) QueueCommand(index);
    }
    return m_Queue.size() != before;
}
