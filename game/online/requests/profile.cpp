/*
 * Keeps the local profile and its copy on the master server in step, in both directions.
 * GetOnlineProfile and GetTitlePlayerInfos ask which chunks exist online; the former also fills
 * OnlineProfile, which CopyOnlineProfile then carries into the local profile. UpdateOnlineProfile
 * sends changes, chunks and removals, and marks them as stored when the answer confirms them.
 * Changes made offline take precedence throughout: HasOfflineChanges and the list of unsent
 * stations decide what an answer may overwrite.
 */
#include "game/online/requests/profile.h"

#include "core/class_registry.h"
#include "game/current_game.h"
#include "game/online/master_server.h"
#include "game/player_name.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/game_stats.h"
#include "game/profile/chunks/stations.h"
#include "game/profile/identity.h"
#include "game/scores/league_manager.h"
#include "system/crypto/blowfish_key.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

// Requests about the player's profile, which is kept both on this machine and on the master server.

std::vector<SProfileChunkInfo> ReadProfileChunkInfos(const CGameMasterAnswer& answer)
{
    std::vector<SProfileChunkInfo> infos;
    for (const TiXmlElement* const entry : answer.List("k")) {
        const CXmlShortNameChildFields fields(*entry);
        const SProfileChunkInfo info{ fields.Number("c"), fields.Text("n"), fields.Text("g"), fields.Text("h"),
                                      fields.Number("t"), fields.Text("u"), fields.Flag("x") };
        // An entry counts only if its class is registered, can be created and derives from the
        // profile chunk. A deleted chunk needs no more than that; any other must have a web
        // address and a checksum that differs from a default one, or it could not be fetched and
        // checked.
        const CMwClassInfo* const kind = GetClassInfoById(info.ClassId);
        const bool canBeFetched = IsWebUrl(info.Url) && ChecksumFromText(info.Checksum) != SSha256();
        if (kind && kind->Factory && kind->IsKindOf(ClassIdOf<CGamePlayerProfileChunk>) &&
            (info.IsDeleted || canBeFetched))
            infos.push_back(info);
    }
    return infos;
}

// Reads a date as the master server sends it: in UTC, such as "20121227100509". Returns an empty date for any other
// text.
static SPackedDateTime DateFromText(std::string_view text)
{
    SPackedDateTime date;
    // On failure a fresh date is returned, so that digits which the parser may have stored before
    // it gave up do not get out.
    return ParsePackedTimeDigits(date, text) ? date : SPackedDateTime();
}

// Returns the date for a change of the profile that is made now. It is later than the date of the last change, even if
// the clock of this computer is slow.
SPackedDateTime SOnlineProfile::GetDateForChange() const
{
    // If the last change was at 10:05:09 and the clock says 10:05:00, the result is 10:05:10. If
    // the clock says 10:07:00.250, it is 10:07:00. Milliseconds are dropped because the dates that
    // the master server sends end with the seconds.
    SPackedDateTime next = Date, now;
    PackedTimeAddSeconds(next, 1);
    SetPackedTimeUtcNow(now);
    now.Millisecond = 0;
    return ComparePackedTimes(now, next) > 0 ? now : next;
}

// Also true for a title that has not been asked about, and for all titles after ReadConnect has
// cleared the list.
bool CGameMasterServer::AreChunksKnown(std::string_view title) const
{
    return std::ranges::none_of(m_TitlesWithUnknownChunks,
                                [&](const CFastString& each) { return IsSameGame(each, title); });
}

// Returns a request that asks which chunks of the player's profile the master server has for a title. Until an answer
// comes that is not empty, AreChunksKnown returns false for this title.
CGameMasterServer::FRequestFor<CGameMasterServer::FChunkInfos>
CGameMasterServer::AskForChunks(const char* name, CFastString title, u32 lastOpenedStartPage)
{
    // The test keeps a title from being listed twice if it is asked about again before an answer
    // comes.
    if (AreChunksKnown(title)) m_TitlesWithUnknownChunks.push_back(title);
    CGameMasterServerRequestParams params{ { "pv", lastOpenedStartPage } };
    if (!title.empty()) params.Set("ti", title);
    const FRequestFor<FChunkInfos> request = new CGameMasterServerRequestFor<FChunkInfos>(name, params, nullptr);
    // The reader is set after construction because it needs the request itself, to store the
    // answer in it. It holds a plain pointer: a counted reference would make the request own
    // itself, and it would not be freed.
    request->Read = [request = request.Get(), title](const CGameMasterAnswer& answer) {
        if (!answer.Content.FirstChildElement()) return;
        request->Answer = ReadProfileChunkInfos(answer);
        std::erase_if(answer.Server.m_TitlesWithUnknownChunks,
                      [&](const CFastString& each) { return IsSameGame(each, title); });
    };
    return request;
}

