/*
 * Turns the outcome of a web request into one s32 code, and such a code into a text for the
 * player. GetNetMasterErrorText also takes codes that the master server answered, so both kinds
 * share one range of numbers.
 */
#include "net/master/errors.h"

#include "core/text/format.h"
#include "core/text/i18n.h"
#include "net/http/result.h"

#include <algorithm>

static std::u16string_view Translate(std::u16string_view text) { return CClassicI18n::s_Instance.Translate(text); }

s32 GetHttpResultError(const CNetHttpResult& result)
{
    using enum CNetHttpResult::EStatus;
    if (result.Status == Done) return 0;
    if (result.Status == Stopped || result.Status == Cancelled) return kNetCancelled;
    // A failure without a number still needs a code other than 0, because 0 means done.
    return result.HttpError != 0 ? s32(result.HttpError) : kNetServerError;
}

CFastStringInt GetNetMasterErrorText(s32 code)
{
    constexpr struct {
        s32 Code;
        const char16_t* Text;
    } kTexts[] = {
        { 0, u"No error" },
        { 1, u"" },
        { 2, u"Internal error" },
        { 3, u"Unknown error" },
        { 407, u"Bad proxy configuration" },
        { 12007, u"Server unknown or not connected to the Internet" },
        { kNetBadReply, u"Incorrect server reply" },
        { kNetServerError, u"Internal server error" },
        { kNetNotConnected, u"Not connected" },
        { kNetNoInternet, u"Could not init internet" },
        { kNetCancelled, u"Cancelled" },
        { -6, u"No data received" },
        { -7, u"No data to send" },
        { kNetInvalidUrl, u"Invalid URL" },
    };
    // These share one text with the number behind it, as in "Cannot connect to the server
    // (12029)". kTexts is searched first, so a code listed there does not get here.
    constexpr s32 kNoConnection[] = { 404, 12002, 12009, 12029, 12031 };
    const auto* const known = std::ranges::find(kTexts, code, &std::remove_cvref_t<decltype(*kTexts)>::Code);
    if (known != std::end(kTexts)) return CFastStringInt(Translate(known->Text));
    if (std::ranges::find(kNoConnection, code) != std::end(kNoConnection))
        return CFastStringInt(Translate(u"Cannot connect to the server")) + WidenLatin1(Format(" (%d)", code));
    // Grouped splits the digits: 12345 gives "http error 12 345".
    return FormatArgs(Translate(u"http error %1"), { WidenLatin1(Grouped(u32(code))) });
}

bool IsLoginRefused(s32 code)
{
    constexpr s32 kErrors[] = { 7, 8, 9, 13, 15, 16, 17, 80, 90 };
    return std::ranges::find(kErrors, code) != std::end(kErrors);
}
