#pragma once

#include "core/text/text.h"

// A number or a text with its name. The master server sends a list of them, which tells whether it offers a feature,
// where a page is, how long to wait.
struct SGameNamedValue {
    CFastString Name;
    u32 Value = 0;
    CFastString Text = {};
};

// Settings of the game that the master server sends as named values. Times are in seconds.
struct SGameOnlineSettings {
    u32 AccountKeySize = 1024; // in bits
    u32 ReceiveNews = 0;       // 1: the page for new accounts proposes to receive news
    u32 MapRecordsAge = 3600, MapRecordsRetry = 300, MapRecordsMax = 4, MapRecordsPeriod = 4, PlayerRecordsDelay = 600;
    u32 SoloGrace = 0, SoloAge = 86400, SoloRetry = 600;
    u32 LadderGrace = 0, LadderAge = 86400, LadderRetry = 600;
    u32 BuddiesPeriod = 60, LiveUpdatePeriod = 60, ZoneClickInterval = 1;
};
inline SGameOnlineSettings g_OnlineSettings;

class CGameNamedValues {
public:
    ~CGameNamedValues() { ReplaceAndApply({}); }

    // settings that `values` does not name any more get their defaults again
    void ReplaceAndApply(std::vector<SGameNamedValue> values);
    const SGameNamedValue* Find(std::string_view name) const;
    bool IsOn(std::string_view name) const
    {
        const SGameNamedValue* const value = Find(name);
        return value && value->Value == 1;
    }
    const std::vector<SGameNamedValue>& GetAll() const { return m_Values; }

private:
    std::vector<SGameNamedValue> m_Values;
};
