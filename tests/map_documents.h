/*
 * Sets up an application with saved models and a profile, and plays the part of its user while a
 * task about maps runs. Questions for a password, an editor, an article or a skin are answered
 * directly by CMapTestApp from values that a test sets beforehand, apart from the skin, which is
 * always accepted. Message dialogs do open: Run stops at them, records their text in Messages and
 * presses the next button from the test's list.
 */
#pragma once

#include "control/label.h"
#include "control/lookup.h"
#include "game/application/content/catalog.h"
#include "game/application/ctn_app.h"
#include "game/map/lists/map_info_cache.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/user_folders.h"
#include "tests/fixtures.h"
#include "tests/map_environment.h"
#include "tests/menus.h"

#include <gtest/gtest.h>

// An application without menus. The test sets most of the answers that a player would give in dialogs.
class CMapTestApp : public CGameCtnApp {
public:
    CMwRoutineOf<std::optional<CFastStringInt>> DialogAskPassword() override { co_return Password; }
    CMwRoutineOf<EMapEditor> DialogChooseMapEditor() override { co_return ChosenMapEditor; }
    CMwRoutineOf<SArticleChoice> DialogChooseArticle(SArticleQuestion question) override
    {
        Question = question;
        co_return Choice;
    }
    CMwRoutineOf<bool> DialogChooseSkin(CMwNodRef<CGameCtnArticle>) override { co_return true; }

    std::optional<CFastStringInt> Password;
    EMapEditor ChosenMapEditor = EMapEditor::None;
    SArticleQuestion Question = {};
    SArticleChoice Choice;
};

// An application with the environment "Moon", a car, and a player who has a profile.
struct MapDocuments : testing::Test, SMapEnvironment {
    MapDocuments()
    {
        CreateUserFolders();
        // The car comes before UpdateCatalog, because Save inside it writes the articles that
        // exist at that moment.
        AddVehicle(*Car);
        UpdateCatalog();
        App->BasicDialogs->MenuContext = &Context;
        App->BasicDialogs->Dialogs = NewMenu(R"(
            FrameMessage: Label LabelMessage, Button ButtonOk
            FrameWaitMessage: Label LabelMessage, UiRange Progress, Button ButtonAbort
            FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo
            FrameDialogSaveAs: Label LabelMessage, Button ButtonSave, Button ButtonCancel, Entry EntryFileName, ListCard ListCardFiles)");
        Profile->Init();
        Profile->ProfileName = "ann";
        Profile->EnsureAccountSettings().SetNickName(u"Ann");
        App->Game.Profile = Profile.Get();
    }
    // The cache is reached through a global function and not owned here, so its entries would
    // otherwise carry over to the next test. This body runs while the file tree still exists.
    ~MapDocuments() override { MapInfoCache().ClearCache(); }

    void UpdateCatalog() // to be called after models were added
    {
        Save();
        // The old chapters go first, so that BuildCatalog starts with an empty list.
        App->GlobalCatalog->Chapters.clear();
        BuildCatalog(*App);
    }
    CSystemFid* WriteMap(const std::string& name, std::span<const u8> content)
    {
        // The bytes are written unchecked, so a test can also pass content that is no valid map.
        // The name is taken as UTF-8 for the lookup.
        Files.Disk.Write("user/Maps/" + name, { reinterpret_cast<const char*>(content.data()), content.size() });
        return UserFolders().FindFid(kMapsFolder, FromUtf8(name));
    }

    CFastStringInt GetMessage() const
    {
        CGameMenuFrame* const frame = App->BasicDialogs->Dialogs->GetCurrentFrame();
        const auto* const label = FindNamed<CControlLabel>(frame, "LabelMessage");
        // A frame without this label yields an empty text, which Run still records as a message.
        return label ? label->GetText() : CFastStringInt();
    }
    // Runs `task` to its end, and answers each dialog by the next of `buttons`.
    template <class T> T Run(CMwRoutineOf<T> task, std::vector<const char*> buttons = {})
    {
        T result{};
        // The lambda captures nothing on purpose: the lambda object dies at the end of this
        // statement, while parameters live on in the coroutine. `result` is a reference to the
        // local above, which outlives `run`.
        CMwRoutine run = [](CMwRoutineOf<T> task, T& result) -> CMwRoutine {
            result = co_await std::move(task);
        }(std::move(task), result);
        Messages.clear();
        // Each stop of the task counts as one dialog. With two buttons, the first stop takes
        // buttons[0] and the second buttons[1]; a third has no button left.
        while (run.Resume()) {
            Messages.push_back(GetMessage());
            const bool isExpected = Messages.size() <= buttons.size();
            CControlBase* const button = FindControlByName(App->BasicDialogs->Dialogs->GetCurrentFrame(),
                                                           isExpected ? buttons[Messages.size() - 1] : "");
            EXPECT_TRUE(button) << ToUtf8(Messages.back());
            // Without a button the task can't go on, so it is abandoned and the result keeps its
            // initial value.
            if (!button) break;
            button->OnAction();
        }
        // This also catches the opposite case, a task that ends before all buttons were used.
        EXPECT_EQ(Messages.size(), buttons.size());
        return result;
    }

    const CMwNodRef<CGameCtnObjectInfo> Car = new CGameCtnObjectInfo;
    CTestMenuContext Context;
    const CMwNodRef<CMapTestApp> App = new CMapTestApp;
    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
    std::vector<CFastStringInt> Messages;
};
