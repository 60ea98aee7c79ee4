/*
 * Embeds Drovalink pages in frames of the menus and turns the commands they send into menu
 * actions. ShowDrovalinkPage builds a container for a page, stores it in m_Pages and loads the
 * address; updates, input and further addresses then go to the stored container. Commands come
 * back through OnAction to RunCommand, which looks them up in kCommands. Such an action can empty
 * the slot of the page that sent it, so several methods hold a copy of the shared pointer while
 * they call into a page.
 */
#include "game/menu_pages/net_pages.h"

#include "control/lookup.h"
#include "control/style/style_sheet.h"
#include "game/application/ctn_app.h"
#include "game/drovalink/script_handler_sphere.h"
#include "game/menu_pages/main_page.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/menus/menu.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CDrovalinkPages, MenusPart<CDrovalinkPages>) = { 0x1B0, {
    ACTION(MenuPlayerPage_OnBack),
} };
// clang-format on

static constexpr struct {
    // Rows are indexed by EPage and must keep the order of that enum: row 0 is kOfPlayer, row 1 is
    // kHome.
    const char* Frame;
    u32 Context; // the EPageContext of the page
} kDrovalinkPages[] = { { "FramePlayerPage", 1 }, { "FrameMenuCustom", 6 } };

// The same word may lead elsewhere on another page: "back" runs MenuPlayerPage_OnBack for
// kOfPlayer, but HomePage_OnBack for kHome.
static constexpr struct {
    CDrovalinkPages::EPage Page;
    const char *Command, *Action;
} kCommands[] = {
    { CDrovalinkPages::kOfPlayer, "quit", "MenuPlayerPage_OnBack" },
    { CDrovalinkPages::kOfPlayer, "back", "MenuPlayerPage_OnBack" },
    { CDrovalinkPages::kOfPlayer, "0", "MenuPlayerPage_OnBack" },
    { CDrovalinkPages::kHome, "quit", "MenuDrovaSphere_AskQuit" },
    { CDrovalinkPages::kHome, "0", "MenuDrovaSphere_AskQuit" },
    { CDrovalinkPages::kHome, "back", "HomePage_OnBack" },
    { CDrovalinkPages::kHome, "home", "MenuHome" },
    { CDrovalinkPages::kHome, "menu_solo", "MenuDrovaSphere_OnCardSolo" },
    { CDrovalinkPages::kHome, "menu_group", "" },
    { CDrovalinkPages::kHome, "menu_local", "MenuDrovaSphere_OnCardMultiLocal" },
    { CDrovalinkPages::kHome, "menu_internet", "MenuDrovaSphere_OnCardMultiplayer" },
    { CDrovalinkPages::kHome, "menu_editors", "MenuDrovaSphere_OnCardEditor" },
};

bool CDrovalinkPages::RunCommand(EPage page, std::string_view command)
{
    // The result says that the command is in the table, not that its action succeeded.
    // "menu_group" has an empty action and still returns true.
    for (const auto& each : kCommands)
        if (each.Page == page && each.Command == command) return Menus.RunAction(each.Action), true;
    return false;
}

