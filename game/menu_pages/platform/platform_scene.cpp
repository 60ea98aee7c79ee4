/*
 * Builds the 3D scene of the platform's menus and keeps it in step with the menu. The constructor
 * makes two lasting groups, the boxes of titles and the stations, plus an empty group to look at
 * when a frame needs no board. From then on the menu's callbacks drive the code: OnFrameShown puts
 * a frame on the overlay or into the scene, ShowPage makes or finds its group, and AddBoards fills
 * a new one. FillBoxCases and FillStations replace the whole list of a group's items. Use Create
 * to make a scene, because the constructor dereferences what Create tests.
 */
#include "game/menu_pages/platform/platform_scene.h"

#include "control/lookup.h"
#include "control/quad.h"
#include "control/style/style_sheet.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/dialogs/editing/menu_background.h"
#include "game/menu_pages/platform/station_grid.h"
#include "game/menu_pages/platform/station_model.h"
#include "game/menus/drovalink3d_world.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "input/port.h"
#include "plug/geometry/solid.h"
#include "scene/environment/weather_managers.h"
#include "scene/scene2d.h"

#include <algorithm>

static SMenuSceneContext GetContext(CGameCtnMenusDrovaSphere& menus)
{
    // The lambda keeps a reference to `menus`, which therefore has to outlive the scene.
    return { .Viewport = menus.App->Viewport,
             .HideBackground = [&menus](bool isHidden) { menus.Part<CMenuBackground>().HideOrUndoHide(isHidden); } };
}

// Returns the program's style, with the changes that the title makes to it.
static CMwNodRef<CGameDrovalink3dStyle> GetPageStyle(const CMwNodRef<CGameDrovalink3dStyle>& usual)
{
    CGameDrovaTitle* const title = CurrentGame().Title.Get();
    const CMwNodRef<CGameDrovalink3dStyle> own =
        NodAs<CGameDrovalink3dStyle>(title ? title->MenuStyleFid.GetOrLoadNod() : nullptr);
    if (!own) return usual;
    // Both styles are merged into a new one, because `usual` also serves m_DefaultStyle and must
    // not change. The title's style comes second, on top of the usual one.
    const CMwNodRef<CGameDrovalink3dStyle> style = new CGameDrovalink3dStyle;
    if (usual) style->MergeStyle(*usual);
    style->MergeStyle(*own);
    return style;
}

std::unique_ptr<CPlatformScene> CPlatformScene::Create(CGameCtnMenusDrovaSphere& menus)
{
    // The constructor uses each of these pointers without a test of its own. A dedicated server
    // gets no scene.
    const bool isPossible = menus.Platform && menus.Platform->GetCoverFlowDesc() && menus.App && menus.Menus &&
                            CurrentGame().Resources && !CurrentGame().IsDedicatedServer;
    return isPossible ? std::make_unique<CPlatformScene>(menus) : nullptr;
}

