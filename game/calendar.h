#pragma once

#include "core/buffer.h"
#include "core/nod.h"
#include "core/text/text.h"
#include "system/packed_date_time.h"

CFastStringInt GetMonthName(u32 month); // the translated name; `month` counts from 1; empty if there is no such month

class CGameCalendarEvent : public CMwNod {
    MW_CLASS(CGameCalendarEvent, CMwNod)

    SPackedDateTime Time;
    CFastStringInt Description;
    CMwNodRef<CMwNod> Data;

private:
    CFastString GetDate() const { return FormatPackedTimeDmyHm(Time); }
    void SetDate(const CFastString& text); // does nothing unless the text is like "31/12/2012 23:59"
};

class CGameCalendar : public CMwNod {
    MW_CLASS(CGameCalendar, CMwNod)

    s32 FindEvent(const SPackedDateTime& day) const; // returns the index of the day's first event, or -1
    bool HasEventOnDay(const SPackedDateTime& day) const { return FindEvent(day) != -1; }

    CFastBuffer<CMwNodRef<CGameCalendarEvent>> Events; // must be sorted by date, otherwise FindEvent misses events
};
