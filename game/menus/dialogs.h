#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "core/text/text.h"

#include <memory>

// Shows menus on the screen and hides them. The application implements this.
class SGameMenuContext {
public:
    virtual void ShowMenu(CGameMenu& menu, u32 playsSound) = 0;
    virtual void HideMenu(CGameMenu& menu, u32 playsSound) = 0; // also hides the menu's frames

protected:
    ~SGameMenuContext() = default;
};

enum class EDialogAnswer : u32 { None, Yes, No }; // No also stands for a dialog that was closed without an answer

// Messages, questions and file dialogs in the frames of a menu, one at a time. The functions do not wait. Each returns
// the answer to its own dialog, which stays None until the user answers, or the dialog is closed or replaced. A
// question or message that cannot be shown is answered at once. A wait message that is covered stays unanswered, and
// comes back when the dialog above it has closed.
class CGameDialogs : public CMwNod {
    MW_CLASS(CGameDialogs, CMwNod)

    using CAnswer = std::shared_ptr<const EDialogAnswer>;
    using CFiles = CFastBuffer<CMwNodRef<CGameFid>>;

    CGameDialogs();
    ~CGameDialogs() override;

    // If the label `button` is empty, there is no button, and the message only asks for patience. A dedicated server
    // logs all other messages.
    CAnswer DoMessage(const CFastStringInt& message, const CFastStringInt& button, const CMwNodCall<>& onOk = {},
                      bool takesFocus = true);

    struct SWaitMessage {
        CFastStringInt Message;
        bool HasProgress = false;
        CFastStringInt Abort = {}; // if given, the message has a button with this label, which answers Yes
    };
    CAnswer DoWaitMessage(const SWaitMessage& values);
    // SetWaitMessage and SetWaitProgress change a wait message, also while another dialog covers it. `detail` is shown
    // after the message.
    void SetWaitMessage(const CAnswer& wait, const CFastStringInt& message);
    void SetWaitProgress(const CAnswer& wait, float progress, const CFastStringInt& detail = {});
    bool KeepsAnsweredWaitMessages = false;

    struct SQuestion {
        CFastStringInt Message;
        CFastStringInt Yes = {}, No = {}; // the labels of the buttons; if empty, "Yes" and "No"
        CMwNodCall<> OnYes = {}, OnNo = {};
    };
    CAnswer DoAskYesNo(const SQuestion& question);

    struct STextQuestion {
        CFastStringInt Message;
        CFastStringInt Text = {}; // what the entry shows at first; ignored if `Owner` is given: `Member` is shown then
        CMwNod* Owner = nullptr;  // the object whose member `Member` gets the text; null: String gets it
        CFastString Member = {};
        bool HasCancel = true;
        bool IsAscii = false, IsPassword = false;
        u32 MaxLength = 40;
        CMwNodCall<> OnOk = {}, OnCancel = {};
    };
    CAnswer DoAskString(const STextQuestion& question);
    CAnswer DoThrobber(const CMwNodCall<>& onCancel); // shows a wait message without text; cancelling closes it

    struct SFiles {
        s32 Kind;                 // the kind of folder, as in SSystemStdFolders; an unknown kind has no files
        u32 ClassId = 0xFFFFFFFF; // 0xFFFFFFFF: files of any class
        std::span<const u32> FurtherClassIds = {};
        bool IsRecursive = true;
    };
    struct SFileQuestion {
        CFastStringInt Message;
        CFastStringInt Name = {}, Path = {}; // what the dialog proposes at first
        CMwNodCall<> OnValidate = {}, OnPick = {};
    };
    CAnswer DoDialogChooseFolder(const SFiles& files, const SFileQuestion& question);
    CAnswer DoDialogOpen(const SFiles& files, const SFileQuestion& question);
    CAnswer DoDialogOpenFromList(const CFiles& files, const SFileQuestion& question);
    CAnswer DoDialogSave(const SFiles& files, const SFileQuestion& question);
    CAnswer DoDialogSaveFromList(const CFiles& files, const SFileQuestion& question);
    // The name that the user has chosen in a file dialog. Only valid after the answer Yes.
    const CFastStringInt& GetChosenName() const { return m_ChosenName; }
    const CFastStringInt& GetChosenFolder() const { return DialogSaveAs_Path; }