// MenuScene is declared before m_Menus and so is initialised first, which is why its arguments
// come from the parameter.
CPlatformScene::CPlatformScene(CGameCtnMenusDrovaSphere& menus)
    : MenuScene(GetContext(menus), menus.Platform->GetCoverFlowDesc(), menus.App->InputPort.Get(),
                FindControlByName(menus.FindPage("FrameDrovaSphereMain"), "QuadBg")),
      m_Menus(menus), m_Menu(menus.Menus)
{
    const CGameCoverFlowDesc& desc = *menus.Platform->GetCoverFlowDesc();
    CGameResources& resources = *CurrentGame().Resources;
    {
        // The block ends the life of `dressed` right after ShowInCard, so the skin's parameters
        // are in force for the loading of the scene file but not for the styles loaded below.
        CSystemFidParameters look;
        if (auto* const skin = NodAs<CPlugGameSkin>(desc.GameSkin.Get()); skin && desc.GameSkinFolder)
            skin->ApplyToFolderObject(look, desc.GameSkinFolder.Get());
        const CSystemFidParameters::CPush dressed(look);
        MenuScene.ShowInCard(desc.SceneFid.Get(), nullptr);
    }
    const CGameDrovalink3dMood* const mood = desc.Style ? desc.Style->Mood.Get() : nullptr;
    if (desc.GameSkin) {
        m_Weather = std::make_unique<CWeatherManagers>(*MenuScene.GetScene());
        if (CMotionManagerWeathers* const weathers = m_Weather->GetWeathers()) {
            if (mood) weathers->SunMoonIntensity = mood->LDir0.Intens;
            weathers->SetTimeRemapped(desc.TimeRemapped, false);
        }
    }
    MenuScene.GetScene()->StyleSheet = resources.StyleSheetFid.GetOrLoad();
    if (mood) ApplyMood(*mood, *MenuScene.GetScene());
    m_PageLayouts = resources.MenuDrovalink3dFid.GetOrLoad();
    const CMwNodRef<CGameDrovalink3dStyle> usual = resources.MenuDrovalink3d_DefaultStyleFid.GetOrLoad();
    // Stations and boxes use the default style, and pages use the one that the title may have
    // changed. Both must be ready before BuildPageGroup runs, because it hands m_PageStyle to the
    // group.
    CMenuBoxModels::Ensure(m_DefaultStyle, *MenuScene.GetScene(), usual);
    CMenuBoxModels::Ensure(m_PageStyle, *MenuScene.GetScene(), GetPageStyle(usual));

    m_BoxCases = &MenuScene.AddGroup("BoxCases");
    m_BoxCases->View = MenuScene.GetView(0);
    m_Stations = &MenuScene.AddGroup("Stations");
    m_Stations->Arrangement = CGameCoverFlowDesc::Grid;
    m_Stations->IsEditable = true;
    m_Stations->View = MenuScene.GetView(1);
    for (CMenuSceneGroup* group : { m_BoxCases, m_Stations }) {
        group->HasFocusableItems = true;
        group->Style = m_DefaultStyle;
    }
    // Links the two rows as neighbours. BuildPageGroup sets no such links for the groups of pages.
    m_BoxCases->Next = m_Stations;
    m_Stations->Previous = m_BoxCases;
    // This group is never stored in m_Page or m_FormerPage, so ShowPage cannot remove it and
    // OnFrameShown can focus it at any time.
    m_Empty = BuildPageGroup(nullptr);
    FillBoxCases();
    FillStations();

    // Set after all groups exist, because OnFrameShown uses them. The callbacks hold `this`, so
    // the destructor has to clear them.
    m_Menu->CustomAttachFrame = [this](CGameMenuFrame& frame) { OnFrameShown(frame); };
    m_Menu->CustomDetachFrame = [this](CGameMenuFrame& frame) { OnFrameHidden(frame); };
    // Takes in the page that the menu shows already, because the menu calls CustomAttachFrame only for later pages.
    if (CGameMenuFrame* const shown = m_Menu->GetCurrentFrame(); shown && shown->GetIsVisible()) OnFrameShown(*shown);
}

CPlatformScene::~CPlatformScene()
{
    // The menu can live longer than the scene, so it must lose its callbacks before the members
    // go.
    m_Menu->CustomAttachFrame = m_Menu->CustomDetachFrame = nullptr;
    for (SPage* page : { &m_Page, &m_FormerPage }) RemovePageGroup(*page);
    // The copy keeps the frames alive and the list steady while GiveBack moves them. Pages marked
    // as hidden have left the scene already through RemovePageGroup.
    const std::vector<CMwNodRef<CGameMenuFrame>> frames(m_Menu->GetFrames().begin(), m_Menu->GetFrames().end());
    for (const auto& frame : frames)
        if (frame->Scene == MenuScene.GetScene()) GiveBack(*frame);
}

void CPlatformScene::GiveBack(CGameMenuFrame& frame) const
{
    frame.RemoveFromScene();
    // A frame that is not visible goes into no scene at all.
    if (frame.GetIsVisible()) m_Menu->Overlay->AddObject(frame);
}

// Stations and titles.

