/*
 * Turns the user's input into edits of one SDecalLayer at a time. Key presses, wheel turns and
 * brush clicks append an EAction to m_Queue; UpdateFrame later runs the queue through s_Actions,
 * switches the mode, moves the brush and synchronises the drawing. A session begins with Enter,
 * which calls Leave first, so SetDecalSet has to follow it. Leave ends the session and hands the
 * set back. m_RequestedMode is what the user chose, m_FrameMode what counts in this frame and
 * EditionMode what has been entered, so they can differ while a key is held.
 */
#include "game/map_editor/decals/editor_decals.h"

#include "core/members/member_tags.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/decals/bitmap_floor.h"
#include "game/map_editor/decals/templates.h"
#include "input/keys.h"
#include "input/port.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/visuals/visual_3d.h"
#include "scene/decals/decals_manager.h"
#include "scene/scene.h"

// clang-format off
#define QUEUES(name) ROW(name, EMwParam::Action, .Access = kWrite, .Call = ActionOf<&Self::Queue<EAction::name>>(&Self::Queue<EAction::name>))

// A member made with QUEUES appends its action as a key does, so it takes effect in the next
// UpdateFrame and must still pass the IsEnabled test of its row in s_Actions. The TempEditionMode
// actions have no member here: they set the mode of a single frame, and QueueHeldModes repeats
// them while the key is down.
MW_CLASS_TABLE(CGameCtnEditorDecals) = {
    .ClassId = 0x0311A000,
    .Factory = MwNew<CGameCtnEditorDecals>,
    .Members = {
        NODE(BrushPlace, CGameCtnDecalsBrush, .Access = kReadWrite | kRefusesNull),
        NODE(BrushModify, CGameCtnDecalsBrush, .Access = kReadWrite | kRefusesNull),
        FIELD(EffectFlickerFrequency),
        FIELD(ShowHelpers),
        VALUE(u32, NbDecals, .Access = kRead, GET(GetNbDecals)),
        VALUE(u32, NbDecalsInBrush, .Access = kRead, GET(GetNbDecalsInBrush)),
        FIELD(EditionMode, .Access = kRead),
        VALUE(CGameCtnChallenge*, MergeFromChallenge, .Access = kWrite, SET(MergeDecals)),
        ACTION(BitmapDecalSetFlipX),
        ACTION(SnapOnLandscape),
        NODE(DecalsMgr, CSceneDecalsManager, .Access = kRead),
        NODE(Scene, CScene),
        ACTION(Undo_Clear),
        FIELD(UVDistMax),
        ACTION(BitmapDecalSetRemoveTooCloseDecals),
        ACTION(BitmapDecalSetRemoveInvalidDecals),
        ACTION(BitmapDecalSetRemoveInvalidDecalsAllSets),
        NODE(Bitmap, CPlugBitmap, SET(SetBitmap)),
        FIELD(BitmapDecalSet, .Access = kRead),
        FIELD(TestDensity, SET(SetTestDensity)),
        FIELD(Density, .Min = 0, .Max = 1, SET(SetDensity)),
        QUEUES(BrushSizeInc),
        QUEUES(BrushSizeDec),
        QUEUES(BrushRollInc),
        QUEUES(BrushRollDec),
        QUEUES(BrushOpacityInc),
        QUEUES(BrushOpacityDec),
        QUEUES(BrushThicknessInc),
        QUEUES(BrushThicknessDec),
        QUEUES(BrushModelOrAtlasInc),
        QUEUES(BrushModelOrAtlasPrev),
        QUEUES(DecalFillZone),
        QUEUES(BrushReset),
        QUEUES(BrushApply),
        QUEUES(BrushPickSimple),
        QUEUES(BrushPickMulti),
        QUEUES(EditionModeModify),
        QUEUES(EditionModePlace),
        QUEUES(DecalBoxesShowHide),
        QUEUES(DecalSnapOnOff),
        QUEUES(BrushSwitchProj),
        QUEUES(BrushFlipU),
        QUEUES(Undo_Rewind),
        QUEUES(Undo_Forward),
        QUEUES(BitmapDecalSetAdd),
        QUEUES(BitmapDecalSetRemove),
        QUEUES(BitmapDecalSetNext),
        QUEUES(BitmapDecalSetPrev),
        QUEUES(BitmapDecalSetDuplicate),
        QUEUES(BitmapEditionPlaneShowHide),
        QUEUES(BitmapSave),
        QUEUES(BitmapCellGridShowHide),
        QUEUES(SceneBitmapsDecals_Create),
        QUEUES(SceneBitmapsDecals_Destroy),
    },
};
// clang-format on

