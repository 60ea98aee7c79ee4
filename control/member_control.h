#pragma once

#include "control/base.h"

// A control that fits a member: buttons for actions and switches, sliders for numbers with a range, entries for other
// numbers and for texts, and so on. Null where nothing fits, or the path leads nowhere.
CMwNodRef<CControlBase> CreateControlForMember(CMwNod* owner, const SMwMemberPath& path, CControlStyle* style);
CMwNodRef<CControlBase> CreateControlForMemberName(CMwNod* owner, std::string_view path, CControlStyle* style);

// Makes a button show an icon, not a text.
void ShowAsIcon(CControlBase& control);

// Binds a control and all in it to an owner that has appeared, unless they have one, or unbinds them from one that
// disappears. The controls keep the paths to their members.
void UpdateBindingsForOwner(CControlBase& control, CMwNod* owner, bool isPresent);
