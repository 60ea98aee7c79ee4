/*
 * Answers where the painter saves a skin by running the skin chooser for the article, without the
 * choice to add one, and passes on the chosen file and whether it becomes a DDS.
 */
#include "game/asset_editors/painter/painter.h"
#include "game/dialogs/editing/choose_skin.h"

CMwRoutineOf<CGameCtnPainter::SSaveAs> CGameCtnPainter::AskSaveAs(CMwNodRef<CGameCtnMenus> menus,
                                                                  CMwNodRef<CGameCtnArticle> article,
                                                                  CMwNodRef<CSystemPackDesc> skin)
{
    const CSkinDialog::SChoice choice = co_await CSkinDialog::DialogChooseSkin(
        menus, { .Article = article, .EditedSkinToSave = skin, .AllowsAdd = false, .SavesAsDds = false });
    co_return { choice.EditedSkinFile, choice.SavesAsDds };
}
