/*
 * Carries pages from a server's tools to the players and brings back what the players click. The
 * server checks the XML, gives it a revision, notes that revision in each target's answers and
 * sends the text. The player's machine queues it in Take, parses it when the frame has time, and
 * keeps one entry per page until it expires, is hidden or is clicked away. Answer sends a click
 * back with the page's id and revision, and OnPageAnswer stores it and tells the session's
 * listener. Both sides have to shorten ids in the same way, or an answer would not find its page.
 */
#include "game/session/play/pages.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "core/text/xml_tree.h"
#include "game/drovalink/elements/entry.h"
#include "game/drovalink/page.h"
#include "game/hud/ui_config_mgr.h"
#include "game/players/net_player_info.h"
#include "game/session/listener.h"
#include "game/session/messages/playground_form.h"
#include "game/session/network.h"
#include "game/session/play/players_ui.h"
#include "game/session/players.h"
#include "game/session/sending.h"

#include <algorithm>

namespace {

// The parts of the player's interface that pages hide.
struct SHiddenUI {
    u32 Flags = 0, ScoreTableHiding = 0;
};
// The pages point into the tree of Document, so they are valid only as long as something holds it.
// Hidden stays empty if the text has no custom_ui element, which differs from one that hides
// nothing.
struct SParsedPages {
    std::shared_ptr<const CXmlTree> Document;
    std::vector<const TiXmlElement*> Pages;
    std::optional<SHiddenUI> Hidden;
};

constexpr size_t kLongestName = 128; // the longest page id, action or entry name in an answer

// Returns the id of a page, cut to what an answer can hold, so that both sides know the page by the same text.
CFastString IdOf(const TiXmlElement& page)
{
    const char* const id = page.Attribute("id");
    CFastString known = id ? id : "";
    CleanAndFitUIText(known, kLongestName);
    return known;
}

SHiddenUI ReadHiddenUI(const TiXmlElement& switches)
{
    // Some names share a bit, so hiding one of them hides what the others stand for too. With chat
    // and net_info hidden, the flags are 8 | 4 = 12.
    constexpr std::pair<const char*, u32> kFlags[] = {
        { "notice", 1 },
        { "challenge_info", 2 },
        { "map_info", 2 },
        { "net_infos", 4 },
        { "net_info", 4 },
        { "opponents_info", 4 },
        { "chat", 8 },
        { "checkpoint_list", 0x10 },
        { "round_scores", 0x20 },
        { "global", 0x40 },
        { "altmenu_scores", 0x300000 },
    };
    const auto isHidden = [&](const char* name) {
        return !XmlReadAttributeBool(switches.FirstChildElement(name), "visible", true);
    };
    SHiddenUI hidden;
    for (const auto& [name, flags] : kFlags)
        if (isHidden(name)) hidden.Flags |= flags;
    // 0 hides neither table, 1 the first, 2 the second and 3 both.
    hidden.ScoreTableHiding = isHidden("scoretable") + 2 * isHidden("manualscoretable");
    return hidden;
}

// Adds to the pages in `parsed` without clearing them, so callers pass a fresh one. Only a failure
// sets `error`, and it leaves `parsed` untouched.
bool ParsePages(const CFastString& xml, SParsedPages* parsed, CFastString* error)
{
    const auto document = std::make_shared<CXmlTree>();
    if (!document->LoadFromMemory(xml)) {
        *error = CFastString("Invalid Drovalink page: ") + document->ErrorDesc();
        return false;
    }
    // Several pages can be wrapped in a drovalinks element. Without it, the pages are looked up at
    // the top level of the document.
    const TiXmlNode* const root = document->FirstChildElement("drovalinks");
    const TiXmlNode& all = root ? *root : *document;
    for (const TiXmlElement* page = all.FirstChildElement("drovalink"); page;
         page = page->NextSiblingElement("drovalink"))
        parsed->Pages.push_back(page);
    if (const TiXmlElement* const switches = all.FirstChildElement("custom_ui"))
        parsed->Hidden = ReadHiddenUI(*switches);
    parsed->Document = document;
    return true;
}

template <class F> void ForEachTarget(CGameNetwork& session, u8 target, const F& action)
{
    for (const auto& player : session.PlayerInfos)
        if (target == CGameNetForm::kToAll || target == player->GetPlayerId()) action(player->PageAnswers);
}

} // namespace

