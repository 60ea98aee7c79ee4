/*
 * Holds what lists show of a map without opening the whole map: data from the file's header
 * chunks, and the player's medals, times and rankings. ReadFromFid fills the first part and can be
 * repeated on the same info when the file has changed; a stamp of the file's size and time tells
 * whether it has. The second part belongs to the map's uid, so SetIdent drops it when another uid
 * arrives. Comments and thumbnail are read from the file on demand, and the comments are then
 * kept.
 */
#include "game/map/lists/challenge_info.h"

#include "core/class_registry.h"
#include "core/members/member_tags.h"
#include "core/text/format.h"
#include "core/text/user_text.h"
#include "game/map/collection_names.h"
#include "game/map/document/challenge_header.h"
#include "game/map/script_name.h"
#include "game/scores/scores.h"
#include "game/user_folders.h"
#include "platform/files.h"
#include "platform/text.h"
#include "plug/file/image_codecs.h"
#include "plug/font/text_state.h"
#include "system/paths.h"
#include "system/read_header_chunk.h"

#include <algorithm>

constexpr SMwEnum kMapKindNames{ "EMapKind", EnumOf<EMapKind>.Values };
constexpr SMwEnum kMedalNames{ "EMedal", EnumOf<EMedal>.Values };

MW_CLASS_TABLE(CGameCtnChallengeInfo) = {
    .ClassId = 0x03044000,
    .MemberTags = kForScripts | kUserText,
    .Members = {
        VALUE(CFastStringInt, Comments, .Access = kRead, .Tags = kForScripts | kUserTextLines, GET(GetComments)),
        FIELD(CopperPrice, .Access = kRead),
        VALUE(CFastString, CollectionName, .Access = kRead, GET(GetCollectionName)),
        FIELD_AS(AuthorLogin, Author.Login, .Access = kRead),
        FIELD_AS(AuthorNickName, Author.NickName, .Access = kRead),
        FIELD_AS(AuthorZonePath, Author.ZonePath, .Access = kRead),
        SCRIPT_NAME(MapType, MapType),
        SCRIPT_NAME(MapStyle, MapStyle),
        FIELD(Unlocked, .Access = kRead),
        VALUE(CFastStringInt, NameForUi, .Access = kRead, GET(GetNameForUi)),
        VALUE(CFastString, CopperString, .Access = kRead, GET(GetCopperString)),
        FIELD(MapCoordOrigin, .Access = kRead),
        FIELD(MapCoordTarget, .Access = kRead),
        FIELD(CreatedWithEditorSimple, .Access = kRead),
        ENUM_FIELD(Kind, kMapKindNames, .Access = kRead),
        FIELD(LapRace, .Access = kRead),
        ENUM_FIELD(Medal, kMedalNames, .Access = kRead),
        ENUM_FIELD(OfficialMedal, kMedalNames, .Access = kRead),
        FIELD(BestTime, .Access = kRead),
        FIELD(OfficialBestRecord, .Access = kRead),
        FIELD(GoldTime, .Access = kRead),
        FIELD(OfficialSkillMedal, .Access = kRead),
        NODE(SoloScores, CGameHighScore, .Access = kRead),
        NODE(GeneralOfficialScores, CGameChallengeScores, .Access = kRead),
    },
};

// The content's class decides and not the file's extension. The check for existence comes first,
// so a missing file is never asked for its class.
bool IsMapFile(CSystemFid& fid)
{
    return fid.Exists() && IsClassIdKindOf(fid.GetContentClassId(), ClassIdOf<CGameCtnChallenge>);
}

CFastString CGameCtnChallengeInfo::GetCollectionName() const
{
    return CFastString(::GetCollectionName(MapIdent.Collection));
}

// The name's own style codes are removed because they could end the grey, and whatever could still
// be read as a code is escaped.
CFastStringInt CGameCtnChallengeInfo::GetNameForUi() const
{
    return Unlocked ? Name : u"$aaa" + EscapeStyleCodes(StripStyleCodes(Name)); // $aaa is grey, for a locked map
}

CFastString CGameCtnChallengeInfo::GetCopperString() const
{
    // Prices of 0 and 1 give an empty text; 2 gives "2C".
    return CopperPrice < 2 ? CFastString() : std::to_string(CopperPrice) + 'C';
}

// Both parts must stay equal for a file to count as unchanged. A rewrite that keeps size and time
// goes unnoticed.
static std::pair<u64, u64> StampOf(const CSystemFid& fid)
{
    const SFileStatus status = GetFileStatus(fid.GetFullFileName());
    return { status.Size, status.LastWriteTime };
}

