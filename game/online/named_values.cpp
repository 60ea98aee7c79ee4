/*
 * Turns a list of named numbers into live settings of the account rules, the master server and
 * HTTP client code, and the online game. A table ties each name to the variable it controls, with
 * a start value and a range. Applying a list stores it first, then writes the table's variables,
 * and last adjusts those that depend on each other or need rounding.
 */
#include "game/online/named_values.h"

#include "net/http/client.h"
#include "net/master/account_rules.h"
#include "net/master/server.h"

#include <algorithm>

namespace {

constexpr u32 kMaxSeconds = 1000000;

// Start, Min and Max are counted before Unit is applied: HttpTimeout starts at 30 and is stored as
// 30 * 1000 = 30000.
struct SSetting {
    const char* Name;
    u32* Value;
    u32 Start, Min, Max;
    u32 Unit = 1;
};
constexpr SSetting kSettings[] = {
    { "LoginMinLength", &AccountFieldLimits.LoginMinLength, 3, 1, 25 },
    // At most 25, because GetLongestLogin may add 21 bytes, and messages have room for logins of 46 bytes.
    { "LoginMaxLength", &AccountFieldLimits.LoginMaxLength, 25, 1, 25 },
    { "PasswordMinLength", &AccountFieldLimits.PasswordMinLength, 5, 1, 64 },
    { "PasswordMaxLength", &AccountFieldLimits.PasswordMaxLength, 10, 1, 64 },
    { "EMailMinLength", &AccountFieldLimits.EMailMinLength, 1, 1, 255 },
    { "EMailMaxLength", &AccountFieldLimits.EMailMaxLength, 45, 1, 255 },
    { "AccountKeySize", &g_OnlineSettings.AccountKeySize, 1024, 1024,
      2048 }, // in bits: a certificate has no room for longer keys
    { "ReceiveNews", &g_OnlineSettings.ReceiveNews, 0, 0, 1 },
    { "MaxDownloads", &CNetMasterServer::s_MaxDownloads, 10, 1, 100 },
    { "MaxChecks", &CNetMasterServer::s_MaxUpToDateChecks, 10, 1, 100 },
    { "HttpTimeout", &CNetHttpClient::s_Timeout, 30, 5, 600, 1000 },
    { "MapRecordsAge", &g_OnlineSettings.MapRecordsAge, 3600, 1, kMaxSeconds },
    { "MapRecordsRetry", &g_OnlineSettings.MapRecordsRetry, 300, 1, kMaxSeconds },
    { "MapRecordsMax", &g_OnlineSettings.MapRecordsMax, 4, 1, 1000 },
    { "MapRecordsPeriod", &g_OnlineSettings.MapRecordsPeriod, 4, 1, kMaxSeconds },
    { "PlayerRecordsDelay", &g_OnlineSettings.PlayerRecordsDelay, 600, 1, kMaxSeconds },
    { "SoloGrace", &g_OnlineSettings.SoloGrace, 0, 0, kMaxSeconds },
    { "SoloAge", &g_OnlineSettings.SoloAge, 86400, 0, kMaxSeconds },
    { "SoloRetry", &g_OnlineSettings.SoloRetry, 600, 0, kMaxSeconds },
    { "LadderGrace", &g_OnlineSettings.LadderGrace, 0, 0, kMaxSeconds },
    { "LadderAge", &g_OnlineSettings.LadderAge, 86400, 0, kMaxSeconds },
    { "LadderRetry", &g_OnlineSettings.LadderRetry, 600, 0, kMaxSeconds },
    { "BuddiesPeriod", &g_OnlineSettings.BuddiesPeriod, 60, 1, kMaxSeconds },
    { "LiveUpdatePeriod", &g_OnlineSettings.LiveUpdatePeriod, 60, 1, kMaxSeconds },
    { "ZoneClickInterval", &g_OnlineSettings.ZoneClickInterval, 1, 1, kMaxSeconds },
};

} // namespace

void CGameNamedValues::ReplaceAndApply(std::vector<SGameNamedValue> values)
{
    // The old list is kept for the loop, since Find already searches the new one. A name in the
    // old list but not the new goes back to its Start; a name in neither leaves its variable
    // untouched.
    const std::vector<SGameNamedValue> former = std::exchange(m_Values, std::move(values));
    for (const SSetting& setting : kSettings) {
        if (const SGameNamedValue* const value = Find(setting.Name))
            *setting.Value = std::clamp(value->Value, setting.Min, setting.Max) * setting.Unit;
        else if (std::ranges::find(former, setting.Name, &SGameNamedValue::Name) != former.end())
            *setting.Value = setting.Start * setting.Unit;
    }
    CNetMasterServer::s_UsesSha256 = IsOn("UseSha256");
    // Rounds down to a multiple of 256, so 1500 becomes 1280. The table's minimum of 1024 is
    // itself a multiple, so a clamped size can't fall below it.
    g_OnlineSettings.AccountKeySize &= ~255u;
    SAccountFieldLimits& limits = AccountFieldLimits;
    // Each value was clamped on its own, so a minimum may still exceed its maximum. The maximum
    // wins: 20 and 12 become 12 and 12. This has to follow the loop, when both are final.
    limits.LoginMinLength = std::min(limits.LoginMinLength, limits.LoginMaxLength);
    limits.PasswordMinLength = std::min(limits.PasswordMinLength, limits.PasswordMaxLength);
    limits.EMailMinLength = std::min(limits.EMailMinLength, limits.EMailMaxLength);
}

// The first entry wins if a name occurs twice. The result points into m_Values, so don't keep it
// across ReplaceAndApply.
const SGameNamedValue* CGameNamedValues::Find(std::string_view name) const
{
    const auto found = std::ranges::find(m_Values, name, &SGameNamedValue::Name);
    return found == m_Values.end() ? nullptr : &*found;
}
