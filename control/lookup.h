#pragma once

#include "control/container.h"

// Screens come from files. The code that fills a screen finds its controls by their names, binds them, and shows or
// hides them. All functions here accept null for a control that is missing, and then do nothing.

CControlBase* FindControlByName(CControlBase* root, std::string_view name, bool recursive = true);

// Returns null also if the control of that name is of another class.
template <class T = CControlBase> T* FindNamed(CControlBase* root, std::string_view name, bool recursive = true)
{
    CControlBase* const control = FindControlByName(root, name, recursive);
    return NodAs<T>(control);
}

void RefreshControl(CControlBase* control);
void SetControlVisible(CControlBase* control, bool isVisible);
void SetControlVisibleAndDraw(CControlBase* control, bool isVisible);
void HideAllChildren(CControlContainer* container);
void SetControlDynamic(CControlBase* control, bool changesOften);
void SetControlSelected(CControlBase* control, bool isSelected);
void SetControlSelectedAndDraw(CControlBase* control, bool isSelected);
enum class EControlReach { Itself, WithChildren };
// A container itself does not become read-only, unless it is a card. With `WithChildren`, its children do.
void SetControlReadOnly(CControlBase* control, bool isReadOnly, EControlReach reach = EControlReach::Itself);
// Sets a text of the game itself, which labels, buttons and cards translate. The control is only drawn again if
// something has changed.
void SetControlText(CControlBase* control, const CFastStringInt& text);
// Sets a text that somebody has typed, such as a name or a comment. It is not translated.
void SetControlUserText(CControlBase* control, const CFastStringInt& text);
void SetControlToolTip(CControlBase* control, const CFastStringInt& text);
bool BindControlMember(CControlBase* control, CMwNod* owner, std::string_view path);
// The file of a screen names the member that a control shows or runs, but not the object with this member, because no
// file has the objects of the running game. When such an object appears (`isPresent`), this function gives it to the
// controls of the screen that name one of its members and have no owner yet. When the object disappears, or the screen
// outlives its use, the function takes it away from all controls that have it. They keep the names.
void UpdateBindingsForOwner(CControlBase* screen, CMwNod& owner, bool isPresent);

// SetControlFastCallCommand and SetControlUserCallCommand replace the command that the control has for the event.
CMwCmd* SetControlFastCallCommand(CControlBase* control, u32 index, SMwBoundMethod<void> call);
CMwCmd* SetControlUserCallCommand(CControlBase* control, u32 index, void* user, CMwCmdFastCallUser::FFunction function,
                                  u32 value);

// Whether a control is hidden or disabled. BindControlMemberAndState also disables a control that gets no owner.
struct SControlAvailability {
    bool IsHidden = false, IsDisabled = false;
};
void BindControlMemberAndState(CControlBase* control, CMwNod* owner, std::string_view path, SControlAvailability state);
void BindControlCommandAndState(CControlBase* control, SMwBoundMethod<void> call, SControlAvailability state);

bool FocusNextInDirection(CControlContainer* container, u32 direction); // after the last control comes the first again
bool FocusControlOrCardContent(CControlBase* control);
