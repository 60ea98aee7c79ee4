/*
 * Checks conversions, arithmetic and parsing against worked values, including a leap day and
 * refused input. Many checks compare the formatted text, which covers several fields at once.
 */
#include "system/packed_date_time.h"

#include <gtest/gtest.h>

TEST(PackedDateTime, ConvertsToFileTimesAndBack)
{
    const SPackedDateTime time = { .Year = 2012, .Month = 12, .Day = 27, .Hour = 10, .Minute = 5 };
    u64 fileTime = 0;
    EXPECT_TRUE(PackedTimeToFileTime(time, &fileTime));
    // 150475 days since 1601 make 130010400000000000 ticks, and 10:05 adds 36300 seconds of
    // 10000000 ticks each.
    EXPECT_EQ(fileTime, 130010763000000000u);
    SPackedDateTime back = { .SpareDate = 9 };
    // 12345678 ticks are 1234.5678 ms: one second, 234 ms and a rest that is dropped.
    EXPECT_TRUE(PackedTimeFromFileTime(back, fileTime + 12345678));
    EXPECT_EQ(FormatPackedTimeYmdHms(back, true), "[2012/12/27 10:05:01] ");
    EXPECT_EQ(back.Weekday, 4u);
    EXPECT_EQ(back.Millisecond, 234u);
    EXPECT_EQ(back.SpareDate, 9u);

    EXPECT_FALSE(PackedTimeToFileTime({ .Year = 2013, .Month = 2, .Day = 29 }, &fileTime));
    EXPECT_FALSE(PackedTimeFromFileTime(back, 1ull << 63));
}

TEST(PackedDateTime, AddsSecondsAndComparesTimes)
{
    SPackedDateTime time = { .Year = 2012, .Month = 2, .Day = 28, .Hour = 12 };
    EXPECT_TRUE(PackedTimeAddSeconds(time, 86400));
    EXPECT_EQ(FormatPackedTimeSeparated(time, "_"), "2012_02_29_12_00_00");
    EXPECT_EQ(time.Weekday, 3u);
    EXPECT_EQ(PackedTimeFirstWeekday(time), 3u);
    EXPECT_TRUE(PackedTimeFromUnixSeconds(time, 0));
    EXPECT_EQ(FormatPackedTimeYmdHms(time, false), "1970/01/01 00:00:00");
    EXPECT_EQ(time.Weekday, 4u);

    const SPackedDateTime january = { .Year = 2012, .Month = 1, .Day = 31 },
                          february = { .Year = 2012, .Month = 2, .Day = 1 };
    EXPECT_EQ(PackedTimeDiffMs(january, february), 0);
    EXPECT_LT(ComparePackedTimes(january, february), 0);
    // 1900 is divisible by 100 but not by 400, so it is no leap year; 2000 is one.
    EXPECT_EQ(DaysInMonth(1900, 2), 28u);
    EXPECT_EQ(DaysInMonth(2000, 2), 29u);
}

TEST(PackedDateTime, IsReadFromText)
{
    SPackedDateTime time;
    EXPECT_TRUE(ParsePackedTimeDmyHm(time, "05/03/2013 09:07"));
    EXPECT_EQ(FormatPackedTimeDmyHm(time), "05/03/2013 09:07");
    EXPECT_TRUE(ParsePackedTimeDmyHm(time, "05/03/2013 24:07"));
    EXPECT_FALSE(ParsePackedTimeDmyHm(time, "06/03/2013 09:60"));
    // Day and hour were set before minute 60 was refused, so they are new, while 07 is left from
    // the text before.
    EXPECT_EQ(FormatPackedTimeDmyHm(time), "06/03/2013 09:07");
    EXPECT_FALSE(ParsePackedTimeDmyHm(time, "06/03"));

    EXPECT_TRUE(ParsePackedTimeDigits(time, "20121227100509"));
    EXPECT_EQ(FormatPackedTimeYmdHms(time, false), "2012/12/27 10:05:09");
    EXPECT_FALSE(ParsePackedTimeDigits(time, "2012122710050"));
}
