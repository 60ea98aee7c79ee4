#pragma once

#include "control/base.h"

// A control that fits a member: buttons for actions and switches, entries for numbers and texts, and so on. Null where
// nothing fits, or the path leads nowhere.
CMwNodRef<CControlBase> CreateControlForMember(CMwNod* owner, const SMwMemberPath& path, CControlStyle* style);
CMwNodRef<CControlBase> CreateControlForMemberName(CMwNod* owner, std::string_view path, CControlStyle* style);

// A button or an enumeration that shows its icon in place of a text.
void ShowAsIcon(CControlBase& control);

// When the owner of members comes or goes: binds or unbinds a control and all in it. Their paths stay.
void UpdateBindingsForOwner(CControlBase& control, CMwNod* owner, bool isPresent);
