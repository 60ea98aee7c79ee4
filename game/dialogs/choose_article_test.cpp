/*
 * Tests the question for an article against a real card grid in a small menu. The fixture
 * registers a card template for articles and builds a chapter that AddMood fills. Ask makes a
 * question that does not run before it is resumed, Pick presses a card of the page in view, and
 * Finish collects the answer. A test that needs the dialog therefore resumes the question first,
 * then presses something, then calls Finish.
 */
#include "game/map/catalog/chapter.h"
#include "game/map/decoration/decoration.h"
#include "game/resources.h"
#include "system/engine.h"
#include "tests/cards.h"
#include "tests/game_menus.h"

namespace {

struct ChooseArticle : testing::Test, SGameMenus {
    ChooseArticle()
    {
        const CMwNodRef<CGameControlDataType> type = new CGameControlDataType;
        type->Name = "Article";
        type->CardTemplate = NewCardOfClass(ClassIdOf<CGameControlCardCtnArticle>, { "ButtonSelection" }).Get();
        Game->SetResources(new CGameResources);
        Game->Resources->GeneralCardManager = new CGameControlCardManager;
        Game->Resources->GeneralCardManager->DataTypes.push_back(type);
        Menus->Dialogs = NewMenu("FrameDialogCardGrid: Button ButtonCancel, Label LabelTitle");
        Grid->Id = CMwId("CardsGrid");
        Menus->FindDialog("FrameDialogCardGrid")->AddControl(*Grid);
    }
    CMwNodRef<CGameCtnArticle> AddMood(const char* name)
    {
        const CMwNodRef<CGameCtnArticle> article = new CGameCtnArticle;
        article->Ident = { CMwId(name), CMwId("Moon"), CMwId("Ann") };
        const CMwNodRef<CGameCtnDecoration> mood = new CGameCtnDecoration;
        // The decoration is attached to the fid directly, so no file is needed on the disk.
        // `Moods` holds a reference to it for as long as the fixture exists.
        article->CollectorFid = &CSystemEngine::s_Instance->GetDataFolder()->AddFid(Widen(name) + u".Decoration.Kvz");
        article->CollectorFid->AttachNod(*mood);
        Moods.push_back(mood);
        Chapter->AddArticleSorted(*article);
        return article;
    }
    auto Ask(CMwNodRef<CGameCtnArticle> selected = {}, u32 classId = ClassIdOf<CGameCtnDecoration>)
    {
        return Game->DialogChooseArticle(
            { .Chapter = Chapter, .ClassId = classId, .Title = u"Mood", .Preselected = selected });
    }
    // Runs the question to its end and returns the answer.
    static CGameCtnApp::SArticleChoice Finish(CMwRoutineOf<CGameCtnApp::SArticleChoice> question)
    {
        CGameCtnApp::SArticleChoice answer;
        // The question and the pointer are parameters, so they live in the frame of the routine.
        // Resume() has to return false, which means that the question ended without waiting for
        // another frame.
        const auto wait = [](auto question, auto* answer) -> CMwRoutine { *answer = co_await std::move(question); };
        EXPECT_FALSE(wait(std::move(question), &answer).Resume());
        return answer;
    }
    void Pick(u32 cell)
    {
        // The grid gets a frame to bring its cards up to date before one is looked up. `cell`
        // counts from the start of the current page.
        Frame();
        CControlBase* const button = FindControlByName(Grid->GetCard(cell), "ButtonSelection");
        ASSERT_TRUE(button);
        ASSERT_TRUE(FocusControl(*button));
        button->OnAction();
    }

    const CMwNodRef<CGameControlGridCard> Grid = CreateControl<CGameControlGridCard>();
    const CMwNodRef<CGameCtnChapter> Chapter = CGameCtnChapter::CreateForCollectionId(CMwId("Moon"));
    std::vector<CMwNodRef<CGameCtnDecoration>> Moods;
};

} // namespace

TEST_F(ChooseArticle, IsAskedOnlyWhereThereIsAChoice)
{
    auto answer = Finish(Ask());
    EXPECT_FALSE(answer.IsCancelled);
    EXPECT_FALSE(answer.Article);
    const auto day = AddMood("Day");
    EXPECT_EQ(Finish(Ask()).Article, day);
    AddMood("Night");
    // Two moods exist by now, but neither is of this class, so the list is empty and no dialog
    // opens.
    EXPECT_FALSE(Finish(Ask({}, ClassIdOf<CGameCtnObjectInfo>)).Article);

    auto question = Ask();
    EXPECT_TRUE(question.Resume());
    EXPECT_EQ(TextOf(*Menus->Dialogs->GetCurrentFrame(), "LabelTitle"), u"Mood");
    Press(Menus->Dialogs, "ButtonCancel");
    answer = Finish(std::move(question));
    EXPECT_TRUE(answer.IsCancelled);
    EXPECT_FALSE(answer.Article);
}

TEST_F(ChooseArticle, TheCardThatIsPickedIsTheAnswer)
{
    // 'a' to 'r' makes 18 articles, and a page has 4 x 4 = 16 cells. Index 17 is thus on page 1,
    // whose cell 0 holds index 16.
    for (char name = 'a'; name <= 'r'; ++name) AddMood(std::string(1, name).c_str());
    const auto articles = Chapter->GetArticles();
    auto question = Ask(articles[17]);
    EXPECT_TRUE(question.Resume());
    EXPECT_EQ(Grid->GetCurrentPage(), 1u) << "that of the selected one";
    Pick(0);
    EXPECT_EQ(Finish(std::move(question)).Article, articles[16]);
    EXPECT_EQ(GetShown(Menus->Dialogs), "");
    EXPECT_EQ(Grid->GetItemCount(), 0u);
}

// A second question closes the dialog of the first one, which counts as cancelled.
TEST_F(ChooseArticle, SecondQuestionCancelsTheFirst)
{
    AddMood("Day"), AddMood("Night");
    auto first = Ask(), second = Ask();
    EXPECT_TRUE(first.Resume());
    EXPECT_TRUE(second.Resume());
    // The grid now belongs to the second question, so the pick must not reach the first one.
    Pick(1);
    EXPECT_TRUE(Finish(std::move(first)).IsCancelled);
    EXPECT_EQ(Finish(std::move(second)).Article, Chapter->GetArticles()[1]);
}
