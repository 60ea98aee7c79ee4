#pragma once

#include "control/base.h"

// Creates a control that fits a member: a button for an action or a switch, a slider for a number with a range, an
// entry for any other number or for a text, and so on. Returns null if no control fits, or if the path leads nowhere.
CMwNodRef<CControlBase> CreateControlForMember(CMwNod* owner, const SMwMemberPath& path, CControlStyle* style);
CMwNodRef<CControlBase> CreateControlForMemberName(CMwNod* owner, std::string_view path, CControlStyle* style);

// Makes a button show an icon, not a text.
void ShowAsIcon(CControlBase& control);
