#pragma once

#include "control/lists/list_item.h"
#include "game/calendar.h"
#include "game/cards/grid_card.h"

// The days of this month and the next ones, as many as the screen has grids for, and on which of them there is
// something.
class CGameControlCardCalendar : public CGameCardOf<CGameCalendar> {
    MW_CLASS(CGameControlCardCalendar, CGameControlCard)

    CGameControlCardCalendar();
    void ConnectChilds() override;
    void DisconnectChilds() override;
    void BindActions(CMwNod* nod) override;

protected:
    virtual SPackedDateTime GetDate() const; // here, not in UTC

private:
    struct SMonth {
        CMwNodLink<CControlContainer> Container;
        CMwNodLink<CGameControlGridCard> Days;
        std::vector<CMwNodRef<CControlListItem>> Rows; // one for each cell
    };
    void ShowMonth(SMonth& month, SPackedDateTime date);
    CFastStringInt GetTodayText() const;
    CFastStringInt GetMonthText() const;

    CFastString TodayTextModifier = "$F00";
    SPackedDateTime m_Today; // when it was last shown
    std::vector<SMonth> m_Months;
};