    void HideDialogs();                      // closes the visible dialog; a covered wait message comes back
    void CloseAllDialogs();                  // also ends covered wait messages, because the game goes elsewhere
    void CloseDialog(const CAnswer& answer); // closes the dialog if it is still open, even below another one
    bool IsDialogShown() const;
    bool IsWaitShown() const; // whether the visible dialog is a wait message

    // Functions for dialogs that other classes show in the same menu.
    CGameMenuFrame* FindDialogFrame(std::string_view name) const;   // null if the frame is missing or cannot be shown
    CAnswer ShowDialogFrame(CGameMenuFrame& frame, u32 playsSound); // the answer is None while the frame is shown
    static void FitDialogFrame(CGameMenuFrame& frame, bool centresMessage = false);

    CMwNodRef<CGameMenu> Dialogs;
    SGameMenuContext* MenuContext = nullptr; // must outlive this object
    CFastStringInt String;                   // what the user types

private:
    struct SAnswerRules {
        EDialogAnswer AnswerIfUnseen = EDialogAnswer::No, AnswerIfReplaced = EDialogAnswer::No;
        CMwNodCall<> OnYes = {}, OnNo = {};
    };
    struct SWait {
        SAnswerRules AnswerRules;
        SWaitMessage Message = {};
        CFastStringInt Detail = {};
        float Progress = 0;
        bool IsThrobber = false;
        std::weak_ptr<EDialogAnswer> Answer = {}; // expired when nobody waits for the answer any more
    };
    enum class EFileMode { ChooseFolder, Open, Save };

    void ReplaceDialog(const SAnswerRules& answerRules, std::shared_ptr<EDialogAnswer> answer);
    void Show(CGameMenuFrame& frame, u32 playsSound);
    CGameMenuFrame* PrepareDialog(std::string_view frame, const SAnswerRules& answerRules, CAnswer* answer);
    void Answer(EDialogAnswer answer);
    void AnswerNoIfUnanswered();
    void Close();

    CAnswer StartWait(SWait wait);
    void ShowWait();
    void ReturnToWait();
    bool IsWaitKeptWhenAnswered() const { return KeepsAnsweredWaitMessages && IsWaitShown(); }
    template <class T> void ChangeWait(const CAnswer& wait, T change);

    void DoMessage_Ok() { Answer(EDialogAnswer::Yes); }
    void AskYesNo_Yes() { Answer(EDialogAnswer::Yes); }
    void AskYesNo_No() { Answer(EDialogAnswer::No); }

    CAnswer DoFileDialog(CFiles files, const SFileQuestion& question, EFileMode mode);
    void ShowFolder();
    void OnPickFile(u32 index);
    void ClearFiles();
    void DialogSaveAs_HierarchyUp();
    void DialogSaveAs_OnRefresh() {} // does nothing, because the button that calls it is hidden
    void DialogSaveAs_OnValidate();
    void DialogSaveAs_OnCancel();

    CFastStringInt DialogSaveAs_Path = u"/ ";
    CFiles DialogSaveAs_Files; // the files and subfolders in the folder DialogSaveAs_Path
    float Progress = 0;

    SAnswerRules m_AnswerRules;
    std::shared_ptr<EDialogAnswer> m_Answer;
    u32 m_PlaysSound = 0;
    std::vector<SWait> m_Waits; // the wait messages, the newest last; other dialogs may cover them
    EFileMode m_FileMode = EFileMode::Save;
    CFiles m_AllFiles;
    CMwNodCall<> m_OnPick;
    CFastStringInt m_ChosenName;
};
