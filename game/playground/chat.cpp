/*
 * Runs the chat over a game: it shows the received lines, takes the player's line and carries out
 * commands typed there. Update picks the open or the folded frame, fills it through MakeChatPage
 * and shows the newest sender for a while. A key event focuses the entry, and a finished line goes
 * through SubmitLine, which tries the commands before it sends anything. An edition that ends
 * without being submitted becomes a draft in the session's chat, and Update puts it back once
 * nothing interrupts the game.
 */
#include "game/playground/chat.h"

#include "control/lookup.h"
#include "control/text/text_edition.h"
#include "core/members/member_path.h"
#include "core/text/user_text.h"
#include "game/application/ctn_app.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/settings.h"
#include "game/play_actions.h"
#include "game/player_name.h"
#include "game/players/avatar.h"
#include "game/players/player_info.h"
#include "game/playground/interface.h"
#include "game/playground/playground.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/session/network.h"
#include "game/session/play/chat.h"
#include "game/session/players.h"
#include "game/typed_name.h"
#include "input/keys.h"
#include "input/port.h"
#include "plug/font/text_state.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

void CPlaygroundChat::SFrame::Bind(CControlContainer& root, const char* name, CPlaygroundChat& chat)
{
    Frame = FindNamed<CControlContainer>(&root, name);
    // A missing frame leaves all links empty. GetShown then falls back from the folded frame to
    // the open one, and without an open one IsAvailable is false.
    if (!Frame) return;
    CControlContainer* const frame = Frame.Get();
    Text = FindNamed<CControlText>(frame, "LabelChat");
    if (Text) Text->IndentsWrappedLines = true; // else the rest of a long line could look like somebody else's line
    Entry = FindNamed<CControlEntry>(frame, "EntryChat");
    NewestSender.Bind(FindNamed<CControlContainer>(frame, "FrameChatPlayer"));
    for (const auto& [button, member] : { std::pair("ButtonChatFold", "ChatFoldUnfold"),
                                          { "ButtonChatNextPage", "ChatNextPage" },
                                          { "ButtonChatPrevPage", "ChatPreviousPage" } })
        BindControlMember(FindControlByName(frame, button), &chat.m_Owner, member);
    if (!Entry) return;
    BindControlMember(Entry.Get(), &chat.m_Owner, "ChatEntry");
    // Losing the focus must not submit a half-written line. KeepDraft saves it instead.
    Entry->ValidateOnLostFocus = false;
    Entry->OnEditionEnds = MwBind<&CPlaygroundChat::KeepDraft, CControlEntry*>(chat);
}

CPlaygroundChat::CPlaygroundChat(CGamePlaygroundInterface& owner, CGamePlayground& playground, CGameNetwork& session,
                                 CControlContainer& root)
    : m_Owner(owner), m_Playground(playground), m_Session(&session)
{
    m_Open.Bind(root, "FrameChat", *this);
    m_Folded.Bind(root, "FrameChatFolded", *this);
    for (const SFrame* frame : { &m_Open, &m_Folded }) SetControlVisible(frame->Frame.Get(), false);
}

CPlaygroundChat::~CPlaygroundChat()
{
    for (const SFrame* frame : { &m_Open, &m_Folded })
        if (frame->Entry) {
            // The callback goes first, because taking the focus away can end the edition and would
            // call KeepDraft on an object that is being destroyed.
            frame->Entry->OnEditionEnds = {};
            Unfocus(frame->Entry.Get());
        }
}

bool CPlaygroundChat::IsAvailable() const
{
    return m_Open.Frame && m_Session && m_Session->IsInNetworkGame && CanDisplayChat(*m_Playground.App);
}

void CPlaygroundChat::Begin()
{
    m_IsFolded = false;
    m_Scroll = 0;
    m_SenderShownTime.reset();
    for (SFrame* const frame : { &m_Open, &m_Folded }) frame->NewestSender.Show(nullptr, 0, true);
}

void CPlaygroundChat::FoldUnfold()
{
    m_IsFolded = !m_IsFolded;
    // Both ways the chat starts again at the newest line.
    m_Scroll = 0;
}

// The lines on the screen.

CFastStringInt MakeChatPage(std::span<const CFastStringInt> newestFirst, u32* scroll)
{
    constexpr u32 kLines = 7;
    constexpr size_t kLongest = 512;
    // Limits the scroll so that the page stays full: with 10 lines and a scroll of 5, `shown` is 7
    // and the scroll becomes 3. With fewer than seven lines it becomes 0.
    const u32 count = u32(newestFirst.size()), shown = std::min(count, kLines);
    *scroll = std::min(*scroll, count - shown);
    CFastStringInt page = newestFirst.empty() ? u"." : u"";
    for (u32 i = *scroll + shown; i-- > *scroll;)
        page += u"$z$s" + CloseLinks(newestFirst[i].substr(0, kLongest)) + (i > *scroll ? u"\n" : u"");
    return page;
}