CGameCtnEditorDecals::CGameCtnEditorDecals()
    : BrushPlace(new CGameCtnDecalsBrush(this)), BrushModify(new CGameCtnDecalsBrush(this))
{
}
// Defined here because the header only declares CBitmapFloor and SDecalTemplate, and destroying
// the members that own them needs the complete types.
CGameCtnEditorDecals::~CGameCtnEditorDecals() = default;

u32 CGameCtnEditorDecals::GetNbDecals() const { return m_DecalSet ? u32(m_DecalSet->GetBitmapDecals().size()) : 0; }
u32 CGameCtnEditorDecals::GetNbDecalsInBrush() const
{
    return m_BrushSet ? u32(m_BrushSet->GetBitmapDecals().size()) : 0;
}

// Entering and leaving the editor, a set of decals, and a mode.

void CGameCtnEditorDecals::Enter(SContext context)
{
    // Ends a session that may still be open, so that its set gets its group back before the scene
    // and the view are replaced.
    Leave();
    Scene = context.Scene;
    DecalsMgr = Scene ? Scene->GetManager<CSceneDecalsManager>() : nullptr;
    m_View = context.View;
    m_Models = std::move(context.Models);
    m_ModelFolder = std::move(context.ModelFolder);
    m_OnPicked = std::move(context.OnPicked);
    BrushPlace->ResetAll();
    BrushModify->ResetAll();
    // The editor object can serve several sessions. Settings changed through the members go back
    // to the values with which the header declares them.
    EffectFlickerFrequency = 500;
    UVDistMax = 0.02f;
    ShowHelpers = IsDirty = false;
    m_TemplateIndex = 0;
    m_RequestedMode = EMode::Place;
    CPlugVisual3D::FreeTriangleTrees();
}

// Finishes the work on the former set, then starts with the new one and an empty history. A null
// set leaves the editor in the mode None.
void CGameCtnEditorDecals::SetDecalSet(SDecalLayer* set)
{
    // Must come first, while m_DecalSet and m_ModifyIndex still name the decal that the brush is
    // changing. Otherwise a change made since the last frame would be lost.
    WriteBrushOverDecal();
    if (m_DecalSet) {
        ShowModified(true);
        m_DecalSet->SetDrawsPlaced(true);
        m_DecalSet->SetGroup(m_FormerGroup);
    }
    // SetEditionMode below calls WriteBrushOverDecal again if it leaves Modify, by then with the
    // new set. The index must be gone, as it counted in the former set.
    m_ModifyIndex = -1;
    // The stored steps hold indices and decals of the former set and would not fit the new one.
    Undo_Clear();
    m_DecalSet = set;
    if (set) {
        m_FormerGroup = set->GetGroup();
        set->SetGroup(SDecalLayer::Dynamic);
    }
    // m_RequestedMode is left alone. If the user had chosen Modify, the next EditSet finds that
    // m_FrameMode differs from Place and enters Modify again.
    SetEditionMode(set ? EMode::Place : EMode::None);
    // Records the decals that the set has now, as the state to which undo can return after the
    // first edit.
    PushUndoState();
}

// Can be called when no session is open, as Enter does the first time; hence the test of
// DecalsMgr.
void CGameCtnEditorDecals::Leave()
{
    DestroyPlane();
    SetDecalSet(nullptr);
    m_Queue.clear();
    m_Models.clear();
    m_Templates.clear();
    Bitmap = {};
    m_BitmapDecals = {};
    // Has to run after SetDecalSet, which may have shown a hidden decal again, and before the
    // manager is forgotten. Otherwise the scene would keep showing the former state.
    if (DecalsMgr) DecalsMgr->DrawSync();
    CPlugVisual3D::FreeTriangleTrees();
    DecalsMgr = {};
    Scene = {};
    m_View = {};
    // Also destroys whatever the callback has captured.
    m_OnPicked = {};
}

