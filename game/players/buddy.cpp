/*
 * Keeps what is known of a friend, and fills it from two sources: a versioned binary record and an
 * XML entry. Nicknames from both pass through NormalizePlayerName. Ranks and points per campaign
 * are kept in a list that is searched by the campaign's id.
 */
#include "game/players/buddy.h"

#include "core/archive_fields.h"
#include "core/text/xml_tree.h"
#include "game/player_name.h"
#include "system/packs/pack_manager.h"
#include "xml/fields.h"

#include <algorithm>

MW_CLASS_TABLE(CGameBuddy) = {
    .ClassId = 0x03153000,
    .Factory = MwNew<CGameBuddy>,
    .Members = {
        FIELD(Login),
        FIELD(NickName, SET(SetNickName)),
        FIELD(Path),
        FIELD(SkillsRank),
        FIELD(SkillsPoints),
        FIELD(LadderRank),
        FIELD(LadderPoints),
        FIELD(Invited),
        FIELD(WaitingConfirmation),
        FIELD(CanReceiveMessages),
        FIELD(IsUsed),
        FIELD(IsOnline),
        NODE(Server, CMwNod),
        NODE(Avatar, CGameAvatar),
        NODE(League, CGameLeague),
    },
};

// The order of these fields is part of the stored record.
static void DoField(CClassicArchive& archive, CGameBuddy::SLadder& ladder)
{
    DoFields(archive, ladder.Id, ladder.Rank, ladder.Points);
}

void CGameBuddy::ArchiveRecord(CClassicArchive& archive, u32 version)
{
    // When reading, this replaces the argument with the version found in the record, and the
    // conditions below follow that one.
    archive.DoNat32(&version);
    // The unnamed values here and in the next line hold places in the record: they are written as
    // zeros, and what is read into them is dropped.
    if (version == 0) return DoFields(archive, Login, u32(), u64());
    DoFields(archive, Login, NickName, u32(), u32(), SkillsRank, SkillsPoints, LadderRank, LadderPoints);
    if (!archive.IsWriting) NormalizePlayerName(NickName);
    CSystemPackManager::ArchivePackDescRef(archive, &PackRef, false);
    // Later versions only append. A record of version 3 ends after the ladders, so Path and
    // CanReceiveMessages keep the values they had.
    if (version >= 2) DoFields(archive, Invited, WaitingConfirmation);
    if (version >= 3) DoList(archive, Ladders, 12);
    if (version >= 4) DoFields(archive, Path);
    if (version >= 5) DoFields(archive, CanReceiveMessages);
}

void CGameBuddy::SetNickName(const CFastStringInt& name)
{
    NickName = name;
    NormalizePlayerName(NickName);
}

void CGameBuddy::ReadFromXml(const TiXmlElement& entry)
{
    const CXmlShortNameChildFields fields(entry);
    SetNickName(fields.TextInt("n"));
    Path = fields.TextInt("p");
    // 0xFFFFFFFF means unknown, as in a new object. A value that the entry lacks therefore
    // overwrites an older one.
    SkillsRank = fields.Number("sr", 0xFFFFFFFF);
    SkillsPoints = fields.Number("sp", 0xFFFFFFFF);
    LadderRank = fields.Number("lr", 0xFFFFFFFF);
    LadderPoints = fields.Number("lp", 0xFFFFFFFF);
    // A missing "w" counts as 1, so the friend is still waiting for confirmation.
    WaitingConfirmation = fields.Number("w", 1) != 0;
    Invited = fields.Flag("i");
    IsOnline = fields.Flag("o");
    const TiXmlElement* const server = entry.FirstChildElement("s");
    // Without a server that has content, or without a reader, the former server is dropped.
    Server = server && server->FirstChildElement() && s_ReadServer ? s_ReadServer(*server) : nullptr;
    const TiXmlElement* const medals = entry.FirstChildElement("m");
    for (auto* medal = medals ? medals->FirstChildElement("i") : nullptr; medal;
         medal = medal->NextSiblingElement("i")) {
        const CXmlShortNameChildFields ofMedal(*medal);
        // Known campaigns are updated in place, and those that the entry does not mention keep
        // their ladder. If a campaign comes twice, the last one counts.
        SLadder& ladder = GetOrAddLadder(CMwId(ofMedal.Text("c")));
        // A missing rank becomes -1 by the cast, the same as in a new SLadder.
        ladder.Rank = s32(ofMedal.Number("r", 0xFFFFFFFF));
        ladder.Points = ofMedal.Number("v");
    }
}

CGameBuddy::SLadder* CGameBuddy::FindLadder(CMwId campaignId)
{
    // The result points into the vector, so it is valid only until a ladder is added.
    const auto found = std::ranges::find(Ladders, campaignId, &SLadder::Id);
    return found == Ladders.end() ? nullptr : &*found;
}

CGameBuddy::SLadder& CGameBuddy::GetOrAddLadder(CMwId campaignId)
{
    SLadder* const known = FindLadder(campaignId);
    // Adding may move the vector's elements, which invalidates pointers and references from
    // earlier calls.
    return known ? *known : Ladders.emplace_back(SLadder{ .Id = campaignId });
}