CGameMasterServer::FRequestFor<CGameMasterServer::FChunkInfos>
CGameMasterServer::GetOnlineProfile(u32 lastOpenedStartPage)
{
    // The empty title stands for the profile as a whole, and is not sent as a parameter.
    const FRequestFor<FChunkInfos> request = AskForChunks("GetOnlineProfile", {}, lastOpenedStartPage);
    // Wraps the reader from AskForChunks, which stores the list of chunks. The test for an empty
    // answer is repeated because that reader returns without telling that it found nothing.
    request->Read = [read = request->Read](const CGameMasterAnswer& answer) {
        read(answer);
        if (answer.Content.FirstChildElement()) answer.Server.ReadOnlineProfile(answer);
    };
    return request;
}

// Reads the values that `entry` has into `station`. The other values of `station` stay as they were.
static void ReadStation(const TiXmlElement& entry, SGameStationDesc& station)
{
    const CXmlShortNameChildFields fields(entry);
    // The present value serves as the default, so a missing element changes nothing. The casts
    // carry a negative id through unharmed: -1 becomes 0xFFFFFFFF and then -1 again.
    station.StationId = s32(fields.Number("i", u32(station.StationId)));
    // A missing element and an empty one differ here: without "ti" the station keeps its title,
    // while an empty "ti" takes the title away.
    if (entry.FirstChildElement("ti")) {
        const CFastString title = fields.Text("ti");
        station.TitleAssigned = !title.empty();
        station.TitleId = station.TitleAssigned ? CMwId(title) : CMwId();
    }
    if (entry.FirstChildElement("h")) station.TitleChecksum = ChecksumFromText(fields.Text("h"));
    station.State = fields.Number("st", station.State);
    station.Value = fields.Number("v", station.Value);
    station.StoredOnline = fields.Number("o", station.StoredOnline) != 0;
    station.Installs = fields.Number("n", station.Installs);
    station.CurrentPlayers = fields.Number("p", station.CurrentPlayers);
    station.TotalMedals = fields.Number("tm", station.TotalMedals);
    station.CurrentMedals = fields.Number("cm", station.CurrentMedals);
}

// Returns a request that sends the station. The values in its answer replace those in `station`: the master server may
// name another pack of the title.
CGameMasterServer::FRequest CGameMasterServer::UpdateDrovaSphereStationInfos(std::shared_ptr<SGameStationDesc> station)
{
    // The reader shares ownership of the station, so the station lives until the answer has been
    // read, even if the caller lets go of it. The checksum is sent without the first two
    // characters of its text.
    return new CGameMasterServerRequest(
        "UpdateDrovaSphereStationInfos",
        { { "i", station->StationId },
          { "st", station->State },
          { "ti", station->TitleId.GetText(true) },
          { "h", CSystemPackDesc::ChecksumToText(station->TitleChecksum).substr(2) } },
        [station](const CGameMasterAnswer& answer) { ReadStation(answer.Content, *station); });
}

// Copies a station from the master server into the profile. Stations that the player has changed offline stay as they
// are. A station with a title also stays as it is if the master server names no title for it.
static void CopyStation(const SGameStationDesc& told, CGamePlayerProfileChunk_DrovaSphereStations& stations,
                        const std::vector<s32>& unsent)
{
    const auto isUnsent = [&](s32 station) { return std::ranges::find(unsent, station) != unsent.end(); };
    if (isUnsent(told.StationId)) return;
    // Turns a place from FindStation into a station, and a negative place, which means not found,
    // into null.
    const auto find = [&](s32 place) { return place < 0 ? nullptr : stations.GetStations()[size_t(place)]; };
    const auto known = find(stations.FindStation(told.StationId));
    if (!told.TitleAssigned && known && known->TitleId.IsAssigned()) return;
    // Looks for another station that already has this title. If the server puts the title of
    // station 3 on station 5, station 3 is removed first and the title stays on one station. If
    // station 3 has an unsent change, nothing is copied at all.
    const auto other = told.TitleAssigned ? find(stations.FindStationByTitle(told.TitleId)) : nullptr;
    if (other && other != known && isUnsent(other->StationId)) return;
    if (other && other != known) stations.RemoveStation(other->StationId);
    stations.AddOrUpdateStation(told.StationId, told.State, told.TitleId, told.TitleChecksum, told.Value);
    // Looked up again, because the calls above may have moved the stations, and `known` is null
    // for one that has just been added.
    SGameStationDesc& station = *find(stations.FindStation(told.StationId));
    station.StoredOnline = told.StoredOnline;
    station.TitleAssigned = told.TitleAssigned;
    station.Installs = told.Installs;
    station.CurrentPlayers = told.CurrentPlayers;
    station.TotalMedals = told.TotalMedals;
    station.CurrentMedals = told.CurrentMedals;
}

