/*
 * Helpers for code that fills a screen: they find controls, change their state, and bind them to
 * members or commands. Most changes compare with the old state first, so that a call repeated on
 * each update costs little. Commands and focus go to the control's command target, which can be
 * another control than the one passed in. The functions that work on a whole tree call themselves
 * for the children of each container.
 */
#include "control/lookup.h"

CControlBase* FindControlByName(CControlBase* root, std::string_view name, bool recursive)
{
    if (!root) return nullptr;
    const CMwId id(name);
    if (auto* const container = NodAs<CControlContainer>(root)) return container->FindControlById(id, recursive);
    // A control that is no container can only match itself, and that counts only for a recursive
    // search. Containers search by their own rules above.
    return recursive && root->Id == id ? root : nullptr;
}

void RefreshControl(CControlBase* control)
{
    if (control) control->Draw();
}

void SetControlVisible(CControlBase* control, bool isVisible)
{
    if (control && control->GetIsVisible() != isVisible) control->SetIsVisible(isVisible);
}

void SetControlVisibleAndDraw(CControlBase* control, bool isVisible)
{
    // An unchanged visibility also skips the drawing, so this cannot serve to refresh a control.
    if (!control || control->GetIsVisible() == isVisible) return;
    control->SetIsVisible(isVisible);
    control->Draw();
}

void HideAllChildren(CControlContainer* container)
{
    if (!container) return;
    // Takes the list by value, so that the loop does not depend on the container's own list while
    // the children react to the change.
    const auto children = container->GetChilds();
    for (const CMwNodRef<CControlBase>& child : children) child->SetIsVisible(false);
}

void SetControlDynamic(CControlBase* control, bool changesOften)
{
    if (control) control->IsDynamic = changesOften;
}

void SetControlSelected(CControlBase* control, bool isSelected)
{
    if (control) control->SetSelected(isSelected);
}

void SetControlSelectedAndDraw(CControlBase* control, bool isSelected)
{
    SetControlSelected(control, isSelected);
    RefreshControl(control);
}

void SetControlReadOnly(CControlBase* control, bool isReadOnly, EControlReach reach)
{
    if (!control) return;
    control->SetReadOnly(isReadOnly);
    auto* const container = NodAs<CControlContainer>(control);
    if (reach == EControlReach::Itself || !container) return;
    const auto children = container->GetChilds();
    // Passes `reach` on, so the state goes down through all levels of nested containers.
    for (const CMwNodRef<CControlBase>& child : children) SetControlReadOnly(child.Get(), isReadOnly, reach);
}

static void ShowText(CControlBase* control, const CFastStringInt& text, bool isTyped)
{
    if (!control) return;
    // The flag is set before the text, so that SetText already works under the new rule. The same
    // word can look different once it is no longer translated, so a change of the flag alone also
    // calls for drawing.
    const bool isOther = std::exchange(control->NoTextTranslation, isTyped) != isTyped;
    // SetText has to stand on the left: after a true `isOther`, the `||` would skip it and the new
    // text would be lost.
    if (control->SetText(text) || isOther) control->Draw();
}

void SetControlText(CControlBase* control, const CFastStringInt& text) { ShowText(control, text, false); }
void SetControlUserText(CControlBase* control, const CFastStringInt& text)
{
    ShowText(control, FilterText(text), true);
}

void SetControlToolTip(CControlBase* control, const CFastStringInt& text)
{
    if (control) control->ToolTip = text;
}

bool BindControlMember(CControlBase* control, CMwNod* owner, std::string_view path)
{
    return control && control->BindAndShowMember(owner, path);
}

static bool NamesMemberOf(const CControlBase& control, CMwNod& owner)
{
    // Tries the name on a temporary path, which leaves the control's own binding alone.
    // SetFromText returns 0 on success.
    return !control.GetStackText().empty() && SMwMemberPath().SetFromText(owner, control.GetStackText()) == 0;
}

void UpdateBindingsForOwner(CControlBase* screen, CMwNod& owner, bool isPresent)
{
    if (!screen) return;
    const auto held = Hold(screen);
    const CMwNod* const present = screen->GetMemberOwner();
    // When the object appears, a control that already has an owner keeps it. When it disappears,
    // only controls bound to this very object are released. Passing the stack text again keeps the
    // name for the next owner.
    if (isPresent ? !present && NamesMemberOf(*screen, owner) : present == &owner)
        screen->BindMember(isPresent ? &owner : nullptr, screen->GetStackText());
    const auto* const container = NodAs<CControlContainer>(screen);
    // The children are visited even if the container itself was not bound, since each control is
    // judged by its own name and owner.
    if (!container) return;
    const auto children = container->GetChilds();
    for (const CMwNodRef<CControlBase>& child : children) UpdateBindingsForOwner(child.Get(), owner, isPresent);
}

// Empties the slot for the event and returns the control that takes the new command, or null if
// there is none; the callers then add nothing and return null.
static CControlBase* ClearCommandTarget(CControlBase* control, u32 index)
{
    CControlBase* const target = control ? control->GetCommandTarget() : nullptr;
    if (target) target->ClearCommand(index);
    return target;
}

CMwCmd* SetControlFastCallCommand(CControlBase* control, u32 index, SMwBoundMethod<void> call)
{
    CControlBase* const target = ClearCommandTarget(control, index);
    return target ? target->AddFastCallCommand(index, call) : nullptr;
}

CMwCmd* SetControlUserCallCommand(CControlBase* control, u32 index, void* user, CMwCmdFastCallUser::FFunction function,
                                  u32 value)
{
    CControlBase* const target = ClearCommandTarget(control, index);
    return target ? target->AddUserCallCommand(index, user, function, value) : nullptr;
}

static void SetAvailability(CControlBase* control, bool hasOwner, SControlAvailability state)
{
    SetControlVisible(control, !state.IsHidden);
    // A hidden control is made read-only too. One without an owner stays visible unless the state
    // hides it, but is read-only.
    SetControlReadOnly(control, !hasOwner || state.IsHidden || state.IsDisabled);
}

void BindControlMemberAndState(CControlBase* control, CMwNod* owner, std::string_view path, SControlAvailability state)
{
    BindControlMember(control, owner, path);
    SetAvailability(control, owner, state);
}

void BindControlCommandAndState(CControlBase* control, SMwBoundMethod<void> call, SControlAvailability state)
{
    SetControlFastCallCommand(control, kCommandAction, call);
    SetAvailability(control, call.Object, state);
}

bool FocusNextInDirection(CControlContainer* container, u32 direction)
{
    if (!container || direction == 0) return false;
    if (CControlBase* next = container->FindNextFocusable(direction)) return next->GetParent()->FocusChild(next);
    // Nothing follows the focused control, so the focus is dropped and the search starts afresh,
    // which leads around to the first one. If that search finds nothing either, the focus stays
    // dropped and the result is false.
    Unfocus(container->GetDeepestFocused());
    CControlBase* const first = container->FindNextFocusable(direction);
    return first && FocusControl(*first);
}

bool FocusControlOrCardContent(CControlBase* control)
{
    CControlBase* const target = control ? control->GetCommandTarget() : nullptr;
    return target && FocusControl(*target);
}
