/*
 * Carries what the players of one session see between the UI on this machine and the network.
 * Interfaces and notices leave as playground forms through SendGameForm, and server chat leaves
 * through SendChatMessage. Arriving forms enter at OnPlaygroundForm, which passes them by kind to
 * Variables, Pages, UIConfigMgr or AnnounceOnlineFriend. Update drives the script variables and
 * then the pages. Without a network, the first player at the screen stands in as the sender of
 * whatever does not come from the server.
 */
#include "game/session/play/players_ui.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/text/format.h"
#include "game/application/translated.h"
#include "game/current_game.h"
#include "game/players/buddy.h"
#include "game/players/net_player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/session/messages/playground_form.h"
#include "game/session/network.h"
#include "game/session/play/chat.h"
#include "game/session/players.h"
#include "game/session/sending.h"

// True for guests and hosts alike; code that has to tell them apart tests IsHosting as well, as
// Update does.
bool CGamePlayersUI::IsOnline() const { return m_Session.IsInNetworkGame || m_Session.IsHosting; }

CGameNetPlayerInfo* CGamePlayersUI::GetFirstPlayerAtScreen() const
{
    // The condition covers both tests: PlayerInfos[0] is read only offline and only if the list
    // has an entry. Otherwise the result is LocalPlayer, which may be null.
    return IsOnline() || m_Session.PlayerInfos.empty() ? m_Session.LocalPlayer.Get() : m_Session.PlayerInfos[0].Get();
}

void CGamePlayersUI::SendUI(u8 playerId, const SGameUIDifference& difference)
{
    CGameNetFormPlayground form(CGameNetFormPlayground::Interface);
    // A FormerCrc of 0 also makes the receiver's OnPlaygroundForm forget the script variables that
    // its pages have written.
    form.Difference = { difference.FormerCrc, difference.Crc, difference.Bytes };
    SendGameForm(m_Session, form, playerId, true);
}

void CGamePlayersUI::SendServerChat(u8 playerId, const CFastStringInt& text)
{
    SendChatMessage(m_Session, { .Text = text, .Target = playerId, .Style = SGameChatLine::OfServer });
}

void CGamePlayersUI::SendNotice(u8 playerId, const SGameUINotice& notice)
{
    // In bytes, because the text is cut after its conversion to UTF-8; only a text of pure ASCII
    // keeps as many characters.
    constexpr size_t kMaxText = 1024;
    CGameNetFormPlayground form(CGameNetFormPlayground::Notice);
    CFastString text = ToUtf8(notice.Text);
    CleanAndFitUIText(text, kMaxText);
    // The enums travel as single bytes, and OnPlaygroundForm casts them back, so their values must
    // fit into a u8.
    form.NoticeShown = { notice.AvatarLogin, FromUtf8(text),      u8(notice.AvatarVariant),
                         u8(notice.Sound),   notice.SoundVariant, u8(notice.Level) };
    SendGameForm(m_Session, form, playerId, true);
}

void CGamePlayersUI::ShowServerChat(const CFastStringInt& text)
{
    SendChatMessage(m_Session, { .Text = text,
                                 .Sender = CGameNetForm::kServer,
                                 .Target = m_Session.LocalPlayer->GetPlayerId(),
                                 .Style = SGameChatLine::OfServer,
                                 .IsLocal = true });
}

std::shared_ptr<SGameUIVariables> CGamePlayersUI::GetScriptVariables(u8 playerId)
{
    // kAll selects the channel to the server, and any other id the channel of that one player.
    return playerId == CGamePlaygroundUIConfig::kAll ? Variables.GetVariablesSharedWithServer()
                                                     : Variables.GetVariablesSharedWithPlayer(playerId);
}

void CGamePlayersUI::Update(u32 now)
{
    Variables.Update(now);
    // Limits the processor time that pages may take, but only if they come from somebody else's server. Game modes that
    // run on this machine need their pages at once.
    PageBudget->IsTimed = m_Session.IsInNetworkGame && !m_Session.IsHosting;
    // Comes after IsTimed is set, so that a change of this machine's role counts in the same
    // frame.
    Pages.Update();
}