// SubscribeEMail, PlayerZonePath and AcceptsNews stay as they are if the answer lacks them.
void CGameMasterServer::ReadOnlineProfile(const CGameMasterAnswer& answer)
{
    const auto isTold = [&](const char* name) { return answer.Content.FirstChildElement(name) != nullptr; };
    const auto* const account = GetSignedInOrCurrentAccount();
    if (isTold("em")) SubscribeEMail = answer.Text("em");
    if (const CFastStringInt zone = answer.TextInt("z"); !zone.empty()) PlayerZonePath = zone;
    ProfileMessage = answer.TextInt("m");
    MustChooseZone = answer.Flag("zr");
    ZoneMessage = answer.TextInt("zm");
    // Starts afresh: buddies, stations, the date and the mask of unconfirmed parts from before are
    // dropped. PlayerZonePath has to be settled above, since the zone is taken from it.
    OnlineProfile = { .IsKnown = true, .NickName = answer.TextInt("nn"), .Zone = PlayerZonePath };
    NormalizePlayerName(OnlineProfile.NickName);
    if (isTold("rc")) OnlineProfile.NickNameChangesLeft = s32(answer.Number("rc", 0xFFFFFFFF));
    if (isTold("rn")) OnlineProfile.ReceivesNews = AcceptsNews = answer.Flag("rn");
    // Cloned because the answer owns its elements, and OnlineProfile outlives the answer. The copy
    // belongs to Buddies.
    if (const TiXmlElement* const buddies = answer.Content.FirstChildElement("b"))
        OnlineProfile.Buddies.reset(static_cast<TiXmlElement*>(buddies->Clone()));
    for (const TiXmlElement* const entry : answer.List("s")) {
        const auto station = std::make_shared<SGameStationDesc>();
        ReadStation(*entry, *station);
        OnlineProfile.Stations.push_back(station);
    }
    OnlineProfile.Date = DateFromText(answer.Text("up"));
    // A nickname chosen offline counts as a change to send if the master server has none, whatever
    // the dates say. Otherwise the online date decides, so it must have been read by now.
    const bool takesHisName = account && account->Logins->UnsentChoices.NickName && OnlineProfile.NickName.empty();
    OnlineProfile.HasOfflineChanges = takesHisName || (account && account->HasChangesToSend(OnlineProfile.Date));
}

// With offline changes, the name in the local account wins. Without them, or without an account,
// the name that the master server has told is used.
CFastStringInt CGameMasterServer::GetNickNameToSend() const
{
    const auto* const account = OnlineProfile.HasOfflineChanges ? GetSignedInOrCurrentAccount() : nullptr;
    return account ? account->NickName : OnlineProfile.NickName;
}

// Does nothing until ReadOnlineProfile has run. Values that the answer left out are skipped, so
// they do not erase what the local profile has.
void CGameMasterServer::CopyOnlineProfile(CGamePlayerProfile& profile) const
{
    if (!OnlineProfile.IsKnown) return;
    auto& account = profile.EnsureAccountSettings();
    if (!OnlineProfile.NickName.empty()) account.SetNickName(OnlineProfile.NickName);
    if (OnlineProfile.ReceivesNews) account.ReceiveNews = *OnlineProfile.ReceivesNews;
    if (OnlineProfile.NickNameChangesLeft)
        account.OnlineRemainingNickNamesChangesCount = *OnlineProfile.NickNameChangesLeft;
    if (OnlineProfile.Buddies) {
        account.AddOrUpdateBuddies(*OnlineProfile.Buddies);
        account.DeleteUnusedBuddies();
    }
    for (const auto& station : OnlineProfile.Stations)
        CopyStation(*station, *profile.Get<CGamePlayerProfileChunk_DrovaSphereStations>(),
                    account.Logins->UnsentChoices.StationIds);
    // Marking the account while offline changes wait would make them look sent, and they would be
    // lost.
    if (!OnlineProfile.HasOfflineChanges) account.MarkAccountSynchronized(OnlineProfile.Date);
    if (Quenzars) account.OnlineQuenzars = *Quenzars;
    // A zone that the league manager does not find leaves the present league in place.
    if (CGameLeague* const zone = LeaguesManager->FindLeagueByZonePath(OnlineProfile.Zone)) account.SetLeague(zone);
}

