/*
 * Finds the files of a language and reads its texts from a gettext file into a dictionary.
 * LoadTranslations goes through the file line by line and gathers one SEntry at a time, for which
 * ReadQuoted decodes the quoted parts. An entry is complete only when the next "msgid" or the end
 * of the file is reached; Add then decides whether it gets into the dictionary.
 */
#include "game/application/content/translations.h"

#include "core/log.h"
#include "core/text/foreign_text.h"
#include "core/text/format.h"
#include "system/engine.h"
#include "system/fid.h"

#include <utility>

CSystemFid* FindTranslatedFile(const CFastString& language, const CFastStringInt& name, const CFastStringInt& ending)
{
    const CSystemEngine* const system = CSystemEngine::s_Instance;
    if (!system) return nullptr;
    const CFastStringInt path = FormatArgs(u"Translations\\%1\\%2_%1%3", { Widen(language), name, ending });
    for (CSystemFids* const root : { system->GetUserFolder(), system->GetDataFolder() })
        if (CSystemFid* const file = root ? root->GetFidByPath(path) : nullptr) return file;
    return nullptr;
}

namespace {

// Appends a text that stands in quotes. Returns false if it is damaged.
bool ReadQuoted(std::string_view quoted, CFastString& text)
{
    // The two texts belong together by position: "n" is at index 2 of kEscapes, and index 2 of
    // kMeanings is the line break. A new escape has to be added to both at the same place.
    constexpr std::string_view kEscapes = "\"\\ntr", kMeanings = "\"\\\n\t\r";
    // The test of the size is needed for a line that is a single quote, which both starts and ends
    // with one.
    if (quoted.size() < 2 || !quoted.starts_with('"') || !quoted.ends_with('"')) return false;
    quoted = quoted.substr(1, quoted.size() - 2);
    for (size_t i = 0; i < quoted.size(); ++i) {
        if (quoted[i] == '"') return false;
        if (quoted[i] == '\\') {
            const size_t escape = ++i < quoted.size() ? kEscapes.find(quoted[i]) : kEscapes.npos;
            if (escape == kEscapes.npos) return false;
            text += kMeanings[escape];
        } else
            text += quoted[i];
    }
    return true;
}

// Returns a bit for each of "%1" to "%9" that the text has.
u32 ListPlaceholders(std::u16string_view text)
{
    u32 found = 0;
    // Also ends for an empty text: size() - 1 then wraps around to the value of npos, which is not
    // less than itself. "%2 beats %1" gives the bits 2 and 1, thus 6, so the order of the
    // placeholders does not matter.
    for (size_t at = 0; (at = text.find(u'%', at)) < text.size() - 1; at += 2)
        if (const char16_t digit = text[at + 1]; digit >= u'1' && digit <= u'9') found |= 1u << (digit - u'0');
    return found;
}

struct SEntry {
    CFastString Source, Translation, Other;
    bool IsFuzzy = false; // a program has guessed the translation, and nobody has checked it yet
    bool IsDamaged = false;
};

void Add(CClassicI18n::CDictionary& texts, const SEntry& entry)
{
    // The header of a gettext file is an entry with an empty source, so it is dropped here, too. A
    // text that is left out is simply missing from the dictionary.
    if (entry.Source.empty() || entry.Translation.empty() || entry.IsFuzzy || entry.IsDamaged) return;
    const CFastStringInt source = FromUtf8OrLatin1(entry.Source), translation = FromUtf8OrLatin1(entry.Translation);
    // Without its "%1", a message would not tell the name of a player, for instance.
    if (ListPlaceholders(source) == ListPlaceholders(translation)) texts[source] = translation;
}

} // namespace

CClassicI18n::CDictionary LoadTranslations(const CFastString& language)
{
    CSystemFid* const file = FindTranslatedFile(language, u"Texts", u".po");
    const std::unique_ptr<CClassicBuffer> buffer = file ? file->OpenForReading() : nullptr;
    if (!buffer) return {};
    const std::vector<u8> bytes = buffer->ReadRest();
    std::string_view content(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    if (content.starts_with(kUtf8Mark)) content.remove_prefix(kUtf8Mark.size());

    CClassicI18n::CDictionary texts;
    SEntry entry;
    // Points into `entry`, and stays valid when a new entry is assigned, because that happens in
    // place. Lines that begin with a quote continue the text it points to.
    CFastString* text = &entry.Other; // what the line belongs to
    bool isNextFuzzy = false;
    u32 number = 0;
    for (const CFastString& whole : Split(content, "\n", false)) {
        ++number;
        std::string_view line = Trim(whole);
        if (line.starts_with("#,") && line.find("fuzzy") != line.npos) isNextFuzzy = true;
        if (line.starts_with("#~")) isNextFuzzy = false; // the mark was for a text that the game no longer has
        if (line.empty() || line.starts_with('#')) continue;
        if (!line.starts_with('"')) {
            const std::string_view keyword = line.substr(0, line.find_first_of(kBlanks));
            if (keyword == "msgid") {
                // Stores the entry before, which is complete now. For the first "msgid", that
                // entry is still empty, and Add ignores it.
                Add(texts, entry);
                entry = { .IsFuzzy = std::exchange(isNextFuzzy, false) };
            }
            // Keywords such as "msgctxt", "msgid_plural" and "msgstr[0]" go to Other, which is
            // never read. An entry that has only numbered translations is thus left out.
            text = keyword == "msgid" ? &entry.Source : keyword == "msgstr" ? &entry.Translation : &entry.Other;
            line = keyword.starts_with("msg") ? TrimLeft(line.substr(keyword.size())) : std::string_view();
        }
        if (ReadQuoted(line, *text)) continue;
        // Spoils only this entry. The loop goes on, and the next "msgid" starts a fresh one.
        entry.IsDamaged = true;
        Log("A text is not translated, because line " + std::to_string(number) + " is damaged in " +
            ToUtf8(file->GetFullFileName()));
    }
    Add(texts, entry);
    return texts;
}