// Closes the former mode and opens the new one. m_ModifyIndex is kept on purpose: when X is held
// for a moment while a decal is being modified, the same decal is still chosen afterwards.
void CGameCtnEditorDecals::SetEditionMode(EMode mode)
{
    if (EditionMode == EMode::Place) ReleaseBrushSet();
    if (EditionMode == EMode::Modify) {
        WriteBrushOverDecal();
        // The mode may end in the half of the blinking in which the decal is hidden, and EditSet
        // calls ShowModified in no other mode.
        ShowModified(true);
    }
    m_Selection.clear();
    EditionMode = mode;
    if (mode == EMode::Place) CreateBrushSet();
}

// Work in each frame.

void CGameCtnEditorDecals::UpdateFrame(u32 timeMs, const SSceneHelperDrawSet* helpers)
{
    // The set can be changed from outside between two frames. Indices of decals that are gone must
    // be dropped before an action uses them.
    ForgetMissingDecals();
    // Copied before the actions run. RequestMode therefore changes the mode one frame later,
    // whereas HoldMode writes m_FrameMode itself and counts at once.
    m_FrameMode = m_RequestedMode;
    QueueHeldModes();
    // Runs before EditSet, so a click acts with the brush place and the selection of the previous
    // frame.
    RunActions();
    if (m_DecalSet) EditSet(timeMs);
    if (!DecalsMgr) return;
    UpdateDensity();
    // Comes after all edits of this frame, so that they become visible without a delay.
    DecalsMgr->DrawSync();
    if (helpers) DrawHelpers(*helpers);
}

void CGameCtnEditorDecals::EditSet(u32 timeMs)
{
    if (m_FrameMode != EditionMode) SetEditionMode(m_FrameMode);
    PositionBrush();
    UpdateSelection();
    if (EditionMode == EMode::Place) UpdateBrushSet();
    if (EditionMode != EMode::Modify) return;
    // Repeated in each frame, so a change of any brush setting reaches the decal without a call of
    // its own.
    WriteBrushOverDecal();
    // With 500, the decal is hidden from 0 to 249 ms and visible from 250 to 499; at 600 ms the
    // remainder is 100, so it is hidden again. Zero turns the blinking off and must be tested
    // first, because the remainder of a division by zero is undefined.
    const bool isHidden = EffectFlickerFrequency != 0 && timeMs % EffectFlickerFrequency < EffectFlickerFrequency / 2;
    ShowModified(!isHidden || m_ModifyIndex < 0);
}

// Actions and their keys.

struct CGameCtnEditorDecals::SActionRow {
    void (CGameCtnEditorDecals::*Run)();
    // Tested right before Run, not when the action is queued. An earlier action of the same frame
    // can therefore change the answer.
    bool (CGameCtnEditorDecals::*IsEnabled)() const = &CGameCtnEditorDecals::Always;
};
// Indexed by the value of the EAction: BrushReset is 11 and finds ResetBrushSize in row 11. A row
// that is missing or misplaced shifts all rows after it.
constinit const CGameCtnEditorDecals::SActionRow CGameCtnEditorDecals::s_Actions[] = {
    { &Self::StepSize<1> },
    { &Self::StepSize<-1> },
    { &Self::StepBrush<&CGameCtnDecalsBrush::StepRoll, 1>, &Self::IsPlacingOrModifying },
    { &Self::StepBrush<&CGameCtnDecalsBrush::StepRoll, -1>, &Self::IsPlacingOrModifying },
    { &Self::StepOpacity<1>, &Self::IsPlacingOrModifying },
    { &Self::StepOpacity<-1>, &Self::IsPlacingOrModifying },
    { &Self::StepBrush<&CGameCtnDecalsBrush::StepThickness, 1>, &Self::IsPlacingOrModifying },
    { &Self::StepBrush<&CGameCtnDecalsBrush::StepThickness, -1>, &Self::IsPlacingOrModifying },
    { &Self::StepTemplate<true>, &Self::IsPlacingOrModifying },
    { &Self::StepTemplate<false>, &Self::IsPlacingOrModifying },
    { &Self::FillZone },
    { &Self::ResetBrushSize },
    { &Self::Apply, &Self::IsInApplyMode },
    { &Self::PickSimple, &Self::IsPickingOne },
    { &Self::PickMulti, &Self::IsPickingMany },
    { &Self::RequestMode<EMode::Modify> },
    { &Self::RequestMode<EMode::Place> },
    { &Self::Toggle<&Self::ShowHelpers> },
    { &Self::SwitchSnap },
    { &Self::SwitchProjectionDirection },
    { &Self::FlipBrush },
    { &Self::StepHistory<-1> },
    { &Self::StepHistory<1> },
    { &Self::InsertBitmapSet<false>, &Self::IsBitmapFloorShown },
    { &Self::RemoveBitmapSet, &Self::IsBitmapFloorShown },
    { &Self::StepBitmapSet<1>, &Self::IsBitmapFloorShown },
    { &Self::StepBitmapSet<-1>, &Self::IsBitmapFloorShown },
    { &Self::InsertBitmapSet<true>, &Self::IsBitmapFloorShown },
    { &Self::CreateOrDestroyPlane, &Self::HasBitmap },
    { &Self::SaveBitmap, &Self::HasBitmap },
    { &Self::Toggle<&Self::m_IsCellGridShown>, &Self::HasBitmap },
    { &Self::ShowSceneBitmapsDecals },
    { &Self::HideSceneBitmapsDecals },
    { &Self::HoldMode<EMode::Delete> },
    { &Self::HoldMode<EMode::PickSimple> },
    { &Self::HoldMode<EMode::PickMulti> },
};