CGameMasterServer::FRequestFor<CGameMasterServer::FChunkInfos>
CGameMasterServer::GetTitlePlayerInfos(u32 lastOpenedStartPage)
{
    // Asks for the chunks of the title in play. Unlike GetOnlineProfile, it keeps the plain
    // reader, so OnlineProfile is not touched.
    return AskForChunks("GetTitlePlayerInfos", Title, lastOpenedStartPage);
}

// Returns the chunk in the form that the master server takes: a 0 and the size, each in 32 bits, then the bytes.
static CFastString FrameOf(const CGamePlayerProfileChunk& chunk)
{
    // The first four zeros stay as the leading 0; the loop fills the next four with the size,
    // lowest byte first. A size of 300, or 0x12C, becomes 2C 01 00 00.
    CFastString bytes(8, '\0');
    const u32 size = u32(chunk.Buffer.size());
    for (size_t i = 0; i < 4; ++i) bytes[4 + i] = char(size >> 8 * i);
    return bytes.append(chunk.Buffer.begin(), chunk.Buffer.end());
}

static void MarkSent(CGamePlayerProfileChunk& chunk)
{
    // Play statistics and scores are the two kinds that keep note of what is unsent; for other
    // chunks nothing happens here.
    if (auto* const stats = NodAs<CGamePlayerProfileChunk_ChallengesStats>(&chunk)) stats->MarkSent();
    if (auto* const scores = NodAs<CGamePlayerProfileChunk_ChallengesScores>(&chunk))
        for (auto& record : scores->Records) record.IsUnsent = false;
}

// Called if the chunk has changed since `sent` was uploaded. Marks the play statistics in `sent` as sent, because they
// are added up, and would otherwise count twice. Scores are not marked, because sending one twice does no harm.
static void MarkPartSent(CGamePlayerProfileChunk& chunk, const std::vector<u8>& sent)
{
    using FStats = CGamePlayerProfileChunk_ChallengesStats;
    auto* const stats = NodAs<FStats>(&chunk);
    if (!stats) return;
    // Rebuilds the statistics as they were when uploaded, so that just this part is marked and
    // later plays stay unsent. If the bytes cannot be loaded, nothing is marked.
    const CMwNodRef<FStats> former(new FStats);
    former->Buffer = sent;
    former->IsOnlineSave = true;
    if (former->LoadFromBuffer(false)) stats->MarkSent(*former);
}

void NoteChunkStored(CGamePlayerProfileChunk& chunk, const std::vector<u8>& sent, const CFastString& sentChecksum,
                     u32 timeStamp)
{
    // The checksum is computed anew and compared with the uploaded one, to find out whether the
    // chunk changed while the request was under way. The comparison has to come before
    // SetFromMasterServer, which is given the uploaded checksum. A changed chunk stays modified,
    // so that it is sent again.
    chunk.UpdateChecksum();
    const bool hasChanged = !EqualsNoCase(chunk.Checksum, sentChecksum);
    chunk.SetFromMasterServer(sentChecksum, timeStamp);
    chunk.IsModified = hasChanged;
    hasChanged ? MarkPartSent(chunk, sent) : MarkSent(chunk);
}

