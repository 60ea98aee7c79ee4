#pragma once

#include "control/lists/list_item.h"
#include "game/calendar.h"
#include "game/cards/grid_card.h"

// Shows this month and the following ones, up to twelve, and marks the days with events. The menu decides how many
// months are shown: each month needs a container, "ContainerMonth1" and so on.
class CGameControlCardCalendar : public CGameCardOf<CGameCalendar> {
    MW_CLASS(CGameControlCardCalendar, CGameControlCard)

    CGameControlCardCalendar();
    void ConnectChilds() override;
    void DisconnectChilds() override;
    void BindActions(CMwNod* nod) override;

protected:
    virtual SPackedDateTime GetToday() const; // in local time

private:
    struct SMonth {
        CMwNodLink<CControlContainer> Container;
        CMwNodLink<CGameControlGridCard> Days;
        std::vector<CMwNodRef<CControlListItem>> CellItems; // in the cells of `Days`
    };
    void ShowMonth(SMonth& month, SPackedDateTime date);
    CFastStringInt GetTodayText() const;
    CFastStringInt GetMonthText() const;

    CFastString TodayTextModifier = "$F00";
    SPackedDateTime m_TodayAtLastUpdate;
    std::vector<SMonth> m_Months;
};