bool CGameCtnChallengeInfo::IsFileUnchanged() const { return GetFid() && m_FileStamp == StampOf(*GetFid()); }

void CGameCtnChallengeInfo::ReadFromFid(CSystemFid& fid)
{
    // Taken before the header is read. If the file changes in the meantime, the stamp is the older
    // one and the change is noticed at the next comparison.
    m_FileStamp = StampOf(fid);
    // Forces GetComments to read the new file's text when it is next asked.
    m_Comments.reset();
    constexpr size_t kLongName = 40;
    constexpr u32 kFirstGoodLightMap = 5;
    // The header's kind overwrites Kind below, so membership in a campaign is noted here and put
    // back at the end.
    const bool wasInCampaign = Kind == EMapKind::Campaign || Kind == EMapKind::OtherCampaign;
    const bool wasInternal = Kind == EMapKind::Campaign;
    bool isRace = false;
    SGameCtnIdentifier ident = MapIdent;
    // Without either chunk the former identifier stays. The name found here is only provisional:
    // the next chunk, if present, replaces it together with the identifier and the kind.
    if (SGameCtnChallengeSummary summary; ReadHeaderChunk(fid, 0x03043002, summary)) {
        ident = summary.IdentifierOfOldFiles;
        Name = std::move(summary.MapNameOfOldFiles);
        SMedalTimes::operator=(summary);
        AuthorScore = summary.AuthorScore;
        CopperPrice = summary.CopperPrice;
        LapRace = summary.IsLapRace;
        CreatedWithEditorSimple = summary.CreatedWithEditorSimple;
        Kind = EMapKind(summary.Kind);
        isRace = summary.MapTypeCode == EMapTypeCode::Race;
    }
    if (SGameCtnChallengeDescription description; ReadHeaderChunk(fid, 0x03043003, description)) {
        ident = description.Identifier;
        Name = std::move(description.MapName);
        DecorationIdent = description.DecorationIdentifier;
        Kind = EMapKind(description.Kind);
        // The version is 0 if there is no light map.
        const u32 lightMapVersion = description.LightMapVersion;
        // Version 3 counts as old, 5 does not, and neither does 0.
        HasOldLightMap = lightMapVersion != 0 && lightMapVersion < kFirstGoodLightMap;
        MapCoordOrigin = description.MapCoordOrigin;
        MapCoordTarget = description.MapCoordTarget;
        PackMask = description.PackMask;
        TitleId = description.TitleId;
        MapType = std::move(description.MapType);
        MapStyle = std::move(description.MapStyle);
        // Either chunk can make the map a race, so the result of the first must not be
        // overwritten.
        isRace |= Kind == EMapKind::Solo;
    }
    // Called once, with the final identifier. Setting the one from the first chunk on the way
    // could look like a change of uid and would discard the player's scores.
    SetIdent(ident);
    // A map type given in the file has precedence; only an empty one is filled in.
    if (isRace && MapType.empty()) MapType = u"Skarnvelde\\Race";
    Author = ReadVersionedHeaderChunk<SGameCtnAuthorInfo>(fid, 0x03043008, 1);
    for (CFastStringInt* text : { &Name, &Author.NickName, &Author.ZonePath }) MakeOneLine(*text);

    // Servers once sent maps under their uid instead of their name. Such a map gets the name of its file.
    const bool isNamedByUid =
        Name.size() >= kLongName && MapIdent.Id.IsAssigned() && Name.starts_with(Widen(MapIdent.Id.GetText()));
    // The name must be settled before SetFid, which passes it on.
    if (Name.empty() || isNamedByUid) Name = PathGetFileNameNoExt(fid.FileName);
    SetFid(&fid);
    // Restores the campaign kind, except where the file now says InProgress or Site, which
    // SetCampaignKind respects.
    if (wasInCampaign) SetCampaignKind(wasInternal);
}

void CGameCtnChallengeInfo::SetFid(CSystemFid* fid)
{
    CGameFid::SetFid(Name, fid, kMapsFolder);
    // Remembered apart from the fid, so that IsFileGone can tell a map that lost its file from one
    // that never had any.
    m_HadFile = fid != nullptr;
}

bool CGameCtnChallengeInfo::IsFileGone() const
{
    // An unchanged stamp settles the matter without looking at the file's content. Otherwise the
    // file may have been replaced by something that is no map, which counts as gone, too.
    return m_HadFile && !(GetFid() && (IsFileUnchanged() || IsMapFile(*GetFid())));
}

void CGameCtnChallengeInfo::SetCampaignKind(bool isInternal)
{
    if (Kind != EMapKind::InProgress && Kind != EMapKind::Site)
        Kind = isInternal ? EMapKind::Campaign : EMapKind::OtherCampaign;
}