void CPlatformScene::FillBoxCases()
{
    const auto* const titles = m_Menus.Platform->GetKnownTitles();
    const CGameStations* const stations = m_Menus.Platform->GetStations();
    const auto isInstalled = [stations](const CGameDrovaTitle& title) {
        return stations && std::ranges::any_of(*stations, [&title](const auto& station) {
                   return station->HasTitle() && station->ProfileRecord->TitleId == title.Id;
               });
    };
    std::vector<SMenuSceneItem> items;
    for (u32 i = 0; titles && i < titles->size(); ++i) {
        const CMwNodRef<CGameDrovaTitle>& title = (*titles)[i];
        // A title that builds on another is listed only if it has content and a station holds its
        // base title. Titles without a base are always listed.
        if (title->BaseTitle && (title->Pack.IsWithoutContent || !isInstalled(*title->BaseTitle))) continue;
        // X counts the items kept, not the titles read, so a skipped title leaves no gap: if the
        // second of three is skipped, the others stand at 0 and 1.
        items.push_back({ .X = float(items.size()),
                          .Model = title->SkinnedBoxCase ? title->SkinnedBoxCase->LoadSolidInstance() : nullptr,
                          .Node = title.Get() });
    }
    MenuScene.SetItems(*m_BoxCases, std::move(items));
}

void CPlatformScene::FillStations()
{
    CGameStations* const stations = m_Menus.Platform->GetStations();
    if (!stations) return;
    // Must come before GetStationPlace is called below, so that the items get the final places.
    ArrangeStationsWithoutGaps(*stations);
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const auto* const chunk = profile ? profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>() : nullptr;
    // The hint is for stations without a title, and it stays empty if no profile is loaded or the
    // limit is reached.
    const CFastStringInt hint =
        chunk && chunk->IsStationsCounterBelowLimit() ? Translated(u"Click here to install a title.") : u"";
    std::vector<SMenuSceneItem> items;
    for (const auto& station : *stations) {
        const CMwNodRef<CGameDrovaTitle> title =
            station->HasTitle() ? m_Menus.Platform->FindTitle(station->ProfileRecord->TitleId) : nullptr;
        const SStationPlace place = GetStationPlace(*station);
        items.push_back({ .X = float(place.X),
                          .Y = float(place.Y),
                          .Size = place.Size,
                          .IsEditable = true,
                          .Model = BuildStationModel(*station, title.Get(), station->HasTitle() ? u"" : hint),
                          .Node = station.Get() });
    }
    MenuScene.SetItems(*m_Stations, std::move(items));
}

void CPlatformScene::ShowStationsOrBoxCases()
{
    ShowPage(nullptr);
    // Coming from a page or from the empty group also leads to the stations. The boxes keep the
    // focus only if they have it now.
    MenuScene.FocusGroup(MenuScene.GetCurrentGroup() == m_BoxCases ? m_BoxCases : m_Stations);
}

// Pages.

bool CPlatformScene::IsStartPageFrame(const CGameMenuFrame& frame) { return frame.Id == CMwId("FrameDrovaSphereMain"); }
bool CPlatformScene::IsInFrontOfScene(const CGameMenuFrame& frame)
{
    return IsStartPageFrame(frame) || frame.Id == CMwId("FrameLoadingChallengeInfo") ||
           frame.Id == CMwId("FrameSoloCampaign") || frame.Id == CMwId("FrameSolo");
}

bool CPlatformScene::IsMenuPageInView() const
{
    const CMenuSceneGroup* const current = MenuScene.GetCurrentGroup();
    // The test of `current` matters, because the group of an absent page is null too and would
    // otherwise match.
    return current && (current == m_Page.Group || current == m_FormerPage.Group);
}

// Moves `frame` to `scene`. The frame may still be in the scene where it was shown last.
static void MoveTo(CScene& scene, CGameMenuFrame& frame)
{
    if (frame.Scene == &scene) return;
    frame.RemoveFromScene();
    scene.AddObject(frame);
}

void CPlatformScene::OnFrameShown(CGameMenuFrame& frame)
{
    if (IsInFrontOfScene(frame)) {
        MoveTo(*m_Menu->Overlay, frame);
        if (IsStartPageFrame(frame)) return ShowStationsOrBoxCases();
        // No board belongs to such a frame, so the last page becomes the former one and the view
        // goes to the empty group.
        ShowPage(nullptr);
        return MenuScene.FocusGroup(m_Empty);
    }
    MoveTo(*MenuScene.GetScene(), frame);
    ShowPage(&frame);
    // Must follow ShowPage, which sets m_Page.Group.
    MenuScene.FocusGroup(m_Page.Group);
}

void CPlatformScene::OnFrameHidden(CGameMenuFrame& frame)
{
    // A page with a board is only marked, so that it stays on its board until RemovePageGroup
    // drops the group. Other frames leave the scene at once.
    for (SPage* page : { &m_Page, &m_FormerPage })
        if (page->Card.Get() == &frame) return void(page->IsHidden = true);
    frame.RemoveFromScene();
}

