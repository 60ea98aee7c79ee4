#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class TiXmlElement;

inline constexpr u32 kNoScore = 0xFFFFFFFF, kAlsoNoScore = 0xFFFFFFFE;

// A line of a ranking.
class CGameHighScore : public CMwNod {
    MW_CLASS(CGameHighScore, CMwNod)

    void SetName(const CFastStringInt& name);
    void SetRank(const u32& rank);
    void ReadFromXml(const TiXmlElement& entry);
    void OnArchiveRead() override;

    const CFastStringInt& GetName() const { return Name; }
    u32 GetRank() const { return Rank; }

    CFastString Login;
    u32 Time = kNoScore; // the time in ms, or another score
    CFastStringInt Score;
    CFastStringInt RankText;
    u32 Count = 0xFFFFFFFF; // number of players in the ranking
    CFastStringInt InfoText;
    CFastString LinkText;

private:
    CFastStringInt Name;
    u32 Rank = 0;
};

CFastString FormatScoreValue(u32 value, bool asTime); // "1:23.45", "1 234 567"; "--:--.--" when there is no score
CFastStringInt FormatNumberWithSuffix(u32 value, std::u16string_view suffix);
// "Rank: 12 / 3 400". A total of 0xFFFFFFFF is not shown.
CFastStringInt FormatLadderRank(u32 rank, u32 total, bool noPrefix = false);
