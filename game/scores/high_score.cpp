/*
 * Holds one line of a ranking, read from an archive or from XML, and turns scores and ranks into
 * text. Both ways of reading end with a normalized name and a call of SetRank, which derives
 * RankText, a field that no chunk stores.
 */
#include "game/scores/high_score.h"

#include "core/chunk_rows.h"
#include "core/members/member_tags.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "core/text/time_text.h"
#include "game/player_name.h"
#include "game/scores/known_scores.h"
#include "net/master/account_rules.h"
#include "xml/fields.h"

// Chunks 0x002 and 0x004 are the ones that are saved, and together they carry the same fields as
// 0x003. Chunks 0x000 and 0x001 have no Count, so reading them does not set it.
MW_CLASS_TABLE(CGameHighScore) = {
    .ClassId = 0x03047000,
    .Factory = MwNew<CGameHighScore>,
    .MemberTags = kReadOnlyForScripts | kUserText,
    .Members = {
        FIELD(Name, SET(SetName)),
        FIELD(Time),
        FIELD(Score),
        FIELD(Rank, SET(SetRank)),
        FIELD(Count),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.Time, it.Rank, it.Name, it.Score)},
        {0x001, kReadOnly, STORES(it.Time, it.Rank, it.Name, it.Score, it.Login)},
        {0x002, kSaved, STORES(it.Time, it.Rank, it.Count, it.Name, it.Score, it.Login)},
        {0x003, kReadOnly, STORES(it.Time, it.Rank, it.Count, it.Name, it.Score, it.Login, it.InfoText, it.LinkText)},
        {0x004, kSaved | kSkippable, STORES(it.InfoText, it.LinkText)},
    },
};

void CGameHighScore::SetName(const CFastStringInt& name)
{
    Name = name;
    NormalizePlayerName(Name);
}

void CGameHighScore::SetRank(const u32& rank)
{
    Rank = rank;
    // GetPlaceOf reads Rank, which must therefore be assigned first. The text is empty for 0,
    // 0xFFFFFFFE and 0xFFFFFFFF.
    RankText = GetPlaceOf(*this) ? WidenLatin1(Grouped(rank)) : u"";
}

void CGameHighScore::OnArchiveRead()
{
    SetRank(Rank);
    NormalizePlayerName(Name);
}

void CGameHighScore::ReadFromXml(const TiXmlElement& entry)
{
    const CXmlShortNameChildFields fields(entry);
    Login = NormalizeLogin(fields.Text("l"), false);
    Time = fields.Number("t");
    Score = fields.TextInt("s");
    Count = fields.Number("c");
    InfoText = fields.TextInt("f");
    LinkText = fields.Text("u");
    SetName(fields.TextInt("n"));
    SetRank(fields.Number("r"));
}

CFastString FormatScoreValue(u32 value, bool asTime)
{
    // Both markers are caught before the cast below, which would turn them into the times -1 and
    // -2.
    if (value == kNoScore || value == kAlsoNoScore) return "--:--.--";
    return asTime ? FormatTimeWithHundredths(s32(value)) : Grouped(value);
}

CFastStringInt FormatNumberWithSuffix(u32 value, std::u16string_view suffix)
{
    // No space is put in between, so a suffix that needs one has to start with it.
    return WidenLatin1(Grouped(value)) + CFastStringInt(suffix);
}

CFastStringInt FormatLadderRank(u32 rank, u32 total, bool noPrefix)
{
    const auto translate = [](std::u16string_view text) {
        return CFastStringInt(CClassicI18n::s_Instance.Translate(text));
    };
    // The total is tested first, so a total of 0 gives "Unknown" even for a rank of 0xFFFFFFFF.
    if (total == 0) return translate(u"|Ladder|Unknown");
    if (rank == 0xFFFFFFFF) return translate(u"|Ladder|Not ranked");
    CFastStringInt text = noPrefix ? CFastStringInt() : translate(u"|Ladder|Rank: ");
    text += WidenLatin1(Grouped(rank));
    if (total != 0xFFFFFFFF) text += u" / " + WidenLatin1(Grouped(total));
    return text;
}
