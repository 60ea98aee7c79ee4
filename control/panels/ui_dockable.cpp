/*
 * Moves a panel between closed and open and shows one of its screens at a time. A change of
 * `IsClosed` starts a command that brings `m_OpenRatio` nearer to its target at each update,
 * applies it to the motion of the display tree and stops itself on arrival. `Screens` marks which
 * child forms are screens, so adding, removing and loading children must keep it in step with the
 * container. `SetCurScreen` sorts out stale entries before it switches visibility.
 */
#include "control/panels/ui_dockable.h"

#include "core/chunk_rows.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/members/member_path.h"
#include "function/tree.h"

#include <algorithm>
#include <cmath>

// clang-format off
MW_CLASS_TABLE(CControlUiDockable) = {
    .ClassId = 0x0700E000,
    .Factory = MwNew<CControlUiDockable>,
    .Members = {
        ACTION(Close),
        ACTION(Open),
        ACTION(Switch),
        FIELD(IsClosed, SET(SetIsClosed)),
        VALUE(bool, IsOpened, GET(GetIsOpened), SET(SetIsOpened)),
        NODE(Screens, CControlForm, .Access = kRead, .ElementName = "Screen"),
        ACTION(NextScreen),
        ACTION(PrevScreen),
        FIELD(CurScreen, SET(SetCurScreen)),
        METHOD(CreateRotate, "Axis", "MinAngle", "MaxAngle"),
        METHOD(CreateTranslate, "StartPoint", "EndPoint"),
        ROW(AddScreen, EMwParam::Proc, .Access = kWrite,
            .Call = CallOf<&Self::AddScreenByScript>(&Self::AddScreenByScript), .ArgNames = {"Screen", "Id"}),
    },
};
// clang-format on

CControlUiDockable::CControlUiDockable()
    : m_DockCommand(new CMwCmdFastCall(MwBind<&CControlUiDockable::StepDocking>(*this)))
{
    m_DockCommand->SelectBuffer(kMomentUpdate);
}

CControlUiDockable::~CControlUiDockable() { m_DockCommand->Stop(); }

// Opening and closing.

void CControlUiDockable::SetIsClosed(bool isClosed)
{
    // A change halfway turns the movement round from the present ratio, without a jump.
    if (std::exchange(IsClosed, isClosed) != isClosed) m_DockCommand->Start();
}

// Moves `m_OpenRatio` towards 1 if the panel opens, or 0 if it closes: quickly at first, then ever more slowly.
void CControlUiDockable::StepDocking()
{
    const auto held = Hold(this);
    const float target = IsClosed ? 0 : 1, gap = target - m_OpenRatio;
    // The gap only shrinks by a share per step, so the last hundredth is skipped to let the
    // movement end. The clamp below catches long frames: from 0, a step of 0.5 s would give 1.5.
    if (std::fabs(gap) < 0.01f) {
        m_OpenRatio = target;
        m_DockCommand->Stop();
    } else
        m_OpenRatio = std::clamp(m_OpenRatio + 3 * CMwCmdBufferCore::s_Instance->Timer.StepSeconds * gap, 0.f, 1.f);
    const CMwNodRef<CPlugTree> tree = GetDisplayTree(*this);
    if (tree && tree->FuncTree && !tree->FuncTree->AutoCreateMotion)
        tree->FuncTree->Apply(m_OpenRatio, *tree, m_MotionState);
    Draw();
}

void CControlUiDockable::SetDockMotion(CFuncTree& motion)
{
    // The state was made with the former motion and must not be applied to the new one.
    m_MotionState = nullptr;
    if (CPlugTree* tree = GetDisplayTree(*this)) tree->FuncTree = &motion;
}

void CControlUiDockable::CreateRotate(const GmVec3& axis, float minAngle, float maxAngle)
{
    SetDockMotion(*NewManualRotate(axis, minAngle, maxAngle));
}

void CControlUiDockable::CreateTranslate(const GmVec3& startPoint, const GmVec3& endPoint)
{
    SetDockMotion(*NewManualTranslate(startPoint, endPoint));
}

// The screens.

void CControlUiDockable::OnAddedToScene()
{
    CControlUiElement::OnAddedToScene();
    SetCurScreen(0);
}

void CControlUiDockable::SetCurScreen(u32 index)
{
    // Comes first, because `index` counts the screens that are still children of this panel.
    std::erase_if(Screens, [this](const auto& screen) { return !screen.Get() || screen->GetParent() != this; });
    const u32 count = u32(Screens.size());
    if (count == 0) return;
    // Of three screens, -1 selects number 2 and 3 selects number 0, so stepping past either end
    // wraps round.
    CurScreen = index == u32(-1) ? count - 1 : index < count ? index : 0;
    // The loop runs over a copy, so it stays valid if a change of visibility alters `Screens`.
    const auto screens = Screens;
    for (u32 i = 0; i < count; ++i)
        if (CControlForm* screen = screens[i].Get()) screen->SetIsVisible(i == CurScreen);
}

void CControlUiDockable::AddScreen(CControlForm& screen)
{
    // A form that the container refuses must not be listed. An accepted one keeps its visibility
    // until the next `SetCurScreen`.
    if (AddControl(screen, kInModel) != kNoPlace) Screens.push_back(&screen);
}

EMwParamResult CControlUiDockable::AddScreenByScript(CControlBase*& screen, const CFastString& id)
{
    if (screen && !screen->IsKindOf(ClassIdOf<CControlForm>)) {
        MwMethodErrorText = "Parameter is not a CControlForm.";
        return kParamFailed;
    }
    const auto form = CreateControl<CControlForm>();
    form->Id = CMwId(id);
    AddScreen(*form);
    screen = form.Get();
    return kParamDone;
}

u32 CControlUiDockable::RemoveControl(CControlBase& control, bool keepInScene)
{
    // The entry is dropped before the container lets go of the control.
    std::erase_if(Screens, [&](const auto& screen) { return screen.Get() == &control; });
    return CControlUiElement::RemoveControl(control, keepInScene);
}

void CControlUiDockable::ArchiveChild(CClassicArchive& archive, u32 index, CMwNodRef<CControlBase>* child)
{
    // A 32-bit zero is written before the child; when reading, the value is dropped, but its place
    // must be passed over.
    DoFields(archive, u32());
    CControlUiElement::ArchiveChild(archive, index, child);
    auto* const form = NodAs<CControlForm>(child->Get());
    if (!form) return;
    // When writing, the list gives the flag. When reading, `DoFields` overwrites it with the
    // stored one, which restores the list. The flag exists for forms alone, so other children must
    // return before it.
    bool isScreen = std::ranges::any_of(Screens, [=](const auto& screen) { return screen.Get() == form; });
    DoFields(archive, isScreen);
    if (!archive.IsWriting && isScreen) Screens.push_back(form);
}
