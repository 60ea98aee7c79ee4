#pragma once

#include "control/container.h"

// Adds rows to a panel, one below the other. Each row has a label, and a control to change a member of `owner`. Rows
// are copies of a model that has a control for each kind of member.
class CParamRows {
public:
    CParamRows(CControlContainer* model, CControlContainer* panel, CMwNod& owner)
        : m_Model(model), m_Panel(panel), m_Owner(owner)
    {
    }
    void Add(std::string_view label, std::string_view member);

private:
    CControlContainer *const m_Model, *const m_Panel; // if one of them is null, Add does nothing
    CMwNod& m_Owner;
    u32 m_Count = 0;
};
