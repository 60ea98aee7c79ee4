/*
 * Keeps the player's own scores: one class holds a score with an entry per zone, the other a
 * campaign's skill points and medal scores. Both look entries up by a linear search and add a
 * missing one on demand, so callers need not create anything first. What is saved passes through
 * the chunk tables; the fetch states are left out.
 */
#include "game/scores/player_scores.h"

#include "core/chunk_rows.h"

#include <algorithm>

MW_CLASS_TABLE(CGamePlayerOfficialScores) = {
    .ClassId = 0x03095000,
    .Factory = MwNew<CGamePlayerOfficialScores>,
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, it.ArchiveScores(archive))},
    },
};

MW_CLASS_TABLE(CGameCampaignPlayerScores) = {
    .ClassId = 0x030EA000,
    .Factory = MwNew<CGameCampaignPlayerScores>,
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, {
            DoFields(archive, it.CampaignId, it.ServerDataDate, it.Skill);
            DoList(archive, it.MedalScores, 28);
        })},
    },
};

void CGamePlayerOfficialScores::ArchiveScores(CClassicArchive& archive)
{
    DoFields(archive, Login, NickName, Value);
    archive.DoCount(&m_Zones, 8);
    for (SZone& zone : m_Zones) {
        DoFields(archive, zone.Zone, zone.Score);
        // An entry read without a score gets an empty one, because callers use the pointer of a
        // found zone without a check.
        if (!zone.Score) zone.Score = new CGameHighScore;
    }
}

CGameHighScore* CGamePlayerOfficialScores::FindZone(std::u16string_view zone) const
{
    const auto found = std::ranges::find(m_Zones, zone, &SZone::Zone);
    return found == m_Zones.end() ? nullptr : found->Score.Get();
}

CGameHighScore& CGamePlayerOfficialScores::EnsureZone(const CFastStringInt& zone)
{
    if (CGameHighScore* const known = FindZone(zone)) return *known;
    return *m_Zones.emplace_back(SZone{ zone, new CGameHighScore }).Score;
}

void CGameCampaignPlayerScores::SMedalScore::Archive(CClassicArchive& archive)
{
    DoFields(archive, MapTypeCode, Value);
}

SGameScoreValue& CGameCampaignPlayerScores::GetValue(u32 mapTypeCode)
{
    if (mapTypeCode == kSkillPoints) return Skill;
    const auto found = std::ranges::find(MedalScores, mapTypeCode, &SMedalScore::MapTypeCode);
    // The reference points into the vector, so a later call that adds another map type can
    // invalidate it.
    return (found == MedalScores.end() ? MedalScores.emplace_back(SMedalScore{ .MapTypeCode = mapTypeCode }) : *found)
        .Value;
}

void CGameCampaignPlayerScores::Reset()
{
    Skill = {};
    for (SMedalScore& score : MedalScores) score.Value = {};
}
