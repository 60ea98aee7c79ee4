/*
 * Fills a panel with labelled rows copied from a model, and in each shows and binds the one value
 * control that suits the member's type.
 */
#include "game/asset_editors/animation/param_rows.h"

#include "control/lookup.h"
#include "core/members/member_path.h"

static const char* GetValueControl(CMwNod& owner, std::string_view member)
{
    SMwMemberPath path;
    // Anything but 0 means that the member was not found. Add then gets null and shows a row with
    // a label but no value control.
    if (path.SetFromText(owner, member) != 0) return nullptr;
    const auto [info, type] = path.GetTargetInfo();
    if (type == EMwParam::Bool || type == EMwParam::Enum) return "EnumParamValue";
    // A number gets a slider only if it has a range: a Min of 0 and a Max of 1 give a slider, two
    // equal limits an entry.
    return type == EMwParam::Real && info->Min < info->Max ? "SliderParamValue" : "EntryParamValue";
}

void CParamRows::Add(std::string_view label, std::string_view member)
{
    constexpr float kRowHeight = 0.03f;
    const CMwNodRef<CSceneMobil> row = m_Model && m_Panel ? m_Model->Duplicate() : nullptr;
    if (!row) return;
    CControlBase* const control = static_cast<CControlBase*>(row.Get());
    SetControlText(FindControlByName(control, "LabelParamName"), Widen(label));
    const char* const chosen = GetValueControl(m_Owner, member);
    for (const char* name : { "EntryParamValue", "EnumParamValue", "SliderParamValue" }) {
        CControlBase* const value = FindControlByName(control, name);
        const bool isChosen = chosen && std::string_view(chosen) == name;
        SetControlVisible(value, isChosen);
        if (isChosen) BindControlMember(value, &m_Owner, member);
    }
    // Rows go downward from 0, so the third is at -0.06.
    m_Panel->AddControl(*control, { 0, -kRowHeight * float(m_Count++), 0 });
    control->SetIsVisible(true);
    RefreshControl(control);
}
