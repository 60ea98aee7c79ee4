#include "control/container.h"
#include "control/on_screen.h"
#include "control/style/effect_master.h"
#include "control/style/style.h"
#include "control/text/links_owner.h"
#include "hms/zone_overlay.h"
#include "input/clicks.h"
#include "plug/sound/sound.h"
#include "scene/engine.h"
#include "scene/pocs/picker_manager.h"

// A control that is about to hide takes no focus, and neither do the controls in it.
bool CControlBase::CanTakeFocus() const
{
    if (IsReadOnly) return false;
    for (const CControlBase* control = this; control; control = control->Parent)
        if (control->IsHiddenInternal || control->IsHiddenExternal ||
            (control->EffectState && control->EffectState->IsHiding()))
            return false;
    return true;
}

static bool HasFocusItself(CControlBase& control) // whether the control has the focus, and not one that stands in it
{
    auto* const container = NodAs<CControlContainer>(&control);
    return control.HasFocus() && (!container || container->GetDeepestFocused() == &control);
}

bool FocusControl(CControlBase& control, bool isFromHover)
{
    if (control.CanTakeFocus() && !(isFromHover && control.CapturesFocus())) {
        const bool isAtRest = control.IsFocusCaptured && !control.HasCapturedFocus(); // an entry that is not edited
        if (HasFocusItself(control) && !isAtRest) return true;
        if (control.Parent) return control.Parent->FocusChild(&control, isFromHover);
        if (auto* const container = NodAs<CControlContainer>(&control))
            return container->FocusChild(&control, isFromHover);
        control.OnFocusGained();
        return true;
    }
    const bool wasPending = control.IsFocusPending;
    control.IsFocusPending = control.CapturesFocus() && isFromHover && !control.IsFocused;
    if (control.IsFocusPending && !wasPending) control.Draw();
    return false;
}

void Unfocus(CControlBase* control)
{
    if (!control || !control->HasFocus()) return;
    if (CControlContainer* parent = control->GetParent())
        parent->UnfocusChild(*control);
    else
        control->OnFocusLost();
}

void UnfocusGone(CControlBase& control)
{
    if (!control.HasFocus()) return;
    if (auto* const root = NodAs<CControlContainer>(&control.GetRoot())) root->OnFocusGone();
    Unfocus(&control);
}

void CControlBase::SetIsFocusedMember(bool isFocused)
{
    if (isFocused == IsFocused) return;
    if (isFocused)
        FocusControl(*this);
    else
        Unfocus(this);
}

void CControlBase::OnFocusGained()
{
    const auto held = Hold(this);
    IsFocused = true;
    if (IsStackNeeded) UpdateFromBoundValue();
    if (IsInScene) m_HoverCommand->Start();
    m_ValueCommand->Stop(); // stops showing the member's value, which would replace what the user edits
    if (EffectState) EffectState->PostEvent(kEffectFocusGained);
    if (!IsReadOnly && !s_MuteFocusSound) PlaySound(GetStyleOrDefault().FocusSound.Get());
    if (!IsContainer()) RunCommand(kCommandFocusGained);
}

void CControlBase::OnFocusLost()
{
    const auto held = Hold(this);
    SetHoveredTree(nullptr);
    IsFocused = false;
    if (EffectState) EffectState->PostEvent(kEffectFocusLost);
    m_HoverCommand->Stop();
    if (IsStackNeeded && !IsHiddenInternal) m_ValueCommand->Start();
    RunCommand(kCommandFocusLost);
    Draw();
}

bool CanBeOnScreen(CControlBase& control)
{
    const auto* const overlay = NodAs<CHmsZoneOverlay>(control.GetZone());
    GmBoxAligned box = control.ComputeBox();
    if (!overlay || box.IsEmpty()) return true;
    GmBoxAligned view = overlay->GetShownBox();
    view.HalfDiag.z = 1e9f;
    return view.Intersects(box.Transform(control.GetLocation()));
}

// The pointer.

void CControlBase::UpdateHover()
{
    const CScenePickerManager* const picker = CSceneEngine::FindPickerManager();
    SetHoveredTree(picker && picker->GetHoveredMobil() == this ? picker->GetHoveredTree() : nullptr);
}

