#pragma once

#include "control/container.h"

// Screens come from files: whoever fills one finds its controls by their names, binds them, and shows or hides them.
// All of these take null for a control that is not there, and do nothing then.

CControlBase* FindControlByName(CControlBase* root, std::string_view name, bool recursive = true);

// Null also when the control of that name is of another class.
template <class T = CControlBase> T* FindNamed(CControlBase* root, std::string_view name, bool recursive = true)
{
    CControlBase* const control = FindControlByName(root, name, recursive);
    return control && control->IsKindOf(ClassIdOf<T>) ? static_cast<T*>(control) : nullptr;
}

void RefreshControl(CControlBase* control);
void SetControlVisible(CControlBase* control, bool isVisible);
void SetControlVisibleAndDraw(CControlBase* control, bool isVisible);
void HideAllChildren(CControlContainer* container);
void SetControlDynamic(CControlBase* control, bool isDynamic);
void SetControlSelected(CControlBase* control, bool isSelected);
void SetControlSelectedAndDraw(CControlBase* control, bool isSelected);
// A container stays as it is; its children follow when that is asked for.
void SetControlReadOnly(CControlBase* control, bool isReadOnly, bool recursive = false);
// The text is the game's own, in the user's language. Drawn anew only when it differs.
void SetControlText(CControlBase* control, const CFastStringInt& text);
// The text is somebody's: a name, a comment. Shown as he has typed it.
void SetControlTypedText(CControlBase* control, const CFastStringInt& text);
void SetControlToolTip(CControlBase* control, const CFastStringInt& text);
bool BindControlMember(CControlBase* control, CMwNod* owner, std::string_view path);

// In place of the command that was there.
CMwCmd* SetControlFastCallCommand(CControlBase* control, u32 index, SMwBound<void> call);
CMwCmd* SetControlUserCallCommand(CControlBase* control, u32 index, void* user, CMwCmdFastCallUser::FFunction function,
                                  u32 value);

// A control that is there for one purpose: bound to a member, or running a command. Without an owner, hidden or
// disabled it cannot be edited.
struct SControlAvailability {
    bool IsHidden = false, IsDisabled = false;
};
void BindControlMemberAndState(CControlBase* control, CMwNod* owner, std::string_view path, SControlAvailability state);
void BindControlCommandAndState(CControlBase* control, SMwBound<void> call, SControlAvailability state);

bool FocusNextInDirection(CControlContainer* container, u32 direction); // from the last one on to the first
bool FocusControlOrCardContent(CControlBase* control);
