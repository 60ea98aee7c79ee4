/*
 * Writes the current month and the following ones into grids of day cells, and shows single events
 * on a second card. ConnectChilds finds the containers of the months and creates one row item for
 * each cell. BindActions then takes today's date, steps through the months and lets ShowMonth
 * rewrite these items in place. The texts are made from the date that was stored last, so they
 * agree with the day that is marked. DisconnectChilds takes the rows out of the grids again.
 */
#include "game/cards/kinds/calendar.h"

#include "control/lookup.h"
#include "core/chunk_rows.h"
#include "core/text/format.h"
#include "game/cards/kinds/row_types.h"

#include <algorithm>

MW_CLASS_TABLE(CGameControlCardCalendar) = {
    .ClassId = 0x030C5000,
    .Factory = MwNew<CGameControlCardCalendar>,
    .Members = {
        SHOWS_BY(StrToday, GetTodayText),
        SHOWS_BY(StrCurrentDate, GetMonthText),
        FIELD(TodayTextModifier),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.TodayTextModifier)},
    },
};

static constexpr SGameCardChild kCalendarChilds[] = {
    { "EntryToday", "StrToday" },
    { "EntryCurrentDate", "StrCurrentDate" },
};
CGameControlCardCalendar::CGameControlCardCalendar() : CGameCardOf(kCalendarChilds)
{
    // Reads the clock directly, because a virtual call to GetToday from a constructor would not
    // reach an override in a derived class.
    SetPackedTimeLocalNow(m_TodayAtLastUpdate);
}

SPackedDateTime CGameControlCardCalendar::GetToday() const
{
    SPackedDateTime date;
    SetPackedTimeLocalNow(date);
    return date;
}

CFastStringInt CGameControlCardCalendar::GetMonthText() const
{
    return GetMonthName(m_TodayAtLastUpdate.Month) + Widen(Format(" %u", u32(m_TodayAtLastUpdate.Year)));
}

// Puts the day before the text of the month: day 15 of December 2026 gives "15, December 2026".
CFastStringInt CGameControlCardCalendar::GetTodayText() const
{
    return Widen(Format("%u, ", u32(m_TodayAtLastUpdate.Day))) + GetMonthText();
}

// What a cell of a month shows.

enum EDayKind : u32 { kNoDay, kPlainDay, kEventDay };

// Chooses the row type by the number in Nat1. A null item and a number that is neither of the two
// day kinds both give "Empty".
static CFastString GetDayType(const CControlListItem* day)
{
    return day && day->Nat1 == kPlainDay ? "SimpleDay" : day && day->Nat1 == kEventDay ? "EventDay" : "Empty";
}

void CGameControlCardCalendar::ConnectChilds()
{
    CGameControlCard::ConnectChilds();
    constexpr u32 kMonthCount = 12;
    m_Months.clear();
    while (m_Months.size() < kMonthCount) {
        SMonth month;
        // The numbers in the names start at 1 and must have no gap: the search ends at the first
        // container that is missing, even if later ones exist.
        month.Container = FindNamed<CControlContainer>(this, "ContainerMonth" + std::to_string(m_Months.size() + 1));
        if (!month.Container) break;
        month.Days = FindNamed<CGameControlGridCard>(month.Container.Get(), "GridDays");
        if (CGameControlGridCard* const days = month.Days.Get()) {
            SetRowTypes<GetDayType>(*days);
            // One item for each cell of a page, also for cells that get no day. ShowMonth changes
            // these items and never adds to them, so the page size at this moment limits how many
            // days fit.
            for (u32 i = 0; i < days->GetItemsPerPage(); ++i) month.CellItems.emplace_back(new CControlListItem);
            days->PopNodsToDisplay(CGameControlGrid::kUnknown, false);
            days->AddNodsToDisplay(month.CellItems, true);
        }
        m_Months.push_back(std::move(month));
    }
}

void CGameControlCardCalendar::DisconnectChilds()
{
    CGameControlCard::DisconnectChilds();
    // The exchange leaves m_Months empty before the grids are touched. The next ConnectChilds
    // starts with new items.
    for (const SMonth& month : std::exchange(m_Months, {}))
        if (month.Days) month.Days->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
}