// Sending pages and taking the answers

bool SendDrovalinkPages(CGameNetwork& session, std::span<const u8> targets, const SGameSentPages& pages,
                        CFastString* error)
{
    constexpr size_t kLongest = 0x80000;
    if (!session.IsServer) return false;
    SParsedPages parsed;
    if (pages.Xml.size() > kLongest) {
        *error = "Internal error";
        return false;
    }
    // Empty text is no error: it skips the parser and makes the loop below hide the pages of each
    // target.
    if (!pages.Xml.empty() && !ParsePages(pages.Xml, &parsed, error)) return false;
    // This only warns. The text is still sent.
    if (parsed.Document && parsed.Pages.empty() && !parsed.Hidden && !parsed.Document->FirstChildElement("drovalinks"))
        Log("A page of a tool is not shown: its root element has to be <drovalink>.");
    const CFastString xml = DrovalinkAddLibraries(pages.Xml, kLongest);
    for (const u8 target : targets) {
        if (pages.Xml.empty()) {
            HideDrovalinkPages(session, target);
            continue;
        }
        // The count is shared by all targets, and each target gets its own number. It skips 0 when
        // it wraps, because OnPageAnswer drops answers with revision 0. If the count is 254, two
        // targets get 255 and 1.
        u8& revision = session.PlayersUI->PageCount;
        revision = revision == 255 ? 1 : revision + 1;
        // The nonzero AnswerSerial later tells OnPageAnswer that this page came from a tool. Pages
        // without an id share one record, under the empty id.
        ForEachTarget(session, target, [&](SPlayerPageAnswers& answers) {
            for (const TiXmlElement* const page : parsed.Pages)
                answers.FindPageAnswer(IdOf(*page), true)->AnswerSerial = revision;
        });
        CGameNetFormPlayground form(CGameNetFormPlayground::Page);
        form.PageShown = { revision, pages.TimeOut, pages.HidesOnClick, xml };
        SendGameForm(session, form, target, true);
    }
    return true;
}

bool HideDrovalinkPages(CGameNetwork& session, u8 target)
{
    if (!session.IsServer) return false;
    ForEachTarget(session, target, [](SPlayerPageAnswers& answers) { answers.Pages.clear(); });
    CGameNetFormPlayground form(CGameNetFormPlayground::Page);
    // Take reads a form without XML as the order to hide everything.
    form.PageShown = { .HidesOnClick = true };
    SendGameForm(session, form, target, true);
    return true;
}

void OnPageAnswer(CGameNetwork& session, const CGameNetFormPlayground& form)
{
    CGameNetPlayerInfo* const player = FindPlayerInfoById(session, form.Sender);
    const auto& answered = form.Answered;
    if (!player || answered.Revision == 0 || (!session.IsServer && session.PlayersUI->IsOnline())) return;
    // The player may have clicked on a layer of the mode's interface instead of a page from a tool. Layers that all
    // players see are looked up here. FindPageAnswer knows the layers that only this player sees.
    const auto& layers = session.UIConfigMgr->GetUIAll().GetLayers();
    bool isPage =
        std::ranges::none_of(layers, [&](const auto& layer) { return layer->GetId().GetText() == answered.PageId; });
    SPlayerPageAnswers& answers = GetRecordWithAnswers(*player).PageAnswers;
    SPlayerPageAnswer& answer = *answers.FindPageAnswer(answered.PageId, true, &isPage);
    // Only a page that was sent before counts here. An id that the server never sent has
    // AnswerSerial 0, and a layer is no page.
    if (isPage && answer.AnswerSerial != 0) answers.LastAnsweredPageId = answered.PageId;
    // Answers to older versions are stored too. If a page was sent as revision 5 and then as 6, a
    // click on the old one leaves AckSerial at 5 while AnswerSerial is 6.
    answer.AckSerial = answered.Revision;
    answer.Answer = answered.Answer;
    answer.Entries = answered.Entries;
    answer.Entries.resize(std::min<size_t>(answer.Entries.size(), SPlayerPageAnswer::kMaxEntries));
    if (session.EventListener) session.EventListener->OnPlayerDrovalinkPageAnswer(*player, answer);
}

