/*
 * Turns the wishes and orders of servers and guests about maps, teams and seats into messages and
 * back. A message is a form with a kind and a payload, and OnCtnForm passes the payload to the
 * part of the session that the kind concerns. For forced mods and music, the same two archive
 * functions write on the sending side and read on the receiving side, so both sides agree on the
 * order of the fields. What a guest receives ends up in ServerMapOverrides, and MapNeeds is then
 * told that its needs have changed.
 */
#include "game/session/rounds/forms.h"

#include "core/archive_fields.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/running_map.h"
#include "game/map/document/challenge.h"
#include "game/players/player_info.h"
#include "game/session/ctn_network.h"
#include "game/session/messages/ctn_form.h"
#include "game/session/players.h"
#include "game/session/rounds/map_content.h"
#include "game/session/rounds/map_file.h"
#include "game/session/rounds/screen_interfaces.h"
#include "game/session/rounds/seats.h"
#include "game/session/sending.h"
#include "system/config/config.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

static void ArchivePack(CClassicArchive& archive, CMwNodRef<CSystemPackDesc>& pack, u32 kind)
{
    // The archive knows its direction: when writing, this puts the reference to the pack into the
    // message, and when reading, it fills in `pack`.
    CSystemPackManager::ArchivePackDescRef(archive, &pack, false);
    // A reader sets the kind itself, from the field in which the pack stands.
    if (pack && !archive.IsWriting) pack->ContentKind = kind;
}

void ArchiveForcedMods(CClassicArchive& archive, SGameCtnMapOverrides& overrides)
{
    // The order of the fields here is the format of the message. A change to it has to reach all
    // machines that take part.
    DoFields(archive, overrides.AreMapModsReplaced);
    // When reading, this has to give the list its length, because the loop below only fills
    // elements that exist.
    archive.DoCount(&overrides.Mods, sizeof(u32));
    for (SGameCtnMapOverrides::SMod& mod : overrides.Mods) {
        // The name travels as text. When writing, SetText puts back what was there already. When
        // reading, it is the step that takes over the received name.
        CFastString collection = mod.Collection.GetText();
        DoFields(archive, collection);
        mod.Collection.SetText(collection);
        ArchivePack(archive, mod.Pack, CSystemConfig::MapMod + 1);
    }
}

void ArchiveForcedMusic(CClassicArchive& archive, SGameCtnMapOverrides& overrides)
{
    DoFields(archive, overrides.IsMapMusicReplaced);
    ArchivePack(archive, overrides.Music, CSystemConfig::UnknownType + 1);
}

// Sends the mods and the music that the server gives to maps. If it gives no mods, those of the title are sent, because
// a guest may have another version of the title.
void SendMapOverrides(CGameCtnNetwork& session, u8 player)
{
    // Stays empty if there is neither an application nor overrides in the session. It is a local
    // copy because the archive functions take a reference that they may change.
    SGameCtnMapOverrides overrides;
    if (session.App)
        overrides = GetMapOverrides(*session.App);
    else if (session.GetMapOverrides())
        overrides = *session.GetMapOverrides();
    const auto send = [&](CGameCtnNetForm::EKind kind, auto archiveFields) {
        CGameCtnNetForm form(kind);
        CClassicArchive archive(form.Payload, CClassicArchive::Writes);
        archiveFields(archive, overrides);
        SendGameForm(session, form, player, true);
    };
    // Players who join get a message only if mods or music are forced. After a change, all players get both messages,
    // so that they also learn when nothing is forced any more.
    const bool isChange = player == CGameNetForm::kToAll;
    // For example, a player who joins while only music is forced gets one message, ForcedMusic.
    if (isChange || !overrides.Mods.empty()) send(CGameCtnNetForm::ForcedMods, ArchiveForcedMods);
    if (isChange || overrides.Music) send(CGameCtnNetForm::ForcedMusic, ArchiveForcedMusic);
}

