/*
 * Tests the calendar card with real grids. The fixture builds the containers that the card looks
 * for and reads the results back from the row items in the grids. Two tests replace the date by a
 * fixed one to get known weekdays, and the last one uses the real clock in two time zones.
 */
#include "game/cards/kinds/calendar.h"

#include "tests/cards.h"

#include <ctime>

namespace {

// A calendar whose date the test sets. Weekday must match the other fields, because the card
// counts the start of the month back from it.
class CDatedCalendar : public CGameControlCardCalendar {
public:
    SPackedDateTime GetToday() const override { return Date; }

    SPackedDateTime Date = { .Year = 2026, .Month = 11, .Day = 15 };
};

struct CalendarCards : CardScene {
    // Gives the card the controls of `count` months.
    template <class T> CMwNodRef<T> AddMonths(CMwNodRef<T> card, u32 count)
    {
        for (u32 i = 1; i <= count; ++i) {
            const auto month = Add<CControlFrame>(*card, ("ContainerMonth" + std::to_string(i)).c_str());
            const auto days = Add<CGameControlGridCard>(*month, "GridDays");
            // Six rows of seven days make 42 cells, enough for a month of 31 days that starts on
            // any weekday.
            days->TryToSetPageSize(6, 7);
            const CMwNodRef<CGameControlCardManager> manager = new CGameControlCardManager;
            // These names must be the ones that the card returns for its day kinds, or no template
            // is found for a cell.
            for (const char* name : { "Empty", "SimpleDay", "EventDay" }) {
                const CMwNodRef<CGameControlDataType> type = new CGameControlDataType;
                type->Name = name;
                type->CardTemplate = NewCard({ "EntryStr1" }).Get();
                // The id lets a test tell from the name of a cell's card which template it was
                // made from.
                type->CardTemplate->Id = CMwId(name);
                manager->DataTypes.push_back(type);
            }
            days->SetCardManager(manager.Get());
        }
        Root->AddControl(*card);
        return card;
    }
    static CGameControlGridCard& GetDays(CControlBase& card, u32 month)
    {
        CControlBase* const container = FindControlByName(&card, "ContainerMonth" + std::to_string(month));
        return *FindNamed<CGameControlGridCard>(container, "GridDays");
    }
    // Returns the first cell with a day, and the number of cells with days.
    static std::pair<u32, u32> FindDays(CControlBase& card, u32 month)
    {
        const CGameControlGridCard& days = GetDays(card, month);
        u32 first = 0, count = 0;
        // `count++` runs only for cells with a day, so `first` is set once, at the first of them.
        // A grid without days gives { 0, 0 }.
        for (u32 i = 0; i < days.GetItemCount(); ++i)
            if (static_cast<CControlListItem*>(days.GetNodToDisplay(i))->Nat1 != 0 && count++ == 0) first = i;
        return { first, count };
    }
    static CFastString GetDay(CControlBase& card, u32 month, u32 day)
    {
        // Days count from 1 and cells from 0: if the month starts in cell 2, day 15 is in cell 2 +
        // 15 - 1 = 16.
        const u32 cell = FindDays(card, month).first + day - 1;
        return static_cast<CControlListItem*>(GetDays(card, month).GetNodToDisplay(cell))->Str1;
    }
};

} // namespace

TEST_F(CalendarCards, ShowTheNextMonths)
{
    const CMwNodRef<CDatedCalendar> card = new CDatedCalendar;
    card->OnCreate();
    AddMonths(card, 3);
    using FDays = std::pair<u32, u32>;
    // The second round checks that the card finds its months again after it has been disconnected.
    for (u32 round = 0; round < 2; ++round) {
        card->SetDisplayedNod(nullptr);
        // November 2026 starts on weekday 0. Its 30 days put the start of December at 30 % 7 = 2,
        // and 31 more put January at (2 + 31) % 7 = 5, in the next year.
        EXPECT_EQ(FindDays(*card, 1), FDays(0, 30));
        EXPECT_EQ(FindDays(*card, 2), FDays(2, 31));
        EXPECT_EQ(FindDays(*card, 3), FDays(5, 31));
        card->DisconnectChilds();
        EXPECT_EQ(GetDays(*card, 1).GetItemCount(), 0u);
    }
}

TEST_F(CalendarCards, MarkToday)
{
    const CMwNodRef<CGameCalendar> calendar = new CGameCalendar;
    calendar->Events.emplace_back(new CGameCalendarEvent);
    calendar->Events[0]->Time = { .Year = 2026, .Month = 12, .Day = 24 };
    const CMwNodRef<CDatedCalendar> card = new CDatedCalendar;
    card->OnCreate();
    AddMonths(card, 1);
    card->Date = { .Year = 2026, .Month = 12, .Weekday = 2, .Day = 15 };
    card->SetDisplayedNod(calendar.Get());
    Frame();
    EXPECT_EQ(Member<CFastStringInt>(*card, "StrToday"), u"15, December 2026");
    EXPECT_EQ(GetDay(*card, 1, 15), "$F0015$g");
    const u32 first = FindDays(*card, 1).first;
    const auto cardOf = [&](u32 day) { return GetDays(*card, 1).GetCard(first + day - 1)->GetIdName(); };
    EXPECT_TRUE(cardOf(24).starts_with("EventDay")) << cardOf(24);
    EXPECT_TRUE(cardOf(23).starts_with("SimpleDay")) << cardOf(23);
    // Only the date changes, not the calendar, so the card must be told to bind again. The old
    // mark has to go as the new one appears.
    card->Date.Day = 16;
    card->RebindActions();
    EXPECT_EQ(GetDay(*card, 1, 15), "15");
    EXPECT_EQ(GetDay(*card, 1, 16), "$F0016$g");
}

// At any time, one of these time zones has another date than UTC.
TEST_F(CalendarCards, FollowTheLocalDate)
{
    const char* const former = getenv("TZ");
    // A copy, because setenv may change or free the text to which getenv points.
    const std::string zone = former ? former : "";
    // In TZ, the sign is the reverse of the usual one: "WEST+12" is 12 hours behind UTC and
    // "EAST-14" is 14 hours ahead. At 11:00 UTC it is 23:00 of the day before in the first and
    // 01:00 of the next day in the second.
    for (const char* name : { "WEST+12", "EAST-14" }) {
        setenv("TZ", name, 1);
        // localtime_r need not look at TZ by itself, so a changed zone takes effect with tzset.
        tzset();
        const CMwNodRef<CGameControlCardCalendar> card = CreateControl<CGameControlCardCalendar>();
        card->SetDisplayedNod(nullptr);
        const time_t now = time(nullptr);
        tm local = {};
        localtime_r(&now, &local);
        const auto today = Member<CFastStringInt>(*card, "StrToday");
        EXPECT_TRUE(today.starts_with(Widen(std::to_string(local.tm_mday) + ", "))) << name;
    }
    // If TZ was not set before, it is removed rather than set to an empty text.
    former ? setenv("TZ", zone.c_str(), 1) : unsetenv("TZ");
    tzset();
}