// The pointer gives the focus by moving. While it lies still, the focus stays where keys or a new page have put it.
void CControlBase::OnPickMove(const SScenePickInfo& info)
{
    if (info.HasPointerMoved && !IsFocused) FocusControl(*this, true);
}

void CControlBase::OnPickLeave(const SScenePickInfo& info)
{
    if (std::exchange(IsFocusPending, false)) Draw();
    if (info.HasPointerMoved && IsFocused && !HasCapturedFocus()) Unfocus(this);
}

bool CControlBase::IsUnderPointer() const
{
    const CScenePickerManager* const picker = CSceneEngine::FindPickerManager();
    // Compares the control before its trees, because the tree that the pointer has hit may be gone: drawing a control
    // can replace its trees.
    if (picker && picker->GetHoveredMobil() == this) return true;
    const CPlugTree* const picked = picker ? picker->Picker->Result.Tree.Get() : nullptr;
    const CPlugTree* const tree = const_cast<CControlBase*>(this)->GetDisplayTree();
    return tree && picked && tree->IsAncestorOrSelfOf(*picked);
}

GmVec3 CControlBase::GetPointerPosition() const
{
    const CHmsZone* const zone = GetZone();
    const CScenePickerManager* const picker = CSceneEngine::FindPickerManager();
    if (!zone || !picker) return {};
    const CHmsPicker::SPick& pick = picker->Picker->Result;
    if (IsUnderPointer()) return pick.PickPosZ;
    GmVec3 position{ pick.InputPos.x, pick.InputPos.y, 0 };
    zone->ApplyZoneScale(position);
    return position;
}

// Input.

bool CControlBase::OnInputEvent(const SInputValue& event)
{
    const auto held = Hold(this);
    constexpr u32 kCtrlF = 0x990000;
    if (event.Input == Input("_TextChar")) {
        if (event.Value != kCtrlF || !m_SlotCommands[kCommandSearch]) return false;
        RunCommand(kCommandSearch);
        return true;
    }
    if (event.Value == 0) return false;
    if (event.Input == Input("_Return")) {
        if (!IsFocused) return false;
        OnAction();
        return true;
    }
    if (AsSingleClick(event).Input == Input("_MouseButLeft")) return OnClickAnywhere(event);
    if (event.Input != Input("_MouseButRight") || IsReadOnly || !m_SlotCommands[kCommandRightButton]) return false;
    RunCommand(kCommandRightButton);
    return true;
}

// The click may hit this control, another one, which then gets the focus first, or none.
bool CControlBase::OnClickAnywhere(const SInputValue& event)
{
    const CScenePickerManager* const picker = CSceneEngine::FindPickerManager();
    if (!picker) return false;
    if (IsFocused && IsUnderPointer()) {
        OnAction();
        return true;
    }
    auto* const hovered = NodAs<CControlBase>(picker->GetHoveredMobil());
    // Each layer has a focus of its own. An entry gives it up for a control of another layer, too, because otherwise it
    // would get the keys that are meant for that control.
    if (!hovered || hovered == this || hovered->GetZone() != GetZone()) {
        if (IsFocusCaptured) Unfocus(this);
        return false;
    }
    const CMwNodRef<CControlBase> other = hovered;
    if (!other->CanTakeFocus()) return false;
    if (HasFocusItself(*other)) return true; // `other` has the focus, and so has got this event already
    if (!FocusControl(*other)) return false;
    // An entry with SelectAllOnFocusGained selects its text when it gets the focus. If it got the click as well, the
    // text would not stay selected.
    const bool selectsAll = other->IsFocusCaptured && !other->CapturesFocus();
    if (selectsAll || !HasFocusItself(*other)) return true;
    other->UpdateHover();
    CMwNodRef<CControlBase>(&other->GetRoot())->OnInputEvent(event);
    return true;
}

bool CControlBase::IsActionHandledByRoot(const CControlBase& possibleBackButton) const
{
    const CControlBase& root = const_cast<CControlBase*>(this)->GetRoot();
    return &root != this && root.IsActionHandledByRoot(possibleBackButton);
}