void CGameCtnEditorDecals::RunActions()
{
    // Takes the queue out of the member first. An action that queues another one then cannot
    // disturb this loop, and the new one waits for the next frame.
    for (const EAction action : std::exchange(m_Queue, {})) {
        const SActionRow& row = s_Actions[u32(action)];
        if ((this->*row.IsEnabled)()) (this->*row.Run)();
    }
}

bool CGameCtnEditorDecals::IsDown(u32 key) const { return m_View.InputPort && m_View.InputPort->IsKeyDown(key); }

void CGameCtnEditorDecals::QueueHeldModes()
{
    // HoldMode overwrites m_FrameMode, so the last row wins: with X and C held together the mode
    // is PickMulti.
    constexpr std::pair<u32, EAction> kKeys[] = { { SInputKey("X"), EAction::TempEditionModeDelete },
                                                  { SInputKey("G"), EAction::TempEditionModePickSimple },
                                                  { SInputKey("C"), EAction::TempEditionModePickMulti } };
    for (const auto& [key, action] : kKeys)
        if (IsDown(key)) QueueAction(action);
}

namespace {

enum EModifier : u32 { kControl = 1, kShift = 2, kAlt = 4 };

struct SWheelRow {
    u32 Modifiers; // exactly these modifier keys must be held
    // False for the size alone, because StepSize also serves the eraser in the modes Delete and
    // PickMulti.
    bool NeedsPlacingOrModifying;
    CGameCtnEditorDecals::EAction Forward, Backward;
};
using enum CGameCtnEditorDecals::EAction;
// No two rows have the same Modifiers, so a turn of the wheel queues one action at most. Control
// with Alt matches no row.
constexpr SWheelRow kWheel[] = {
    { kControl, false, BrushSizeInc, BrushSizeDec },
    { kShift, true, BrushRollInc, BrushRollDec },
    { kControl | kShift, true, BrushOpacityInc, BrushOpacityDec },
    { kAlt, true, BrushThicknessInc, BrushThicknessDec },
    { 0, true, BrushModelOrAtlasInc, BrushModelOrAtlasPrev },
};

} // namespace

struct CGameCtnEditorDecals::SKeyRow {
    u32 Key;
    EAction Action;
    u32 Modifier = 0; // the modifier key that must be held
    bool (CGameCtnEditorDecals::*IsPossible)() const = &CGameCtnEditorDecals::Always;