void LetModeScriptRuleUI(CGameNetwork& session, bool on)
{
    session.UIConfigMgr->SetMode(on);
    // Online, this empties the variables of the players' channels but keeps the last states sent
    // and received, because the next messages are packed and unpacked against them. Offline, it
    // resets the channels altogether.
    session.PlayersUI->Variables.ForgetMode();
    if (!on) return;
    // Covers the players who are already synchronised when the mode begins; others are passed over
    // here.
    for (const auto& player : session.PlayerInfos)
        if (MemberOf(session, *player).Sync == SGameNetMember::Synchronised) session.UIConfigMgr->AddPlayer(*player);
}

// The message shows the name by which the friend is known here, whatever the sender says.
void CGamePlayersUI::AnnounceOnlineFriend(const CFastString& login)
{
    constexpr u32 kPause = 300'000; // in ms; a friend is not announced again within this time
    const CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const CGameBuddy* const buddy =
        profile && profile->AccountSettings ? profile->AccountSettings->FindBuddy(login) : nullptr;
    // Without a profile, or for a login that is not in the friend list, nothing is shown and no
    // time is stored, so m_FriendAnnounceTimes does not grow with unknown logins.
    if (!buddy) return;
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    // Stores `now` only for a friend without an entry; otherwise `latest` still holds the old
    // time. After an announcement at 10'000, one at 309'999 is dropped (299'999 < 300'000), and
    // one at 310'000 is shown. Dropped ones leave the time alone, so they do not prolong the
    // pause. The unsigned difference stays right when the clock wraps.
    const auto [latest, isFirst] = m_FriendAnnounceTimes.try_emplace(buddy->Login, now);
    if (!isFirst && now - latest->second < kPause) return;
    latest->second = now;
    const CFastStringInt name = buddy->NickName.empty() ? FromUtf8(buddy->Login) : buddy->NickName;
    ShowServerChat(FormatArgs(Translated(u"Your buddy $<%1$> just connected to the game."), { name }));
}

void OnPlaygroundForm(CGameNetwork& session, CGameNetFormPlayground& form)
{
    CGamePlayersUI& ui = *session.PlayersUI;
    const CGameNetPlayerInfo* const reader = ui.IsOnline() ? nullptr : ui.GetFirstPlayerAtScreen();
    // Files the message under the id to which CGameNetScriptVarSync::Update sends offline, so that
    // both directions use the same channel. A message from the server keeps its sender.
    if (reader && form.Sender != CGameNetForm::kServer) form.Sender = reader->GetPlayerId();
    // Interfaces, notices, pages and friend messages count only if the server sent them. Script
    // variables and page answers may come from players, and Receive chooses the channel and its
    // limits by the sender.
    const bool isFromServer = form.Sender == CGameNetForm::kServer;
    const auto& notice = form.NoticeShown;
    switch (form.Kind) {
    case CGameNetFormPlayground::ScriptVariables:
        ui.Variables.Receive(form);
        break;
    case CGameNetFormPlayground::PageAnswer:
        OnPageAnswer(session, form);
        break;
    case CGameNetFormPlayground::Interface:
        if (!isFromServer) break;
        // FormerCrc is 0 for the first interface that a mode sends, and for the first one after this player has joined.
        // The script variables that pages of the last mode have written are forgotten then.
        if (form.Difference.FormerCrc == 0) ui.Variables.ForgetPages();
        session.UIConfigMgr->ReceiveUI({ form.Difference.FormerCrc, form.Difference.NewCrc, form.Difference.Packed });
        break;
    case CGameNetFormPlayground::Notice:
        if (isFromServer)
            session.UIConfigMgr->QueueNotice({ notice.Text, notice.AvatarLogin, EAvatarVariant(notice.AvatarVariant),
                                               EUISound(notice.Sound), notice.SoundVariant,
                                               ENoticeLevel(notice.Level) });
        break;
    case CGameNetFormPlayground::Page:
        if (isFromServer) ui.Pages.Take(form);
        break;
    case CGameNetFormPlayground::Buddy:
        if (isFromServer) ui.AnnounceOnlineFriend(form.Friend.Login);
        break;
    case CGameNetFormPlayground::LadderResults: // CGameCtnNetwork handles this message
    case CGameNetFormPlayground::PlayerValue:   // nothing in the game uses this value
        break;
    }
}
