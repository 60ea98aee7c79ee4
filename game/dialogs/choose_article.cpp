/*
 * Lets the player pick one article of a chapter from a grid of cards, and skips the dialog where
 * there is nothing to choose. The routine gathers the articles of the wanted class in one list,
 * shows that list, and turns the answer of the dialog back into an index of it.
 */
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/map/catalog/chapter.h"

static CFastString GetCardType(CMwNod* nod)
{
    return nod && nod->IsKindOf(ClassIdOf<CGameCtnArticle>) ? "Article" : "Empty";
}

// Asks the player only if there are several articles to choose from.
CMwRoutineOf<CGameCtnApp::SArticleChoice> CGameCtnApp::DialogChooseArticle(SArticleQuestion question)
{
    CCardGridDialog::SCards cards{ .Manager = MakeCardManager(GetCardType),
                                   .Buttons = { .Title = question.Title, .Cancel = Translated(u"Cancel") },
                                   .Rows = 4,
                                   .Columns = 4 };
    if (question.Chapter) {
        for (const CMwNodRef<CGameCtnArticle>& article : question.Chapter->GetArticles()) {
            if (!article->IsCollectorOfClass(question.ClassId)) continue;
            // The place is counted among the articles that passed the filter, because it refers to
            // `Nods` and not to the chapter.
            if (article == question.Preselected) cards.FirstShownCard = u32(cards.Nods.size());
            cards.Nods.emplace_back(article.Get());
        }
    }
    const auto choose = [&](size_t index) {
        return SArticleChoice{ .IsCancelled = false,
                               .Article = static_cast<CGameCtnArticle*>(cards.Nods[index].Get()) };
    };
    // No match gives an answer without an article, which differs from a cancelled question.
    if (cards.Nods.empty()) co_return { .IsCancelled = false };
    if (cards.Nods.size() == 1) co_return choose(0);
    if (!Menus) co_return {};
    const u32 answer = co_await CCardGridDialog::DialogCardGridLocal(Menus, cards);
    // Codes below kFirstCard come from buttons. The card at index 17 answers kFirstCard + 17.
    if (answer < CCardGridDialog::kFirstCard) co_return {};
    co_return choose(answer - CCardGridDialog::kFirstCard);
}
