#pragma once

#include "control/lookup.h"

// What a page or a dialog has for each of its controls: a member of the menus, which shows a value or does something.
struct SMenuControl {
    const char* Control;
    const char* Member;
    SControlAvailability State = {};
};

// A card is clicked as a whole. What a screen lacks is left out; what no member stands for yet cannot be used.
void BindMenuControls(CGameCtnMenus& menus, CControlBase* screen, std::initializer_list<SMenuControl> controls);

// Runs an action of an object, by its name. False where there is none yet.
bool RunMemberAction(CMwNod& owner, std::string_view name);