// Showing pages, on the player's machine

CGameNetDrovalinkPage::~CGameNetDrovalinkPage() = default;

void CGameShownPages::Take(const CGameNetFormPlayground& form)
{
    const auto& [revision, timeOut, hidesOnClick, xml] = form.PageShown;
    if (xml.empty()) return Hide();
    // The share travels with the text, through the queue and into the pages made from it, so that
    // the budget covers pages for as long as they exist.
    const std::shared_ptr<CFileBudget> textShare = CFileBudget::MakePart(m_TextBudget);
    if (!textShare->Take(xml.size())) return Log("The server sends too many pages: the last ones are not shown.");
    m_Arrived.push_back({ { xml, timeOut, hidesOnClick }, revision, textShare });
    ReadArrived();
}

// A page that is still reading its document holds up all that are waiting, even if the budget has
// a turn left.
bool CGameShownPages::CanBeginPage() const
{
    return m_Session.PlayersUI->PageBudget->HasTurn(CPageBudget::kTools) &&
           std::ranges::none_of(m_Pages,
                                [](const auto& page) { return page->Shown && page->Shown->IsReadingDocument(); });
}

// Reads the pages that have arrived, as far as this frame has time for pages: reading a long one takes a while.
void CGameShownPages::ReadArrived()
{
    const std::shared_ptr<CPageBudget> budget = m_Session.PlayersUI->PageBudget;
    while (!m_Arrived.empty() && CanBeginPage()) {
        // Taken off the queue before it is read, so text that fails to parse is not tried again in
        // the next frame.
        const SArrived next = std::move(m_Arrived.front());
        m_Arrived.pop_front();
        budget->Spend([&] { Read(next); });
    }
}

void CGameShownPages::Read(const SArrived& arrived)
{
    // Removes the pages without a name. If new pages without a name replace them, the old pages stay on the screen
    // until the new ones are shown.
    std::deque<CMwNodRef<CGameDrovalinkPage>> unnamed;
    std::erase_if(m_Pages, [&](const auto& page) {
        // If the newest version was not shown yet, its predecessor is what the player still sees.
        if (page->Id.empty()) unnamed.push_back(page->Shown ? page->Shown : page->Former);
        return page->Id.empty();
    });
    SParsedPages parsed;
    CFastString error;
    if (!ParsePages(arrived.Pages.Xml, &parsed, &error)) return;
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs, timeOut = arrived.Pages.TimeOut;
    // 0 means that the page has no end. With now at 5000 and a timeout of 3000, it ends at 8000.
    const u32 end = timeOut != 0 ? now + timeOut : 0;
    if (parsed.Hidden)
        m_Session.UIConfigMgr->SetServerToolOverrides(parsed.Hidden->Flags, parsed.Hidden->ScoreTableHiding);
    constexpr size_t kMaxPages = 255; // the most pages from a server's tools that a player sees at a time
    // This second pointer to the same tree deletes nothing itself. Its deleter holds the tree and
    // the share of the text budget, so both are released when the last page from this text lets go
    // of it.
    const std::shared_ptr<const CXmlTree> document(parsed.Document.get(),
                                                   [held = parsed.Document, textShare = arrived.TextShare](auto*) {});
    for (const TiXmlElement* const element : parsed.Pages) {
        const CFastString id = IdOf(*element);
        // Pages without an id never match, so each gets an entry of its own. A repeated id updates
        // the existing entry.
        const auto known = id.empty() ? m_Pages.end() : std::ranges::find(m_Pages, id, &CGameNetDrovalinkPage::Id);
        const bool isNew = known == m_Pages.end();
        if (isNew && m_Pages.size() >= kMaxPages)
            return Log("The server sends too many pages: the last ones are not shown.");
        CGameNetDrovalinkPage& page = isNew ? *m_Pages.emplace_back(new CGameNetDrovalinkPage) : **known;
        page.Id = id;
        page.Revision = arrived.Revision;
        page.EndTime = end;
        page.HidesOnClick = arrived.Pages.HidesOnClick;
        // If version 3 arrives before version 2 was shown, Shown is null here and Former remains
        // version 1, which is still on the screen.
        if (page.Shown) page.Former = std::exchange(page.Shown, {});
        // New unnamed pages take over the old ones in order. Old ones left over are released when
        // this function ends.
        if (id.empty() && !unnamed.empty()) {
            page.Former = unnamed.front();
            unnamed.pop_front();
        }
        page.Document = document;
        page.Element = element;
    }
}