void CGameControlCardCalendar::BindActions(CMwNod* nod)
{
    CGameControlCard::BindActions(nod);
    m_TodayAtLastUpdate = GetToday();
    SPackedDateTime date = m_TodayAtLastUpdate;
    PackedTimeToFirstOfMonth(date);
    for (SMonth& month : m_Months) {
        SetControlVisible(month.Container.Get(), true);
        ShowMonth(month, date);
        // The weekday must be moved on first, while Year and Month still name the month that ends.
        // If November starts on weekday 0 and has 30 days, December starts on (0 + 30) % 7 = 2.
        date.Weekday = (date.Weekday + DaysInMonth(date.Year, date.Month)) % 7;
        // The year is changed before the month, because the test needs the old month: 12 adds a
        // year and then becomes 12 % 12 + 1 = 1.
        date.Year += date.Month == 12;
        date.Month = date.Month % 12 + 1;
    }
}

void CGameControlCardCalendar::ShowMonth(SMonth& month, SPackedDateTime date)
{
    const CMwNodRef<CGameControlGridCard> days = month.Days.Get();
    if (!days) return;
    days->SetSelectCallback(GetSelectionCallback());
    const CGameCalendar* const calendar = GetDisplayed();
    // Today is marked only while a calendar is displayed, and only in the grid of its own month
    // and year.
    const bool hasToday = calendar && date.Year == m_TodayAtLastUpdate.Year && date.Month == m_TodayAtLastUpdate.Month;
    const u32 first = PackedTimeFirstWeekday(date), count = DaysInMonth(date.Year, date.Month);
    // Clears all cells first, because another month may start on another weekday. A cell outside
    // the month keeps its old text but gets the type "Empty".
    for (const CMwNodRef<CControlListItem>& row : month.CellItems) row->Nat1 = kNoDay;
    // `first` counts the empty cells before day 1. Days beyond the last cell are left out: with
    // first = 6 and 35 cells, the last day shown is 29.
    for (u32 day = 1; day <= count && first + day <= month.CellItems.size(); ++day) {
        CControlListItem& row = *month.CellItems[first + day - 1];
        date.Day = day;
        row.Str1 = std::to_string(day);
        if (hasToday && day == m_TodayAtLastUpdate.Day) row.Str1 = TodayTextModifier + row.Str1 + "$g";
        row.Nat1 = calendar && calendar->HasEventOnDay(date) ? kEventDay : kPlainDay;
        row.Nat2 = day;
    }
    // The items were changed in place, so the grid has to read them again.
    days->UpdateFromDatas();
}

// Shows an event of the calendar. A card inside it, "CardData", shows the same event.
class CGameControlCardCalendarEvent : public CGameCardOf<CGameCalendarEvent> {
    MW_CLASS(CGameControlCardCalendarEvent, CGameControlCard)

    CGameControlCardCalendarEvent();
    void BindActions(CMwNod* nod) override;

private:
    static const SChild kChilds[];
    bool HasEvent() const { return GetDisplayed(); }
};

MW_CLASS_TABLE(CGameControlCardCalendarEvent) = {
    .ClassId = 0x030C6000,
    .Factory = MwNew<CGameControlCardCalendarEvent>,
    .Members = {
        SHOWS_BY(StrDate, GetDateOf<&CGameCalendarEvent::Time>),
        SHOWS(StrDescription, CGameCalendarEvent::Description),
    },
};

constexpr SGameCardChild CGameControlCardCalendarEvent::kChilds[] = {
    { "EntryDate", "StrDate" },
    { "EntryDescription", "StrDescription" },
    { .Name = "CardData", .IsShown = SChild::If(&Self::HasEvent) },
};
CGameControlCardCalendarEvent::CGameControlCardCalendarEvent() : CGameCardOf(kChilds) {}

void CGameControlCardCalendarEvent::BindActions(CMwNod* nod)
{
    CGameControlCard::BindActions(nod);
    // Hands on a null `nod` too, so that the inner card does not keep showing the previous event.
    // A menu may leave "CardData" out.
    if (auto* const data = GetListedChild<CGameControlCard>("CardData")) data->SetDisplayedNod(nod);
}