void CPlaygroundChat::Scroll(s32 lines)
{
    // Only the lower end is limited here, so 3 lines back and a step of -4 give 0 without
    // wrapping. MakeChatPage limits the upper end at the next update.
    m_Scroll = lines > 0 ? m_Scroll + u32(lines) : m_Scroll - std::min(m_Scroll, u32(-lines));
}

void CPlaygroundChat::ShowLinesAndSender(u32 nowMs)
{
    constexpr u32 kSenderMs = 3000;
    const auto& chat = m_Session->Chat;
    u32 newest = 0;
    // The folded chat gets a scroll of its own, 0, and so shows the newest lines whatever m_Scroll
    // is.
    const CFastStringInt text = MakeChatPage(chat.Lines, m_IsFolded ? &newest : &m_Scroll);
    SetControlText(GetShown().Text.Get(), text);
    // Shows the sender in the frames of both the open and the folded chat, because the player may switch between them
    // meanwhile.
    const auto showSender = [this](CGamePlayerInfo* player, u32 expression) {
        for (SFrame* const frame : { &m_Open, &m_Folded }) frame->NewestSender.Show(player, expression);
    };
    // Index 0 of Lines, PackedHeaders and Texts belongs to the same newest line. The low byte of
    // its header is the sender's id.
    if (!chat.Lines.empty() && m_NewestLine != chat.Lines[0]) {
        m_NewestLine = chat.Lines[0];
        CGameNetPlayerInfo* const sender =
            CanDisplayAvatars(*m_Playground.App) ? FindPlayerInfoById(*m_Session, u8(chat.PackedHeaders[0])) : nullptr;
        showSender(NodAs<CGamePlayerInfo>(sender), GetExpressionFromText(chat.Texts[0]));
        m_SenderShownTime = nowMs;
    }
    // The unsigned difference stays right when the clock wraps: shown at 4294967000 and now 704
    // gives 1000 ms.
    if (!m_SenderShownTime || nowMs - *m_SenderShownTime <= kSenderMs) return;
    showSender(nullptr, 0);
    m_SenderShownTime.reset();
}

void CPlaygroundChat::Update(u32 nowMs, bool isHidden)
{
    const bool isShown = IsAvailable() && !isHidden;
    const SFrame& shown = GetShown();
    // Runs before the early return, so that both frames are hidden when the chat is not to be
    // seen.
    for (const SFrame* frame : { &m_Open, &m_Folded })
        SetControlVisible(frame->Frame.Get(), isShown && frame == &shown);
    if (!isShown) return;
    ShowLinesAndSender(nowMs);
    auto& chat = m_Session->Chat;
    if (chat.Draft.empty() || m_Playground.IsInterrupted() || !shown.Entry || shown.Entry->HasFocus()) return;
    // Taking the draft out also empties it, so it is put back once and not again in the next
    // frame.
    Focus(std::exchange(chat.Draft, {}), chat.DraftCursor);
}

// The line that the player is typing.

void CPlaygroundChat::Focus(const CFastStringInt& text, u32 cursor)
{
    SetEntryText(GetShown().Entry.Get(), text, cursor);
}

void CPlaygroundChat::KeepDraft(CControlEntry* entry)
{
    const CControlTextEdition& edition = *entry->GetEdition();
    const CFastStringInt text = edition.GetText();
    // A submitted line also ends the edition, but must not come back as a draft. The exchange
    // forgets it in any case, so the same words, typed again and interrupted, are kept.
    if (text == std::exchange(m_SubmittedLine, {}) || !m_Session) return;
    m_Session->Chat.Draft = text;
    m_Session->Chat.DraftCursor = edition.GetCursor();
}

