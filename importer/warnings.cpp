#include "importer/warnings.h"

#include "core/log.h"
#include "core/text/foreign_text.h"
#include "platform/files.h"
#include "system/paths.h"

#include <algorithm>
#include <set>

static const CWarningPlace* s_Innermost = nullptr;
static std::set<CFastString> s_Told;      // the lines logged for the present file, so that none is repeated
static std::set<CFastString> s_ToldInRun; // the texts that were told of any place
static CFastString s_Fault, s_Flaw;       // of the present file

// Turns a text into one line of UTF-8, without blanks and colons at its end. The text may contain names that other
// programs wrote, also in Latin-1.
static CFastString ToOneLine(std::string_view text)
{
    CFastString line = ToUtf8(FromUtf8OrLatin1(text));
    std::ranges::replace_if(
        line, [](char c) { return u8(c) < ' '; }, ' ');
    line.erase(line.find_last_not_of(" :") + 1);
    return line;
}

// Returns the words before the first reason or advice, or an empty text if there is neither.
static CFastString GetFirstWords(const CFastString& text)
{
    for (size_t at = text.find(' '); at != text.npos; at = text.find(' ', at + 1))
        if (at > 1 && std::string_view(",.:").find(text[at - 1]) != text.npos && text[at - 2] != ' ')
            return text.substr(0, at - 1);
    return {};
}

CWarningPlace::CWarningPlace(std::string_view place) : Place(ToOneLine(place)), Outer(std::exchange(s_Innermost, this))
{
    if (!Outer) s_Fault = s_Flaw = {}; // a skin has several files, but only one outcome
}

CWarningPlace::~CWarningPlace()
{
    s_Innermost = Outer;
    if (!Outer) s_Told.clear();
}

void Warn(std::string_view text)
{
    CFastString places;
    for (const CWarningPlace* place = s_Innermost; place; place = place->Outer)
        places = place->Place + (places.empty() ? " : " : ", ") + places;
    while (!text.empty()) {
        const size_t end = std::min(text.find("\r\n"), text.size());
        const CFastString line = ToOneLine(text.substr(0, end));
        if (!line.empty() && (!s_Innermost || s_Told.insert(places + line).second)) {
            const bool isKnown = s_Innermost && !s_ToldInRun.insert(line).second;
            const CFastString firstWords = isKnown ? GetFirstWords(line) : "";
            Log(places + (firstWords.empty() ? line : firstWords + " (see above)"));
        }
        text.remove_prefix(std::min(end + 2, text.size()));
    }
}

void Warn(std::u16string_view text) { Warn(ToUtf8(text)); }

void ForgetWarnings() { s_ToldInRun.clear(); }

void WarnOfFailedWrite(std::u16string_view path, const SResult& failure)
{
    Log("Cannot write file " + HostPath(path) + " : " + ToUtf8(failure.Why));
    NoteFailedWrite(path, failure);
}

void NoteFailedWrite(std::u16string_view path, const SResult& failure)
{
    NoteFault("Cannot write in " + HostPath(PathGetFolder(path)) + " : " + ToUtf8(failure.Why));
}

void NoteFault(std::string_view text)
{
    if (s_Fault.empty()) s_Fault = ToOneLine(text);
}

void WarnOfFault(std::string_view text)
{
    if (!s_Fault.empty()) return;
    Warn(text);
    NoteFault(text);
}

void NoteFlaw(std::string_view text)
{
    if (s_Flaw.empty()) s_Flaw = ToOneLine(text);
}

void WarnOfFlaw(std::string_view text)
{
    Warn(text);
    NoteFlaw(text);
}

CFastString TakeFaultOrFlaw(bool hasFailed)
{
    const CFastString fault = std::exchange(s_Fault, {}), flaw = std::exchange(s_Flaw, {});
    return hasFailed ? fault : flaw;
}