static void TakeMapOverrides(CGameCtnNetwork& session, CClassicArchive& archive,
                             decltype(ArchiveForcedMods) archiveFields)
{
    const auto& former = session.ServerMapOverrides;
    // Mods and music come in separate messages, so the new object starts as a copy of the former
    // one. Otherwise, a message about music would drop the mods. The former object is not altered,
    // because others may still hold it.
    const auto overrides = std::make_shared<SGameCtnMapOverrides>(former ? *former : SGameCtnMapOverrides());
    archiveFields(archive, *overrides);
    session.ServerMapOverrides = overrides;
    // Comes after the new overrides are stored, so that whatever this call sets off finds them.
    session.MapNeeds->OnNeedsChanged();
}

static void TakePlayerSetting(CGameCtnNetwork& session, CClassicArchive& archive)
{
    using enum CGameCtnNetForm::EPlayerSetting;
    u16 setting = 0;
    u32 value = 0;
    DoFields(archive, setting, value);
    auto& local = static_cast<CGamePlayerInfo&>(*session.LocalPlayer);
    if (setting == kTeam) {
        // Team 2 is taken as it is, and other values give team 1, so the request is always for one
        // of the two teams.
        local.PlaygroundTeamRequested = value == 2 ? 2 : 1;
        local.MarkChanged();
    } else if (setting == kWatches)
        SetWishSpectator(session, local, value != 0);
    else if (setting == kFollows && session.NetPlayground)
        session.NetPlayground->FollowPlayer(u8(value), u16(value >> 16));
}

void OnCtnForm(CGameCtnNetwork& session, CGameCtnNetForm& form)
{
    // Reading has to begin at the start of the payload, wherever the last use of it left the
    // position.
    form.Payload.SetPosition(0);
    CClassicArchive archive(form.Payload, CClassicArchive::Reads);
    // The host ignores some kinds of messages, because it has sent them itself.
    const bool isFollower = !session.IsHosting;
    switch (form.Kind) {
    case CGameCtnNetForm::MapRequest:
        if (session.IsServer) session.MapFile->OnRequest(archive, form.Sender);
        break;
    case CGameCtnNetForm::MapFile:
        session.MapFile->OnAnswer(archive);
        break;
    case CGameCtnNetForm::SeatRequest:
        if (session.IsServer) OnSeatRequest(session, archive, form.Sender);
        break;
    case CGameCtnNetForm::SeatAnswer:
        session.SeatRequest->OnAnswer(archive);
        break;
    case CGameCtnNetForm::RefereeLeft: {
        u8 id = 0;
        DoFields(archive, id);
        const CGameNetPlayerInfo* const sender = FindPlayerInfoById(session, form.Sender);
        CGameNetPlayerInfo* const referee = FindPlayerInfoById(session, id);
        // Referees can take the role from others, and a player can give up their own. For example,
        // a message from player 4 about player 9 counts only if 4 is a referee, but one about
        // player 4 counts in any case. Nothing happens if one of the two has already left.
        if (session.IsHosting && sender && referee && (sender->IsReferee || sender == referee))
            SetRefereeRole(session, *referee, false);
        break;
    }
    case CGameCtnNetForm::ValidationSeed:
        DoFields(archive, session.ValidationSeed);
        // The arrival of the seed also ends this mode.
        session.InGetReplaysMode = false;
        break;
    case CGameCtnNetForm::MapResources:
        if (isFollower) session.MapNeeds->OnFileList(archive);
        break;
    case CGameCtnNetForm::DecorationChecksum:
        if (isFollower) session.MapNeeds->OnDecorationChecksum(archive);
        break;
    case CGameCtnNetForm::RefereeRequest:
        if (session.IsServer) OnRefereeRequest(session, archive, form.Sender);
        break;
    case CGameCtnNetForm::ForcedMods:
        if (isFollower) TakeMapOverrides(session, archive, ArchiveForcedMods);
        break;
    case CGameCtnNetForm::ForcedMusic:
        if (isFollower) TakeMapOverrides(session, archive, ArchiveForcedMusic);
        break;
    case CGameCtnNetForm::PlayerSetting:
        TakePlayerSetting(session, archive);
        break;
    case CGameCtnNetForm::Vehicles:
        if (isFollower) session.MapNeeds->OnVehicles(archive);
        break;
    case CGameCtnNetForm::RefereeAnswer: // ignored, because this program sends no RefereeRequest
    case CGameCtnNetForm::Notice:        // ignored, because this program does not show these notices
        break;
    }
}