void CGameCtnChallengeInfo::ResetCampaignKind()
{
    if (Kind != EMapKind::Campaign && Kind != EMapKind::OtherCampaign) return;
    // Must come before reading: with a campaign kind still set, ReadFromFid would restore it. The
    // kind from the file then replaces Custom, which stays if there is no map file to read.
    Kind = EMapKind::Custom;
    if (GetFid() && IsMapFile(*GetFid())) ReadFromFid(*GetFid());
}

CSystemFid* CGameCtnChallengeInfo::GetSideImageFid() const
{
    CSystemFid* const fid = GetFid();
    // Looks in the map's own folder for an image that goes by the map's file name.
    return fid && fid->Folder ? fid->Folder->FindFidByNameAndClass(fid->FileName, ClassIdOf<CPlugFileImg>) : nullptr;
}

CMwNodRef<CPlugFileImg> CGameCtnChallengeInfo::GetThumbnail()
{
    CSystemFid* const fid = GetFid();
    if (!fid || !fid->Folder) return nullptr;
    SGameCtnChallengeThumbnail thumbnail;
    const bool isThere = ReadHeaderChunk(*fid, 0x03043007, thumbnail);
    CSystemFid* const side = GetSideImageFid();
    const CMwNodRef<CPlugFileImg> image = side ? LoadNodRefFromFid<CPlugFileImg>(*side) : nullptr;
    // An image beside the map wins over the one in its header, which also steps in if the image
    // cannot be loaded. With neither, the result is null.
    return image || !isThere ? image : DecodeImage(EImageCodec::Jpeg, thumbnail.Jpeg);
}

const CFastStringInt& CGameCtnChallengeInfo::GetComments() const
{
    SGameCtnChallengeThumbnail thumbnail;
    if (!m_Comments && GetFid()) ReadHeaderChunk(*GetFid(), 0x03043007, thumbnail);
    // Empty comments are stored as well, so a map without any is not read again on each call. The
    // returned reference refers to the cached text, which ReadFromFid discards.
    return m_Comments ? *m_Comments : m_Comments.emplace(std::move(thumbnail.Comments));
}

EMedal CGameCtnChallengeInfo::GetMedalForTime(u32 time) const { return GetRaceMedal(time, *this); }

u32 CGameCtnChallengeInfo::GetNextMedalTime(EMedal medal) const
{
    // Indexed by the medal the player has, giving the time to beat next. Bronze is 2, so it picks
    // the silver time; with the author medal, only the player's own best time is left. A value
    // beyond the table gives kNoScore.
    const u32 times[] = { BronzeTime, BronzeTime, SilverTime, GoldTime, AuthorTime, BestTime };
    return u32(medal) < std::size(times) ? times[u32(medal)] : kNoScore;
}

void CGameCtnChallengeInfo::SetPlayerRecord(const SGamePlayerMapScore* record)
{
    Medal = EMedal::None;
    BestTime = kNoScore;
    // An empty record resets the official fields as well, so null clears the player's whole record
    // except for the lists of scores.
    if (!record) return SetFromScoreRecord({});
    // For other map types BestTime stays at kNoScore, and the medal rests on the record.
    if (IsRaceMapType()) BestTime = record->BestTime;
    Medal = std::max(EMedal(record->Medal), GetMedalForTime(BestTime)); // the author may have changed the times
    // The author's score is added under an empty login. Calling this again finds that entry and
    // replaces it instead of adding a second one.
    if (!IsRaceMapType() || Medal < EMedal::Gold) return;
    // Once the player has the gold medal, the author's time is also listed among the scores.
    AddSoloScore(Author.NickName.empty() ? FromUtf8(MapIdent.Author.GetText(true)) : Author.NickName, AuthorTime, {});
}

void CGameCtnChallengeInfo::SetIdent(const SGameCtnIdentifier& ident)
{
    const CMwId former = std::exchange(MapIdent, ident).Id;
    // Only the uid counts: a change of author or collection keeps the scores. So does the first
    // uid an info receives, because records set before belong to no other map.
    if (former == ident.Id || !former.IsAssigned()) return;
    SetPlayerRecord(nullptr);
    SoloScores.clear();
    GeneralOfficialScores = nullptr;
}