bool CPlaygroundChat::OnInputEvent(const SInputValue& event)
{
    const bool isToAll = event.Input == GetCommonPlayAction("Chat to all");
    const CInputPort* const port = m_Playground.App->InputPort.Get();
    // A value of 0 is the release of a key. Returning false leaves the event to others.
    if (event.Value == 0 || !IsAvailable() || !port) return false;
    if (event.Input == GetCommonPlayAction("Open/close chat")) return FoldUnfold(), true;
    if ((!isToAll && event.Input != GetCommonPlayAction("Chat")) || !GetShown().Entry) return false;
    if (port->IsKeyDown(SInputKey("LMENU")) || port->IsKeyDown(SInputKey("RMENU"))) return false;
    const bool isShifted = port->IsKeyDown(SInputKey("LSHIFT")) || port->IsKeyDown(SInputKey("RSHIFT"));
    const CGamePlayerInfo* const local = m_Playground.GetLocalPlayerInfo();
    const bool isToTeam = !isToAll && !isShifted && local && !local->WishSpectator && m_Playground.GetTeams();
    // The entry starts with "/t " for the team and the cursor behind it, at 3. The player can
    // delete the prefix to write to everybody.
    Focus(isToTeam ? u"/t " : u"", isToTeam ? 3 : 0);
    return true;
}

void CPlaygroundChat::SubmitLine(const CFastStringInt& text)
{
    // Remembered before anything can return, so that KeepDraft recognises commands and empty lines
    // too.
    m_SubmittedLine = text;
    m_Scroll = 0;
    // In team games, the key "Chat" writes "/t " before a command.
    const CFastStringInt command = text.substr(text.starts_with(u"/t /") ? 3 : 0);
    if (text.empty() || !m_Session || ShowOrSetMember(command) || Rename(command)) return;
    // Sends the whole text, not `command`: "/t /hello" is no command here and goes to the team as
    // "/hello".
    SendAsChatLine(text);
}

static bool TakePrefix(CFastStringInt* text, std::u16string_view prefix)
{
    if (!text->starts_with(prefix)) return false;
    text->erase(0, prefix.size());
    return true;
}

void CPlaygroundChat::SendAsChatLine(CFastStringInt text) const
{
    constexpr u8 kNobody = SNetPlayerIdPool::kNone;
    SGameChatLine line;
    const CGamePlayerInfo* const local = m_Playground.GetLocalPlayerInfo();
    // Without either prefix the line keeps the default audience. If there is no local player, "/s
    // " stays in the text.
    if (TakePrefix(&text, u"/t "))
        line.Audience = SGameChatLine::Team;
    else if (local && TakePrefix(&text, u"/s ")) {
        const u8 watched = u8(m_Playground.GetWatchedPlayerNumber()), self = local->GetPlayerId();
        const bool isWatching = local->WishSpectator || local->ForcedSpectator;
        // A driver who watches himself writes to the spectators. A spectator writes to those who
        // watch the same player, and `watched` stands in when he has no target.
        line.Audience = isWatching || watched != self ? SGameChatLine::SpectatorsOfPlayer : SGameChatLine::Spectators;
        line.Target = !isWatching ? self : local->SpectatorTargetId != kNobody ? local->SpectatorTargetId : watched;
    }
    line.Text = std::move(text);
    // A prefix with nothing after it sends nothing.
    if (!line.Text.empty()) SendChatMessage(*m_Session, std::move(line));
}

// "/nick Ann" changes the player's name, unless the new one is too short. Returns false for other lines.
bool CPlaygroundChat::Rename(const CFastStringInt& text) const
{
    CFastStringInt name = text;
    CGamePlayerInfo* const local = m_Playground.GetLocalPlayerInfo();
    if (!local || !TakePrefix(&name, u"/nick ")) return false;
    NormalizePlayerName(name);
    // Style codes don't count towards the length. A name that is too short still returns true, or
    // the command would appear in the chat.
    if (!IsLongEnough(StripStyleCodes(name), 3)) return true;
    local->Name = name;
    local->NetLevel = kPlayerScores;
    local->MarkChanged();
    if (CGamePlayerProfile* const profile = m_Playground.App->Game.Profile.Get())
        profile->EnsureAccountSettings().SetNickName(name);
    RefreshChallengeInfos(*m_Playground.App);
    return true;
}

// "/Param Name Value" shows and changes members of the playground, for the developers of the game. Returns false for
// other lines.
bool CPlaygroundChat::ShowOrSetMember(const CFastStringInt& text) const
{
    const std::vector<CFastStringInt> words = Split(text, u" ", true);
    if (words.size() < 2 || words[0] != u"/Param") return false;
    const CFastString name = ToUtf8(words[1]);
    if (words.size() > 2) m_Playground.SetMemberText(name, words[2]);
    CFastStringInt value;
    // The value is read back after it was set, so the message shows what the member really holds,
    // even if it did not take the new value.
    const bool isThere = m_Playground.GetMemberText(name, &value) == kParamDone;
    m_Owner.ShowMessage(isThere ? words[1] + u" = " + value : u"Param not found");
    return true;
}