    // Returns whether the row's key counts while the modifier keys `held` are down. Modifier must be among them, but no
    // further Control or Alt key. Keys with numbers from kKeyCount on already include their modifier keys, such as
    // Ctrl+Z.
    bool IsMeant(u32 held) const
    {
        // Shift is left out on purpose. With Control and Shift held, the Control row of ADD finds
        // nothing further and counts, while the Shift row finds Control and does not.
        const u32 further = Key < kKeyCount ? held & ~Modifier & (kControl | kAlt) : 0;
        return (held & Modifier) == Modifier && further == 0;
    }
};
// OnInputEvent does not stop at the first match. Rows that share a key, such as the two of ADD,
// must therefore exclude each other by their modifiers.
constinit const CGameCtnEditorDecals::SKeyRow CGameCtnEditorDecals::s_Keys[] = {
    { SInputKey("K"), DecalFillZone },
    { SInputKey("Q"), BrushReset },
    { SInputKey("O"), EditionModeModify },
    { SInputKey("P"), EditionModePlace },
    { SInputKey("H"), DecalBoxesShowHide },
    { SInputKey("NUMPAD0"), DecalSnapOnOff },
    { SInputKey("V"), BrushSwitchProj },
    { SInputKey("F"), BrushFlipU },
    { 151, Undo_Rewind }, // Ctrl + Z
    { 152, Undo_Forward },
    { SInputKey("ADD"), BitmapDecalSetAdd, kControl, &Self::IsBitmapFloorShown },
    { SInputKey("SUBTRACT"), BitmapDecalSetRemove, kControl, &Self::IsBitmapFloorShown },
    { SInputKey("NEXT"), BitmapDecalSetNext, kControl, &Self::IsBitmapFloorShown },
    { SInputKey("PRIOR"), BitmapDecalSetPrev, kControl, &Self::IsBitmapFloorShown },
    { SInputKey("ADD"), BitmapDecalSetDuplicate, kShift, &Self::IsBitmapFloorShown },
    { SInputKey("E"), BitmapEditionPlaneShowHide, 0, &Self::HasBitmap },
    { SInputKey("S"), BitmapSave, kControl, &Self::HasBitmap },
    { SInputKey("1"), BitmapCellGridShowHide, kControl, &Self::HasBitmap },
    { SInputKey("R"), SceneBitmapsDecals_Create },
    { SInputKey("T"), SceneBitmapsDecals_Destroy },
};

// Returns whether the event was used, which means that it chose block decals or queued an action.
bool CGameCtnEditorDecals::OnInputEvent(const SInputValue& event)
{
    // Comes first, so that a click taken by ChooseBlockDecals does not also place or delete
    // something with the brush.
    if (event.Input == Input("_MouseButLeft") && event.Value != 0 && ChooseBlockDecals()) return true;
    // Earlier events of the same frame may have left actions in the queue, so only its growth
    // tells whether this event was used.
    const size_t formerCount = m_Queue.size();
    const u32 modifiers = (IsDown(SInputKey("LCONTROL")) ? kControl : 0) | (IsDown(SInputKey("LSHIFT")) ? kShift : 0) |
                          (IsDown(SInputKey("LMENU")) ? kAlt : 0);
    if (event.Input == Input("_MouseZ") && event.BitsAsReal() != 0)
        for (const SWheelRow& row : kWheel)
            if (row.Modifiers == modifiers && (!row.NeedsPlacingOrModifying || IsPlacingOrModifying()))
                QueueAction(event.BitsAsReal() > 0 ? row.Forward : row.Backward);
    // Shift does not prevent a click. After None is excluded and the other modes are tested,
    // PickMulti is the one left for the last choice.
    if (event.Input == Input("_MouseButLeft") && event.Value != 0 && !(modifiers & (kControl | kAlt)) &&
        EditionMode != EMode::None)
        QueueAction(IsInApplyMode() ? BrushApply : IsPickingOne() ? BrushPickSimple : BrushPickMulti);
    // The value carries the number of the key in its upper 16 bits, and the comparison also
    // requires the lower 16 to be zero.
    if (event.Input == Input("_TextChar"))
        for (const SKeyRow& row : s_Keys)
            if (event.Value == row.Key << 16 && row.IsMeant(modifiers) && (this->*row.IsPossible)())
                QueueAction(row.Action);
    return m_Queue.size() > formerCount;
}

// Settings of the brush.

template <s32 count> void CGameCtnEditorDecals::StepSize()
{
    // In these two modes the eraser is sized instead of the decal; its size belongs to BrushPlace.
    const bool isEraser = EditionMode == EMode::Delete || EditionMode == EMode::PickMulti;
    isEraser ? BrushPlace->StepEraserSize(count) : GetCurrentBrush().StepSize(count);
}

template <s32 count> void CGameCtnEditorDecals::StepOpacity()
{
    GetCurrentBrush().StepOpacity(count);
    // The description contains the opacity, so the status text would be outdated without this.
    ShowDescription();
}

void CGameCtnEditorDecals::SwitchProjectionDirection()
{
    using enum CGameCtnDecalsBrush::EProjection;
    CGameCtnDecalsBrush& brush = GetCurrentBrush();
    brush.DecalProj = brush.DecalProj == CameraDir ? GeometryNormal : CameraDir;
}
