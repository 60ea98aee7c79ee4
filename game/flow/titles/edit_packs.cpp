#include "game/flow/titles/edit_packs.h"

#include "control/lookup.h"
#include "game/application/content/catalog.h"
#include "game/asset_editors/packs/editor_packs.h"
#include "game/flow/titles/install.h"
#include "game/flow/titles/load.h"
#include "game/flow/titles/menu_look.h"
#include "game/map/catalog/catalog.h"
#include "game/menu_pages/page_grids.h"
#include "game/menu_pages/platform/start_page.h"
#include "game/menus/menu_frame.h"

// Adds the environments of all titles to the catalogue, which otherwise only knows those of titles that were loaded
// since the program started. The pack editor needs them, because a map only names the objects that stand on it, and the
// catalogue knows their files.
static void OfferAllEnvironments(CGameDrovaSphere& app)
{
    for (const auto& title : app.DrovaTitles)
        for (const auto& file : title->CollectionFids)
            if (file.Fid && !app.GlobalCatalog->FindChapterByCollectionFid(file.Fid.Get()))
                AddOrRefreshCollectionChapter(app, file.Fid.Get());
}

CMwRoutine EditPacks(CGameDrovaSphere& app)
{
    ApplyTitleMenuSkin(app, nullptr);
    co_await UnloadAndTeardownDrovaTitle(app);
    OfferAllEnvironments(app);
    const CMwNodRef<CGameCtnMenus> menus = app.Menus;
    menus->Part<CStartPage>().DestroyScene();
    const CMwNodRef<CGameMenuFrame> card = menus->FindPage(CGameEditorPacks::kCard);
    app.TestedTitle = nullptr;
    if (!card) co_return;
    SetUpPageGrid(FindNamed<CGameControlGridCard>(card.Get(), CGameEditorPacks::kExistingPacksGrid),
                  CGameEditorPacks::GetCardStyle);
    menus->ShowPageFrame(card.Get());
    const CMwNodRef<CGameEditorPacks> editor = new CGameEditorPacks(app);
    editor->FetchLastPack = [&app](CMwId title) { return EnsureNewestTitlePack(app, title); };
    FTitle title = co_await editor->MenuCreatePack(card.Get());
    app.TestedTitle = title;
    if (title && co_await LoadAndSetupDrovaTitle(app, title)) menus->CurrentPage = EMenuPage::Home;
}
