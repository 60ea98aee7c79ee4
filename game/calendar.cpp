/*
 * Finds the events of a day in a sorted list and names the months. Dates come in as text through
 * SetDate and end up in Time, which FindEvent compares without the time of day.
 */
#include "game/calendar.h"

#include "core/text/i18n.h"

#include <algorithm>

MW_CLASS_TABLE(CGameCalendar) = {
    .ClassId = 0x030C3000,
    .Members = {
        NODE(Events, CGameCalendarEvent, .ElementName = "Event"),
    },
};

MW_CLASS_TABLE(CGameCalendarEvent) = {
    .ClassId = 0x030C4000,
    .Factory = MwNew<CGameCalendarEvent>,
    .Members = {
        VALUE(CFastString, Date, GET(GetDate), SET(SetDate)),
        FIELD(Description),
        NODE(Data, CMwNod),
    },
};

void CGameCalendarEvent::SetDate(const CFastString& text)
{
    // Parsed into a local, so that a failure leaves Time as it was.
    SPackedDateTime time;
    if (ParsePackedTimeDmyHm(time, text)) Time = time;
}

s32 CGameCalendar::FindEvent(const SPackedDateTime& day) const
{
    // Grows with the date: 1 February 2012 gives 0x07DC0201.
    const auto number = [](const SPackedDateTime& time) { return u32(time.Year) << 16 | time.Month << 8 | time.Day; };
    const auto numberOf = [&](const CMwNodRef<CGameCalendarEvent>& event) { return event ? number(event->Time) : 0; };
    const auto found = std::ranges::lower_bound(Events, number(day), {}, numberOf);
    // The search may stop at a later day, so the day is compared again.
    return found != Events.end() && numberOf(*found) == number(day) ? s32(found - Events.begin()) : -1;
}

CFastStringInt GetMonthName(u32 month)
{
    static constexpr const char16_t* kNames[] = { u"January",   u"February", u"March",    u"April",
                                                  u"May",       u"June",     u"July",     u"August",
                                                  u"September", u"October",  u"November", u"December" };
    // For 0 the subtraction wraps round to 0xFFFFFFFF, so one comparison rejects both 0 and 13.
    if (month - 1 >= std::size(kNames)) return {};
    return CFastStringInt(CClassicI18n::s_Instance.Translate(kNames[month - 1]));
}