bool CDrovalinkPages::ShowDrovalinkPage(EPage page, const SPageAddress& address)
{
    SGameDrovalinkHost* const host = SGameDrovalinkHost::s_Current;
    CGameMenuFrame* const frame = Menus.FindPage(kDrovalinkPages[page].Frame);
    auto* const room = FindNamed<CControlContainer>(frame, "FrameDrovalinkPageContainer");
    // Nothing has been changed up to here, so a failed call leaves an earlier container in place.
    if (!host || !room) return false;
    SGameDrovalinkPageParams params{ .StyleSheet = frame->GetStyleSheet(),
                                     .Host = host,
                                     .InputPort = Menus.App ? Menus.App->InputPort : CMwNodLink<CInputPort>(),
                                     .ScriptHandler = new CGameScriptHandlerDrovaSphere(*host),
                                     .HttpContext = kDrovalinkPages[page].Context };
    using CCall = CMwNodCall<const SDrovalinkAction&>;
    // OnAction passes on just the text of the action, so the page is fixed here as a template
    // argument. It decides which rows of kCommands apply.
    params.ActionCallback = page == kHome ? CCall(*this, &CDrovalinkPages::OnAction<kHome>)
                                          : CCall(*this, &CDrovalinkPages::OnAction<kOfPlayer>);
    Menus.SetupCardHeader(frame, {}, {}, {});
    if (page == kOfPlayer) BindMenuControls(Menus, frame, { { "CardBack", "MenuPlayerPage_OnBack" } });
    // Replaces an earlier container of the same page, which lives on while a caller such as Update
    // holds a copy. `params` is moved from and must not be read below.
    m_Pages[page] = std::make_shared<SGameDrovalinkPageContainer>(std::move(params), *room);
    m_Pages[page]->Load(address);
    Menus.ShowPageFrame(frame);
    return true;
}

void CGameCtnMenusDrovaSphere::ShowDrovalinkPage(u32 context, const SPageAddress& address)
{
    // The position of the matching row is the EPage: context 6 is found in row 1, which gives
    // kHome. An unknown context is ignored.
    const auto* const page = std::ranges::find(kDrovalinkPages, context, [](const auto& each) { return each.Context; });
    if (page != std::end(kDrovalinkPages))
        Part<CDrovalinkPages>().Follow(CDrovalinkPages::EPage(page - kDrovalinkPages), address);
}

// An address that a page has named, and not the player, does not bring `page` to the front, because the player may be
// elsewhere by now.
void CDrovalinkPages::Follow(EPage page, const SPageAddress& address)
{
    // An open page loads the address in place if another page named it or if its frame is visible.
    // A request by the player for a hidden page builds a new container instead.
    const auto shown = m_Pages[page];
    if (shown && (address.OpenerWebHost || Menus.IsPageShown(Menus.FindPage(kDrovalinkPages[page].Frame))))
        shown->Load(address);
    else if (!address.OpenerWebHost)
        ShowDrovalinkPage(page, address);
}

void CDrovalinkPages::Update()
{
    for (const auto& each : m_Pages)
        if (const auto page = each) page->Update(); // `page` stays alive, even if the update replaces `each`
    // An empty wanted address marks a home page that has failed; an empty slot does not count. The
    // main page takes over only while the home frame is visible, so a player who is elsewhere
    // stays there.
    const bool hasHomeFailed = m_Pages[kHome] && m_Pages[kHome]->GetWantedAddress().Url.empty();
    if (hasHomeFailed && Menus.IsPageShown(Menus.FindPage(kDrovalinkPages[kHome].Frame)))
        Menus.Part<CMainPage>().ShowUsualMainPage();
}

void CDrovalinkPages::StopLoading()
{
    for (auto& page : m_Pages) {
        if (page) page->StopLoading();
        // `page` refers to the slot itself, so this test also covers a slot that was emptied
        // during the call above. A page already on show keeps its container.
        if (page && !page->IsShown()) page = nullptr;
    }
}

void CDrovalinkPages::OnInputEvent(const SInputValue& event) const
{
    for (u32 page = 0; page < kPageCount; ++page) {
        // The copy keeps the container alive if the event leads to a command such as "back", which
        // empties the slot.
        const auto held = m_Pages[page];
        if (held && Menus.Menus->GetCurrentFrame() == Menus.FindPage(kDrovalinkPages[page].Frame))
            held->OnInputEvent(event);
    }
}

void CDrovalinkPages::Clean()
{
    for (auto& page : m_Pages) page = nullptr;
}

void CDrovalinkPages::MenuPlayerPage_OnBack()
{
    // From here on Follow finds no open page: a request by the player builds a new container, and
    // an address named by another page is dropped.
    m_Pages[kOfPlayer] = nullptr;
    Menus.RunAction("MenuProfile_Launch");
}
