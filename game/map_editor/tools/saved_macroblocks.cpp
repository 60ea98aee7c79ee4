/*
 * Puts a macroblock file into the catalogue chapter of its collection and then into the article
 * list of the open editor, and starts the saving of selected cells as a macroblock. An article
 * already known for the same file or identifier gives up its place and hands its counts to the new
 * one. The editor's list is touched only once the chapter has accepted the article.
 */
#include "game/map_editor/tools/saved_macroblocks.h"

#include "game/application/content/catalog.h"
#include "game/application/ctn_app.h"
#include "game/current_game.h"
#include "game/map/catalog/article.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/block_editor/icon_capture.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/script/plugins.h"
#include "game/map_editor/selection/selection.h"

#include <algorithm>

// Does nothing unless the open map belongs to the article's collection. The new article takes the
// slot of `former`, which keeps the order of the list; without a `former` in the list, it goes to
// the end.
static void ReplaceInEditor(CGameCtnApp& app, const CMwNodRef<CGameCtnArticle>& former,
                            const CMwNodRef<CGameCtnArticle>& article)
{
    auto* const editor = dynamic_cast<CGameCtnEditorCommon*>(app.Editor.Nod());
    CGameCtnCollection* const collection = editor && editor->Challenge ? editor->Challenge->Collection.Get() : nullptr;
    if (!collection || collection->CollectionId != article->Ident.Collection) return;
    auto& articles = collection->ArticleMacroBlockInfoList;
    const auto place = former ? std::ranges::find(articles, former) : articles.end();
    if (place != articles.end())
        *place = article;
    else
        articles.push_back(article);
    if (editor->EditorInterface) editor->GetScreen()->OnArticlesChanged();
    editor->PluginManager->RefreshMacroblockModels();
}

bool AddMacroblockToCatalog(CGameCtnApp& app, CSystemFid& file, const SGameCtnIdentifier* ident)
{
    const auto article = CGameCtnArticle::CreateFromFid(file, ident);
    if (!article || !article->IsMacroBlock()) return false;
    SetPageByFolder(*article);
    article->IsAvailableForLoadedTile = false; // the macroblock did not come with the title
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    CGameCtnChapter* const chapter = catalog ? catalog->FindChapterByCollection(article->Ident.Collection) : nullptr;
    if (!chapter) return true; // without its environment, the macroblock is not listed, which is no failure
    // The file is looked up before the identifier, so a file that now holds another identifier
    // still replaces its old article.
    CMwNodRef<CGameCtnArticle> former = chapter->FindArticleByCollectorFid(&file);
    if (!former) former = chapter->FindArticle(article->Ident);
    if (former) {
        article->NbAvailableCurrent = former->NbAvailableCurrent;
        article->NbAvailableMax = former->NbAvailableMax;
        chapter->RemoveArticleAt(chapter->IndexOfArticle(former->Ident));
    }
    if (chapter->AddArticleSorted(*article) == CGameCtnChapter::kNone) {
        // The former article has already left the chapter, so a refusal of the new one must put it
        // back.
        if (former) chapter->AddArticleSorted(*former);
        return false;
    }
    ReplaceInEditor(app, former, article);
    return true;
}

void BeginSavingSelection(CGameCtnEditorCommon& editor)
{
    if (!CopySelection(editor)) return;
    editor.MacroBlockInfoToSave = editor.CopyPasteMacroBlockInfo.Get();
    BeginIconCapture(editor);
}