void CControlBase::OnAction()
{
    const auto held = Hold(this);
    if (EffectState && !IsHiddenInternal) EffectState->PostEvent(kEffectAction);
    if (IsReadOnly || !m_SlotCommands[kCommandAction]) return;
    if (!IsKindOf(ClassIdOf<CControlButton>)) { // buttons play their own sounds
        const CControlStyle& style = GetStyleOrDefault();
        const bool leadsBack = style.ActionBackSound && IsActionHandledByRoot(*this);
        PlaySound(leadsBack ? style.ActionBackSound.Get() : style.ActionSound.Get());
    }
    RunCommand(kCommandAction);
}

// Containers.

// Gives the focus to each container from the root down, and then to the child. Any of them may run a command that
// changes the tree or moves the focus elsewhere. What the command has done then stays.
bool CControlContainer::FocusChild(CControlBase* child, bool isFromHover)
{
    const auto held = Hold(this);
    const auto heldChild = Hold(child);
    if (Parent) {
        if (!Parent->FocusChild(this, isFromHover)) return false;
    } else {
        if (IsFocused) {
            const CControlBase* const deepest = GetDeepestFocused();
            if (isFromHover && deepest && deepest->CapturesFocus()) return false;
            OnFocusLost();
        }
        if (IsFocused) return false;
        OnFocusGained();
        Draw();
    }
    if (!IsFocused || m_FocusedChild) return false;
    if (child != this && FindIndex(child) != kNoPlace) {
        m_FocusedChild = child;
        child->OnFocusGained();
        if (m_FocusedChild != child) return false;
        child->Draw();
    }
    RunCommand(kCommandFocusGained);
    return true;
}

void CControlContainer::UnfocusChild(CControlBase&)
{
    if (Parent)
        Parent->UnfocusChild(*this);
    else
        OnFocusLost();
}

void CControlContainer::OnFocusLost()
{
    const auto held = Hold(this);
    if (const auto child = Hold(std::exchange(m_FocusedChild, nullptr)); child && child->IsFocused)
        child->OnFocusLost();
    // The child's command for the lost focus may have given the focus back to this container, or to another child.
    const bool isPassedOn = m_FocusedChild || (Parent && Parent->m_FocusedChild == this);
    if (!isPassedOn) CControlBase::OnFocusLost();
}

CControlBase* CControlContainer::GetDeepestFocused()
{
    if (!IsFocused) return nullptr;
    CControlBase* control = this;
    while (const auto* const container = NodAs<CControlContainer>(control)) {
        if (!container->m_FocusedChild) break;
        control = container->m_FocusedChild;
    }
    return control;
}

bool CControlContainer::HasCapturedFocus() const
{
    const CControlBase* const deepest = const_cast<CControlContainer*>(this)->GetDeepestFocused();
    return deepest == this ? IsFocusCaptured : deepest && deepest->HasCapturedFocus();
}

bool CControlContainer::OnInputEvent(const SInputValue& event)
{
    const auto held = Hold(this);
    const auto child = Hold(m_FocusedChild);
    return (child && child->OnInputEvent(event)) || CControlBase::OnInputEvent(event);
}

// Opens the link that was clicked. The second press of a double click opens nothing, because a link may lead out of the
// game.
bool CControlContainer::OpenPressedLink(const SInputValue& event)
{
    SControlLinksOwner* const links = GetUrlLinks();
    return links && event.Value != 0 && event.Input == Input("_MouseButLeft") && links->OpenLinkUnderPointer();
}

bool CControlContainer::HandleActionOrUrlLink(const SInputValue& event)
{
    return OpenPressedLink(event) || OnInputEvent(event);
}

CControlBase* CControlContainer::FindNextFocusable(u32 direction)
{
    const bool isBackwards = direction == 1 || direction == 3;
    const u32 focused = GetFocusedIndex();
    if (auto* const container = NodAs<CControlContainer>(m_FocusedChild); container && focused != kNoPlace)
        if (CControlBase* found = container->FindNextFocusable(direction)) return found;
    const u32 count = u32(Childs.size()), step = isBackwards ? u32(-1) : 1;
    for (u32 i = focused != kNoPlace ? focused + step : isBackwards ? count - 1 : 0; i < count; i += step) {
        CControlBase* const child = Childs[i].Get();
        auto* const container = NodAs<CControlContainer>(child);
        CControlBase* const found = container               ? container->FindNextFocusable(direction)
                                    : child->CanTakeFocus() ? child
                                                            : nullptr;
        if (found) return found;
    }
    return nullptr;
}