void CGameShownPages::Hide()
{
    // Pages still waiting are older than the order to hide, so they must not appear after it.
    m_Arrived.clear();
    m_Pages.clear();
    ShowWholeUI();
}

void CGameShownPages::ShowWholeUI() { m_Session.UIConfigMgr->SetServerToolOverrides(0, 0); }

void CGameShownPages::Update()
{
    ReadArrived();
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    const auto isOver = [now](u32 end) { return end != 0 && IsTimeReached(now, end); };
    std::erase_if(m_Pages, [&](const auto& page) { return isOver(page->EndTime); });
    // Checked after the expired pages are gone, so the hidden parts of the interface return in the
    // same update as the last page leaves.
    if (m_Pages.empty()) ShowWholeUI();
}

void CGameShownPages::Answer(const SDrovalinkAction& action)
{
    if (action.Action.empty() || !action.Page) return;
    CGameNetFormPlayground form(CGameNetFormPlayground::PageAnswer);
    form.Answered.Answer = action.Action;
    // Taken from the clicked page, not from its entry: while a new version loads, the player may
    // click the former one, whose revision is older.
    form.Answered.Revision = action.Page->GetParams().ContentRevision;
    const auto isClicked = [&](const auto& page) { return page && page->IsSelfOrFormer(*action.Page); };
    const auto found = std::ranges::find_if(
        m_Pages, [&](const auto& page) { return isClicked(page->Shown) || isClicked(page->Former); });
    // the clicked page may also be one of the game mode
    const auto& layers = m_Session.UIConfigMgr->GetLocalPlayerConfig().GetLayers();
    const auto layer = std::ranges::find_if(layers, [&](const auto& each) { return isClicked(each->LocalPage); });
    if (found == m_Pages.end() && layer == layers.end()) return;
    // Keeps the entry alive when it is erased from m_Pages below.
    const CMwNodRef<CGameNetDrovalinkPage> page(found == m_Pages.end() ? nullptr : found->Get());
    form.Answered.PageId = page ? page->Id : CFastString((*layer)->GetId().GetText());
    CleanAndFitUIText(form.Answered.Answer, kLongestName);
    // Entries with too long a name are left out rather than cut. They are copied before the page
    // is erased or cleared.
    for (const auto& [place, entry] : action.Page->GetEntries())
        if (!entry->Name.empty() && entry->Name.size() <= kLongestName &&
            form.Answered.Entries.size() < SPlayerPageAnswer::kMaxEntries)
            form.Answered.Entries.push_back({ entry->Name, entry->Value });
    // With HidesOnClick, the clicked page disappears. A newer version of it stays, because the player has not seen it
    // yet.
    if (page && page->HidesOnClick) {
        if (page->Shown.Get() == action.Page)
            m_Pages.erase(found);
        else
            action.Page->Clear();
    }
    SendGameFormToServer(m_Session, form);
}