// The names of the fields mislead: OfficialRank and OfficialRankCount take the former and the
// present skill points, and OfficialSecondRank and OfficialSecondRankCount the former and the
// present place. SetOfficialRanking fills them the same way, and the skill methods below depend on
// it.
void CGameCtnChallengeInfo::SetFromScoreRecord(const SGamePlayerMapScore& record)
{
    OfficialRankingDate = record.OfficialRankingDate;
    OfficialRecordDate = record.OfficialRecordDate;
    OfficialRank = record.OfficialFormerSkillPoints;
    OfficialRankCount = record.OfficialSkillPoints;
    OfficialSecondRankCount = record.OfficialPlace;
    OfficialSecondRank = record.OfficialFormerPlace;
    OfficialMedal = EMedal(record.OfficialMedal);
    OfficialRecordExtra = record.OfficialRecordExtra;
    OfficialPrevBestRecord = record.OfficialPrevBestRecord;
    OfficialBestRecord = record.OfficialBestRecord;
    // Has to follow the assignment of OfficialRankCount, from which the level is computed.
    OfficialSkillMedal = GetSkillLevel();
}

EMedal CGameCtnChallengeInfo::SetOfficialRanking(const SRanking& ranking)
{
    SetPackedTimeLocalNow(OfficialRankingDate);
    OfficialRank = ranking.FormerSkillPoints;
    OfficialRankCount = ranking.SkillPoints;
    OfficialSecondRank = ranking.FormerPlace;
    OfficialSecondRankCount = ranking.Place;
    // Comes after the skill points are stored, because it computes the skill level from them.
    SetOfficialRecord(ranking.Record);
    // The medal can only rise here: a ranking with a slower time does not take away a better
    // medal.
    return Medal = std::max(Medal, GetMedalForTime(ranking.Record));
}

void CGameCtnChallengeInfo::SetOfficialRecord(u32 record)
{
    // The record in force moves to the previous one, so setting the same record twice makes both
    // equal.
    OfficialPrevBestRecord = std::exchange(OfficialBestRecord, record);
    OfficialSkillMedal = GetSkillLevel();
    UpdateOfficialMedal();
}

void CGameCtnChallengeInfo::UpdateOfficialMedal() { OfficialMedal = GetMedalForTime(OfficialBestRecord); }

u32 CGameCtnChallengeInfo::GetSkillLevel() const
{
    constexpr u32 kPoints[] = {
        10, 30, 100, 300, 1'000, 3'000, 10'000, 30'000, 100'000, 300'000, 1'000'000, 3'000'000
    };
    // Values from kAlsoNoScore upwards mean that there is no score and would otherwise be taken
    // for a very high number of points.
    if (OfficialRankCount >= kAlsoNoScore) return 0;
    // Counts the thresholds that are reached: 9 points give 0, 10 give 1, 99 give 2, and 3,000,000
    // or more give 12.
    return u32(std::ranges::upper_bound(kPoints, OfficialRankCount) - std::begin(kPoints));
}

u32 CGameCtnChallengeInfo::GetLastSkillPointGain() const
{
    // Without former points the whole present number counts as gained. From 120 to 500 points the
    // gain is 380; a loss gives 0, because the unsigned difference would wrap around.
    const u32 former = OfficialRank == kNoScore ? 0 : OfficialRank;
    return OfficialRankCount == kNoScore || OfficialRankCount < former ? 0 : OfficialRankCount - former;
}

// Keeps the list sorted by time, with at most one score for each profile, whose names are compared
// without case. The new time replaces the former one even if it is slower, so the caller decides
// whether it is worth listing.
void CGameCtnChallengeInfo::AddSoloScore(const CFastStringInt& name, u32 time, const CFastString& profile)
{
    if (time == kNoScore) return;
    const auto former =
        std::ranges::find_if(SoloScores, [&](const auto& score) { return EqualsNoCase(score->Login, profile); });
    const bool isKnown = former != SoloScores.end();
    if (isKnown && (*former)->Time == time && (*former)->GetName() == name) return; // the score is unchanged
    // Removed before the place is searched, since erasing would make that iterator invalid.
    if (isKnown) SoloScores.erase(former);
    const CMwNodRef<CGameHighScore> score(new CGameHighScore);
    score->SetName(name);
    score->Login = profile;
    score->Time = time;
    score->Score = Widen(FormatScoreValue(time, true));
    // The first score with a greater time marks the place, so a new score goes behind those with
    // an equal time: 20 added to 10, 20, 30 becomes the third.
    const auto place = std::ranges::upper_bound(SoloScores, time, {}, [](const auto& each) { return each->Time; });
    SoloScores.insert(place, score);
}

// The flag is set on the given object itself, so whoever else holds it sees it, too. Null just
// drops the former scores.
void CGameCtnChallengeInfo::SetGeneralOfficialScores(CGameChallengeScores* scores)
{
    GeneralOfficialScores = scores;
    if (scores) scores->IsOfficial = true;
}
