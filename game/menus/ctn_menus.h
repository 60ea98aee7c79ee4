#pragma once

#include "core/buffer.h"
#include "core/commands/routine.h"
#include "core/text/text.h"
#include "game/menus/choose_challenge.h"
#include "game/menus/dialog_layer.h"
#include "game/menus/pages.h"

class CGameMenusPart;
struct SPageAddress;

// What stands behind the pages: pictures, a film or a map.
class SGameMenuBackground {
public:
    virtual void SetEnabled(bool isEnabled) = 0;
    virtual void Update() = 0; // called in each frame
    virtual void SetupFrame(CGameMenuFrame& frame, EMenuPage page) = 0;

protected:
    ~SGameMenuBackground() = default;
};

// The menus of the game. They show one page at a time and dialogs over it, wait for answers, and hand one result to the
// application. This class holds what pages and dialogs share. Each family of pages or dialogs is a part of its own
// (game/menus/menus_part.h), and controls reach the members of a part as members of the menus.
class CGameCtnMenus : public CMwNod {
    MW_CLASS(CGameCtnMenus, CMwNod)

    CGameCtnMenus();
    ~CGameCtnMenus() override;

    // The application sets these members.
    CMwNodLink<CGameCtnApp> App;
    CMwNodLink<CGameCtnNetwork> Network;
    CMwNodRef<CGameDialogs> BasicDialogs;
    CMwNodRef<CGameMenu> Menus, Dialogs, SystemDialogs; // pages; dialogs over them; dialogs over all that
    // Binds the controls of all menus to the members of this object that they name. The files of the menus have only
    // the names, such as "DialogInGameMenu_OnResume", because this object is in no file.
    void BindNamedMembers();

    // Runs pages until there is something for the application to do, and returns that as a result. Usually begins with
    // `CurrentPage`.
    virtual CMwRoutineOf<EMenuResult> DoMenus() { return {}; }
    // Makes way for a link or another request: leaves the present page, or tells the open editor to quit. A running
    // game goes on. Returns false without a profile, or while a painted skin is not saved.
    virtual bool ResumeMenus() { return true; }
    // Leads the player's page (`context` 1) or the title's home page (6) to a Drovalink address:
    // CDrovalinkPages::Follow.
    virtual void ShowDrovalinkPage(u32 /*context*/, const SPageAddress&) {}

    // Pages. Controls that a menu file lacks are left out. A page without its frame shows nothing.
    CGameMenuFrame* FindPage(std::string_view frame) const;
    void ShowPageFrame(CGameMenuFrame* frame);
    void ShowPage(EMenuPage page);
    bool IsPageShown(const CGameMenuFrame* frame) const;
    virtual void SetupCardHeader(CGameMenuFrame* frame, const CFastStringInt& title, const CFastStringInt& subtitle,
                                 const CFastString& iconName);
    EMenuPage CurrentPage = EMenuPage::Main; // the visible page or, if that page does not set it, the last one that did
    EMenuResult MenuResult = EMenuResult::None;
    CMwNodLink<CGameMenuFrame> CurrentFrame;
    SGameMenuBackground* Background = nullptr;

    // Dialogs. Routines wait for answers, and close the dialog when they end: game/menus/menu_answers.h.
    using CAnswer = CDialogLayer::CAnswer;
    using SShowing = CDialogLayer::SAnswerRules;
    CGameMenuFrame* FindDialog(std::string_view frame) const;
    CAnswer ShowDialog(CGameMenuFrame* frame, const SShowing& answerRules = {})
    {
        return m_Dialogs.Show(frame, answerRules);
    }
    // Shows `frame` in place of the open dialog. Code that waits for the answer of that dialog goes on waiting.
    CAnswer SwitchDialogFrame(CGameMenuFrame* frame) { return m_Dialogs.SwitchFrame(frame); }
    void Answer(u32 code) { m_Dialogs.Answer(code); }
    void AnswerAndClose(u32 code);
    void QuitMenus(); // closes the open dialog, but no page and no system dialog
    bool IsDialogFrameShown(std::string_view frame) const;

    CGameMenuFrame* FindSystemDialog(std::string_view frame) const;
    CAnswer ShowSystemDialog(CGameMenuFrame* frame, const SShowing& answerRules = {})
    {
        return m_SystemDialogs.Show(frame, answerRules);
    }
    void AnswerSystem(u32 code) { m_SystemDialogs.Answer(code); }
    void HideSystemDialog() { m_SystemDialogs.Close(); }

    void CloseDialog(const CAnswer& answer); // closes the dialog or system dialog of this answer, if it is still open

    // Runs an action of the menus by its name. Returns false if there is none, or if it fails.
    bool RunAction(std::string_view name);

    // Returns the part of the class T. The part is created when it, or one of its members, is first asked for.
    template <class T> T& Part()
    {
        if (CMwNod* const part = FindPart(T::PartInfo)) return static_cast<T&>(*part);
        T* const part = new T(*this);
        KeepPart(T::PartInfo, part);
        return *part;
    }
    void CleanAllPages();       // calls CGameMenusPart::Clean for all parts
    void NotifyScoresChanged(); // tells all parts that records, points or ranks have come
    void ForgetAccount();

    // Values that several parts use.
    CFastStringInt LastString, LastString2;
    CFastString LastString3;
    CFastStringInt PasswordString, PasswordString2, PasswordString3;
    CFastString SelectedName;
    CFastStringInt SelectedNickname, SelectedAvatarName;
    CMwNodRef<CGameCtnChallengeInfo> SelectedChallengeInfo;
    SMenuChooseChallengeParams MapBrowserParams; // what MenuChooseChallenge_Show offers
    // The replays that the player has chosen.
    CFastBuffer<CMwNodRef<CGameCtnReplayRecordInfo>> ChosenReplays;
    float RankingScrollDelay = 4, RankingScrollSpeed = 1;
    bool NeverAskAgain = false;

private:
    void EmptyDialogGrids();
    void ForEachPart(void (CGameMenusPart::*call)());
    CMwNod* FindPart(const SMwPartInfo& info) const;
    void KeepPart(const SMwPartInfo& info, CGameMenusPart* part);
    void Dialog_OnValidate() { AnswerAndClose(CDialogLayer::kOk); }
    void Dialog_OnCancel() { AnswerAndClose(CDialogLayer::kCancel); }

    struct SPart {
        const SMwPartInfo* Info;
        CMwNodRef<CGameMenusPart> Part;
    };
    CDialogLayer m_Dialogs{ Dialogs, BasicDialogs, false };
    CDialogLayer m_SystemDialogs{ SystemDialogs, BasicDialogs, true };
    std::vector<SPart> m_Parts;
};