CGameMasterServer::FRequest CGameMasterServer::UpdateOnlineProfile(CGamePlayerProfile& profile,
                                                                   const CGamePlayerProfile::SUpload& upload,
                                                                   u32 occasion, const SOnlineProfileChange& change)
{
    CGameMasterServerRequestParams params;
    // An empty nickname means no change. The e-mail address is optional instead, so an empty one
    // can be sent too.
    if (!change.NickName.empty()) params.Set("nn", change.NickName);
    if (change.EMail) params.Set("em", *change.EMail);
    if (change.AcceptsNews) params.Set("rn", *change.AcceptsNews);
    if (!IsPackedTimeZero(change.Date)) {
        params.Set("up", FormatPackedTimeSeparated(change.Date, ""));
        // Noted when the change is sent, before any answer. OnlineProfile.Date takes the same date
        // once the answer confirms it.
        profile.EnsureAccountSettings().Logins->SentChangeDate = change.Date;
    }
    params.Set("md", occasion);
    if (!SubscribePassword.empty()) params.Set("pw", SubscribePassword);
    // Computed before SubscribePassword is wiped, or the bit for the password would be missing.
    // The bits stay in the mask until the answer comes, so a request without an answer leaves its
    // parts unconfirmed.
    const u32 parts = (change.NickName.empty() ? 0 : kNickNamePart) | (change.EMail ? kEMailPart : 0) |
                      (change.AcceptsNews ? kNewsPart : 0) | (SubscribePassword.empty() ? 0 : kPasswordPart);
    OnlineProfile.UnconfirmedPartsMask |= parts;
    WipeText(SubscribePassword);

    struct SSent {
        CMwNodRef<CGamePlayerProfileChunk> Chunk;
        CFastString Checksum;
        std::vector<u8> Bytes;
    };
    std::vector<SSent> sent;
    for (const auto& chunk : upload.Chunks) {
        // Keeps the checksum and the bytes as they are sent, because the chunk may change before
        // the answer arrives. NoteChunkStored needs both to compare.
        sent.push_back({ chunk, chunk->Checksum, chunk->Buffer });
        chunk->NoteUnansweredUpload();
    }
    // The profile is held by a link and tested before use, because it may be gone when the answer
    // comes. The chunks are held by references and stay alive.
    const auto read = [sent, change, removed = upload.Removed, parts,
                       profile = CMwNodLink<CGamePlayerProfile>(&profile)](const CGameMasterAnswer& answer) {
        SOnlineProfile& online = answer.Server.OnlineProfile;
        online.UnconfirmedPartsMask &= ~parts;
        // The former name is copied before it is replaced, because the count of changes below
        // compares the two.
        const CFastStringInt former = online.NickName, accepted = answer.TextInt("nn");
        if (!accepted.empty() || !change.NickName.empty())
            // If the answer has no nickname, the master server has accepted the one that was sent.
            online.NickName = accepted.empty() ? change.NickName : accepted;
        NormalizePlayerName(online.NickName);
        if (change.EMail) answer.Server.SubscribeEMail = *change.EMail;
        if (change.AcceptsNews) online.ReceivesNews = change.AcceptsNews;
        if (!IsPackedTimeZero(change.Date)) {
            online.Date = change.Date;
            online.HasOfflineChanges = false;
        }
        // A first nickname costs nothing, and neither does one that is the same after normalizing.
        // With 3 changes left, going from "Ann" to "Bob" leaves 2. An unknown count compares as
        // less than 0 and is not touched.
        if (online.NickNameChangesLeft > 0 && !former.empty() && online.NickName != former)
            --*online.NickNameChangesLeft;
        if (online.NickNameChangesLeft && profile)
            profile->EnsureAccountSettings().OnlineRemainingNickNamesChangesCount = *online.NickNameChangesLeft;
        // Only chunks that the answer names are noted as stored. The others keep the mark of an
        // unanswered upload.
        for (const TiXmlElement* const entry : answer.List("k")) {
            const CXmlShortNameChildFields fields(*entry);
            const auto isIt = [&](const SSent& each) {
                return each.Chunk->IsFor(fields.Number("c"), fields.Text("n"), fields.Text("g"));
            };
            const auto found = std::ranges::find_if(sent, isIt);
            if (found != sent.end()) NoteChunkStored(*found->Chunk, found->Bytes, found->Checksum, fields.Number("t"));
        }
        // Removals are forgotten only now, so without an answer they remain to be sent again.
        if (profile) profile->ClearRemovedChunks(removed);
    };

    const FRequest request(new CGameMasterServerRequest("UpdateOnlineProfile", params, read));
    request->AddList("k", upload.Chunks, [](const auto& chunk) {
        return CGameMasterServerRequestParams{ { "c", chunk->GetClassId() },
                                               { "n", chunk->ChunkName },
                                               { "g", chunk->GameName },
                                               { "h", chunk->Checksum },
                                               { "t", chunk->TimeStamp } };
    });
    // Attached in the same order as the entries of "k" above. Nothing in an entry names its
    // attachment, so both loops must run over the same list in the same order.
    for (const auto& chunk : upload.Chunks) request->Attach(FrameOf(*chunk));
    request->AddList("x", upload.Removed, [](const CGamePlayerProfile::SChunkName& chunk) {
        return CGameMasterServerRequestParams{ { "c", chunk.ClassId },
                                               { "n", chunk.ChunkName },
                                               { "g", chunk.GameName } };
    });
    return request;
}
