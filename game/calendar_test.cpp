/*
 * Checks the search for a day's events, the date as a text member, and the month names.
 */
#include "game/calendar.h"

#include "tests/members.h"

#include <gtest/gtest.h>

TEST(Calendar, FindsTheEventsOfADay)
{
    CGameCalendar calendar;
    SPackedDateTime day;
    // In an empty list the search ends at end(), which must not be read.
    EXPECT_FALSE(calendar.HasEventOnDay(day));
    const auto set = [](SPackedDateTime& time, const char* text) { ASSERT_TRUE(ParsePackedTimeDmyHm(time, text)); };
    // In order of date, as FindEvent needs. Two events share 1 February, so index 1 must win over
    // 2.
    for (const char* text : { "31/01/2012 10:00", "01/02/2012 08:00", "01/02/2012 20:00", "30/01/2013 00:00" })
        set(calendar.Events.emplace_back(new CGameCalendarEvent)->Time, text);
    // The times differ from those of the events, because only the day counts. The last two days
    // lie between two events and after all of them.
    const std::pair<const char*, s32> cases[] = { { "01/02/2012 23:00", 1 },
                                                  { "31/01/2012 00:00", 0 },
                                                  { "30/01/2013 12:00", 3 },
                                                  { "02/02/2012 10:00", -1 },
                                                  { "30/01/2014 10:00", -1 } };
    for (const auto& [text, index] : cases) {
        set(day, text);
        EXPECT_EQ(calendar.FindEvent(day), index) << text;
    }
}

TEST(Calendar, KeepsTheDateWhenTheTextIsInvalid)
{
    CGameCalendarEvent event;
    const auto write = [&](const char16_t* text) {
        event.SetMemberText("Date", text);
        CFastStringInt date;
        event.GetMemberText("Date", &date);
        return ToUtf8(date);
    };
    EXPECT_EQ(write(u"31/12/2012 23:59"), "31/12/2012 23:59");
    // Rejected, so the date of the previous write is read back.
    EXPECT_EQ(write(u"32/12/2012 10:00"), "31/12/2012 23:59");
    EXPECT_EQ(write(u"1/2/2013 10:60"), "31/12/2012 23:59");
    // Hour 24 is accepted, and the day and month come back with two digits.
    EXPECT_EQ(write(u"1/2/2013 24:00"), "01/02/2013 24:00");
}

TEST(Calendar, NamesTheMonths)
{
    EXPECT_EQ(GetMonthName(12), u"December");
    EXPECT_EQ(GetMonthName(0) + GetMonthName(13), u"");
}
