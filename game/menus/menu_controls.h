#pragma once

#include "control/lookup.h"

// Binds a control of a page or a dialog to a member of the menus: a value that the control shows, or an action that it
// runs.
struct SMenuControl {
    const char* Control;
    const char* Member;
    SControlAvailability State = {};
};

// Binds the controls of a screen. If a control is a card, the button in it runs the action. Controls that the screen
// lacks are left out. Controls whose member does not exist cannot be used.
void BindMenuControls(CGameCtnMenus& menus, CControlBase* screen, std::initializer_list<SMenuControl> controls);

// Runs an action of an object by its name. Returns false if there is none, or if it fails.
bool RunMemberAction(CMwNod& owner, std::string_view name);