// Keeps the current page and the one before it. After pages A and B, opening C drops A and leaves
// B as the former page. Going back to B then takes its group out of m_FormerPage before that is
// cleared, makes C the former page and builds nothing new. With null, the current page becomes the
// former one and m_Page is empty.
void CPlatformScene::ShowPage(CGameMenuFrame* card)
{
    if (card == m_Page.Card.Get()) return void(m_Page.IsHidden = false);
    SPage next;
    if (card && card == m_FormerPage.Card.Get()) next = std::exchange(m_FormerPage, {});
    RemovePageGroup(m_FormerPage);
    m_FormerPage = std::exchange(m_Page, {});
    m_Page = { card, next.Group };
    if (card && !m_Page.Group) m_Page.Group = BuildPageGroup(card);
}

void CPlatformScene::RemovePageGroup(SPage& page)
{
    // A card that is not marked as hidden stays in the scene, where OnFrameShown or the destructor
    // deals with it. For an empty page, RemoveGroup receives null.
    if (page.Card && page.IsHidden) page.Card->RemoveFromScene();
    MenuScene.RemoveGroup(page.Group);
    page = {};
}

CMenuSceneGroup* CPlatformScene::BuildPageGroup(CGameMenuFrame* card)
{
    CMenuSceneGroup& group = MenuScene.AddGroup(card ? "BasicMenu" : "EmptyMenu");
    group.Arrangement = CGameCoverFlowDesc::Free;
    group.View = MenuScene.GetView(2);
    group.Style = m_PageStyle;
    group.PageCard = card;
    if (!card)
        group.View.Desc.Location.Transl.y -= 2000; // moves the view to a place where nothing is shown
    else
        AddBoards(group, *card);
    return &group;
}

// Hides the background of `container`, because a board takes its place.
static void HideBackground(CControlContainer& container)
{
    static const CMwId kNames[] = { CMwId("NavButton"),  CMwId("BgWindow2"),  CMwId("BgWindow3"),  CMwId("BgTitlePage"),
                                    CMwId("BgTitle2"),   CMwId("BgTitle3"),   CMwId("BgTitle3_1"), CMwId("BgTitle3_2"),
                                    CMwId("BgTitle3_3"), CMwId("BgTitle3_4"), CMwId("BgTitle3_5") };
    // Looks at direct children only and hides just the first quad whose icon matches.
    for (const auto& child : container.GetChilds())
        if (const auto* const quad = NodAs<CControlQuad>(child.Get());
            quad && std::ranges::count(kNames, quad->IconId) != 0)
            return child->SetIsVisible(false);
}

void CPlatformScene::AddBoards(CMenuSceneGroup& group, CGameMenuFrame& card)
{
    const auto findBoxStyle = [this](CMwId style) { return m_PageStyle ? m_PageStyle->FindBoxStyle(style) : -1; };
    using SPageLayout = CGameDudavuvud3uVozuv::SPage;
    const SPageLayout* page = nullptr;
    // Takes the first layout whose name is the page's Id.
    if (m_PageLayouts)
        for (const SPageLayout& each : m_PageLayouts->Pages)
            if (!page && each.Name == card.Id) page = &each;

    std::vector<SMenuSceneItem> items;
    // Without a layout, the whole page stands on a single board.
    if (!page)
        items.push_back({ .BoxStyle = findBoxStyle(CMwId("Box")), .VisibilityControl = &card });
    else {
        group.View.Desc.Location.Transl.x -= 10 * page->Camera.Location.Transl.x;
        for (const auto& frame : page->Frames) {
            CControlBase* const control = card.FindControlById(frame.ControlName);
            // Controls that the page lacks get no board.
            if (!control) continue;
            if (control->IsContainer()) HideBackground(static_cast<CControlContainer&>(*control));
            // Boards are placed by their centre: a Min of (-1, 0) and a Max of (3, 2) give (1, 1).
            const GmVec2 center = (frame.Min + frame.Max) * 0.5f;
            items.push_back(
                { .X = center.x, .Y = center.y, .BoxStyle = findBoxStyle(frame.Style), .VisibilityControl = control });
        }
    }
    MenuScene.SetItems(group, std::move(items));
}
