#include "game/application/script_editor.h"

#include "control/editors/script_editor.h"
#include "control/lists/list_card.h"
#include "core/text/foreign_text.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/task.h"
#include "game/application/translated.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/menus_part.h"
#include "game/user_folders.h"
#include "script/engine.h"
#include "system/archive_nod.h"
#include "system/paths.h"

#include <algorithm>

namespace {

// The edited script, or a script that it includes. An included script stays in `m_Files` until the dialog closes, even
// if no script includes it any more.
struct SEditedFile {
    CFastStringInt Name;
    CMwNodRef<CSystemFid> Fid;                  // null while the script has no file
    CMwNodRef<CPlugFileTextScript> Script = {}; // as last read or written; null for an include without a readable file
    CFastStringInt Text = {}, Edited = {};      // the text as last read or written, and with the player's changes
    SResult Written = {};                       // whether the last changes reached the file
    bool IsChanged() const { return Script && Edited != Text; }
    void Take(const CFastString& text)
    {
        Script->Text = text;
        Text = Edited = FromUtf8OrLatin1(text);
    }
};

// Returns the text of the file if it is another one than in `file.Script`, because the author may have changed it in
// another program.
std::optional<CFastString> ReadNewerText(const SEditedFile& file)
{
    const std::unique_ptr<CClassicBuffer> stream = file.Fid && file.Script ? file.Fid->OpenForReading() : nullptr;
    const CMwNodRef<CPlugFileTextScript> stored = new CPlugFileTextScript;
    if (!stream || !stored->ReadFromBuffer(*stream) || stored->Text == file.Script->Text) return {};
    return stored->Text;
}

// An entry of the tree of scripts. The scripts that a script includes follow it.
struct SInclude {
    CFastStringInt Name; // as the script spells it; several names can lead to one file
    u32 File;
    u32 Depth;
    bool HasIncludes = false;
};

class CScriptEditorDialog : public CGameMenusPart {
    MW_PART(CScriptEditorDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { m_Saving.Abort(); }

    static CMwRoutineOf<bool> DialogEditScript(CMwNodRef<CGameCtnMenus> menus, SScriptToEdit script);

private:
    class COpening;
    void DialogEditScript_Ok() { Begin(WithNewest(this, Menus.BasicDialogs, &CScriptEditorDialog::Accept)); }
    void DialogEditScript_Cancel() { Begin(Leave(this, Menus.BasicDialogs)); }
    void DialogEditScript_Compile()
    {
        Begin(WithNewest(this, Menus.BasicDialogs, &CScriptEditorDialog::CompileAndTell));
    }
    void DialogEditScript_Save()
    {
        if (!m_Files.empty()) m_Saving.Start(Save(this, &Menus));
    }
    void DialogEditScript_Find();
    void DialogEditScript_Find_Ok();
    void DialogEditScript_ToggleIncludes();

    // Runs `routine`. Only a routine that has to wait, for example for an answer, goes on in `m_Saving`.
    void Begin(CMwRoutine routine)
    {
        if (routine.Resume()) m_Saving.Start(std::move(routine));
    }

    CGameMenuFrame* Open(SScriptToEdit script);
    void SelectFirst();
    static CMwRoutine Leave(CScriptEditorDialog* self, CMwNodRef<CGameDialogs> dialogs);
    void Close(u32 code);
    void Release();
    void Watch(); // called in each frame

    // Files.
    void TakeText(); // copies the text of the editor to the entry of the current file, but does not save it
    void ListFiles();
    u32 GetFile(const SScriptDependency& dependency);
    SEditedFile& GetCurrent() { return m_Files[m_Includes[m_Current].File]; }
    bool IsReadOnly(const SEditedFile& file) const;
    void SelectFile(u32 include);
    void SelectFileByName(const CFastStringInt& name);
    void ShowIncludes(bool isShown);
    bool IsListed(u32 include) const;
    void OnIncludeSelected(u32 row);
    using FAction = void (CScriptEditorDialog::*)();
    static CMwRoutine WithNewest(CScriptEditorDialog* self, CMwNodRef<CGameDialogs> dialogs, FAction action);
    void WriteChanges();
    static CMwRoutine Save(CScriptEditorDialog* self, CMwNodRef<CGameCtnMenus> menus);
    static CMwRoutine SaveAndClose(CScriptEditorDialog* self, CMwNodRef<CGameCtnMenus> menus);
    void DialogEditScript_Save_Done() { RunMemberAction(*Menus.BasicDialogs, "DialogSaveAs_OnValidate"); }
    CFastStringInt GetEdited() const;
    void SetEdited(const CFastStringInt& text);

    bool Compile(bool tellsSuccess);
    void CompileAndTell() { Compile(true); }
    void Accept();
    void ShowMessage(const SScriptCompilationMessage& message);
    void ShowText(std::u16string_view text) const { Menus.BasicDialogs->DoMessage(CFastStringInt(text), u"OK"); }

    CControlBase* Find(const char* name) const
    {
        return FindControlByName(Menus.FindSystemDialog("FrameDialogEditScript"), name);
    }

    CFastStringInt DialogEditScript_TempSearchText;
    SScriptToEdit m_Main;
    std::vector<SEditedFile> m_Files; // the main script first
    std::vector<SInclude> m_Includes; // the main script first
    u32 m_Current = 0;                // index in `m_Includes`
    std::vector<u32> m_Rows;          // the indices in `m_Includes` of the rows that the panel shows
    CFastStringInt m_FirstText;       // the text of the main script when the dialog was opened
    CMwNodLink<CControlScriptEditor> m_Editor;
    GmVec2 m_EditorSize;
    struct {
        u32 File = kNoPlace;
        // Edited: the text with the line ends of the file; Text: the same text as the editor returns it, with '\n'
        // alone
        CFastStringInt Edited, Text;
    } m_Shown; // what the editor showed after the last TakeText or SelectFile
    bool m_AreIncludesShown = false, m_IsWarned = false;
    CGameTask m_Saving;
    u32 m_OpeningCount = 0;
};

// Releases the scripts when one opening of the dialog ends, unless the dialog has been opened again meanwhile.
class CScriptEditorDialog::COpening {
public:
    explicit COpening(CScriptEditorDialog& dialog) : m_Dialog(dialog), m_Number(++dialog.m_OpeningCount) {}
    COpening(const COpening&) = delete;
    ~COpening()
    {
        if (m_Number == m_Dialog.m_OpeningCount) m_Dialog.Release();
    }

private:
    CScriptEditorDialog& m_Dialog;
    const u32 m_Number;
};

// clang-format off
MW_PART_TABLE(CScriptEditorDialog, MenusPart<CScriptEditorDialog>) = { 0x2D0, {
    ACTION(DialogEditScript_Ok),
    ACTION(DialogEditScript_Cancel),
    ACTION(DialogEditScript_Compile),
    ACTION(DialogEditScript_Save),
    ACTION(DialogEditScript_Find),
    ACTION(DialogEditScript_Find_Ok),
    ACTION(DialogEditScript_ToggleIncludes),
    FIELD(DialogEditScript_TempSearchText),
    VALUE(CFastStringInt, DialogEditScript_TempText, GET(GetEdited), SET(SetEdited)),
    ACTION(DialogEditScript_Save_Done),
} };
// clang-format on

CMwRoutineOf<bool> CScriptEditorDialog::DialogEditScript(CMwNodRef<CGameCtnMenus> menus, SScriptToEdit script)
{
    if (!script.Params.KeepSource || !script.Script) co_return false;
    auto& self = menus->Part<CScriptEditorDialog>();
    const bool compilesAtOnce = script.CompilesAtOnce;
    const COpening opening(self);
    const CShownMenuDialog dialog(*menus, menus->ShowSystemDialog(self.Open(std::move(script))));
    // The editor gets the focus before SelectFirst places the cursor, because the focus moves the cursor to the start.
    FocusControlOrCardContent(self.m_Editor.Get());
    self.SelectFirst();
    if (compilesAtOnce) self.Compile(false);
    while (dialog.GetAnswer() == CDialogLayer::kNoAnswer) {
        self.Watch();
        co_await NextFrame();
    }
    co_return dialog.GetAnswer() == CDialogLayer::kOk;
}

CGameMenuFrame* CScriptEditorDialog::Open(SScriptToEdit script)
{
    CGameMenuFrame* const frame = Menus.FindSystemDialog("FrameDialogEditScript");
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "DialogEditScript_Ok" },
                       { "ButtonCancel", "DialogEditScript_Cancel" },
                       { "ButtonCompile", "DialogEditScript_Compile" },
                       { "ButtonSave", "DialogEditScript_Save" },
                       { "ButtonIncludes", "DialogEditScript_ToggleIncludes" } });
    SetControlUserCallCommand( // Ctrl+F opens the search
        frame, kCommandSearch, this,
        [](void* self, u32) { static_cast<CScriptEditorDialog*>(self)->DialogEditScript_Find(); }, 0);
    ShowIncludes(false); // gives the editor its own width again, in case the dialog is still open with another script
    m_Editor = FindNamed<CControlScriptEditor>(frame, "ScriptEditor");
    if (m_Editor) {
        m_EditorSize = m_Editor->GetSize();
        m_Editor->EditRefused = false;
        m_Editor->SyntaxColoring.ClassAliases = script.Params.ClassAliases;
    }
    m_IsWarned = false;
    m_Main = std::move(script);
    m_Files.clear();
    m_Includes.clear();
    m_Shown = {};
    const CPlugFileTextScript& main = *m_Main.Script;
    SEditedFile& file = m_Files.emplace_back(SEditedFile{ u"", main.Fid, m_Main.Script });
    // The file may be newer than the script object, because a running match keeps the object as it was loaded.
    file.Take(ReadNewerText(file).value_or(main.Text));
    m_FirstText = file.Text;
    ListFiles();
    return frame;
}

void CScriptEditorDialog::SelectFirst()
{
    SelectFileByName(m_Main.File.empty() ? m_Main.Script->LastShownFileName : m_Main.File);
    if (m_Editor && m_Main.Line != 0) m_Editor->SelectLine(m_Main.Line);
}

CMwRoutine CScriptEditorDialog::Leave(CScriptEditorDialog* self, CMwNodRef<CGameDialogs> dialogs)
{
    self->TakeText();
    const auto& files = self->m_Files;
    const bool isNowhereElse = !files.empty() && !files[0].Fid && files[0].Edited != self->m_FirstText;
    const CFastStringInt question =
        Translated(u"You have modified this script.\nDo you really want to exit without saving?");
    if ((isNowhereElse || std::ranges::any_of(files, &SEditedFile::IsChanged)) &&
        !co_await AskConsent(dialogs, { .Message = question }))
        co_return;
    self->Close(CDialogLayer::kCancel);
}

void CScriptEditorDialog::Close(u32 code)
{
    Menus.AnswerSystem(code);
    Menus.HideSystemDialog();
}

void CScriptEditorDialog::Release()
{
    ShowIncludes(false);
    m_Saving.Abort();
    m_Editor = nullptr;
    // Releases the scripts. Unless other code still holds a script, its next user loads it anew from its file.
    m_Main = {};
    m_Files.clear();
    m_Includes.clear();
}

void CScriptEditorDialog::Watch()
{
    if (!m_Editor || m_Includes.empty()) return;
    if (std::exchange(m_Editor->EditRefused, false) && !std::exchange(m_IsWarned, true))
        ShowText(Translated(u"This file is read-only. You can save it with another name to edit it."));
    if (const auto& script = GetCurrent().Script) {
        const auto [line, column] = m_Editor->GetCursorPosition();
        script->CursorLine = line;
        script->CursorColumn = column;
    }
}

// The files.

bool CScriptEditorDialog::IsReadOnly(const SEditedFile& file) const
{
    return m_Main.IsReadOnly || (file.Fid && file.Fid->Exists() && IsWriteProtected(*file.Fid));
}

// Copies the text of the editor to the entry of the current file in `m_Files`. Does this only if the text has changed
// in the editor, because the editor does not show all that a file may hold. All lines end in "\r\n" if any line of the
// file does.
void CScriptEditorDialog::TakeText()
{
    if (!m_Editor || m_Includes.empty()) return;
    const CFastStringInt text = m_Editor->GetText();
    if (text == std::exchange(m_Shown.Text, text)) return;
    SEditedFile& file = GetCurrent();
    const bool hasReturns = file.Text.find(u"\r\n") != file.Text.npos;
    file.Edited.clear();
    for (const char16_t c : text) {
        if (hasReturns && c == u'\n') file.Edited += u'\r';
        file.Edited += c;
    }
    m_Shown.Edited = file.Edited;
}

u32 CScriptEditorDialog::GetFile(const SScriptDependency& dependency)
{
    const auto found = std::ranges::find_if(m_Files, [&](const SEditedFile& each) {
        return dependency.File ? each.Fid == dependency.File : each.Name == dependency.FileName;
    });
    if (found != m_Files.end()) return u32(found - m_Files.begin());
    SEditedFile file{ dependency.FileName, dependency.File };
    if (file.Fid) file.Script = LoadNodRefFromFid<CPlugFileTextScript>(*file.Fid);
    if (file.Script) file.Take(ReadNewerText(file).value_or(file.Script->Text));
    m_Files.push_back(std::move(file));
    return u32(m_Files.size() - 1);
}

// Lists the main script, and after it those that its present text extends or includes, directly or through others.
void CScriptEditorDialog::ListFiles()
{
    const CScriptEngine* const engine = CScriptEngine::Get();
    std::vector<SScriptDependency> dependencies;
    if (engine)
        dependencies = engine->GetScriptDependencies(ToUtf8(m_Files[0].Edited), m_Files[0].Fid.Get(), m_Main.Params);
    m_Includes.clear();
    for (const SScriptDependency& each : dependencies) {
        if (m_Includes.empty()) m_Files[0].Name = each.FileName;
        if (!m_Includes.empty() && each.Depth == m_Includes.back().Depth + 1) m_Includes.back().HasIncludes = true;
        m_Includes.push_back({ each.FileName, GetFile(each), each.Depth });
    }
    if (m_Includes.empty()) m_Includes.push_back({ m_Files[0].Name, 0, 0 });
}

void CScriptEditorDialog::SelectFileByName(const CFastStringInt& name)
{
    const auto found = std::ranges::find(m_Includes, name, &SInclude::Name);
    SelectFile(found == m_Includes.end() ? 0 : u32(found - m_Includes.begin()));
}

void CScriptEditorDialog::SelectFile(u32 include)
{
    m_Current = std::min(include, u32(m_Includes.size() - 1));
    const SEditedFile& file = GetCurrent();
    const u32 index = m_Includes[m_Current].File;
    m_Main.Script->LastShownFileName = m_Includes[m_Current].Name;
    if (m_Editor) m_Editor->SetTextReadOnly(IsReadOnly(file) || !file.Script);
    // If the editor already shows the present text of the file, it keeps all steps of undo.
    const bool isShown = m_Shown.File == index && m_Shown.Edited == file.Edited;
    if (m_Editor && !isShown) {
        m_Editor->SetText(file.Edited);
        m_Shown = { index, file.Edited, m_Editor->GetText() };
        if (file.Script && file.Script->CursorLine != 0)
            m_Editor->GoToLine(file.Script->CursorLine, std::max(file.Script->CursorColumn, 1u));
    }
    if (m_AreIncludesShown) ShowIncludes(true);
}

CFastStringInt CScriptEditorDialog::GetEdited() const
{
    return m_Editor && !m_Includes.empty() ? m_Editor->GetText() : CFastStringInt();
}

void CScriptEditorDialog::SetEdited(const CFastStringInt& text)
{
    if (m_Editor && !m_Includes.empty() && !IsReadOnly(GetCurrent())) m_Editor->SetText(text);
}

// Takes over what another program has written to the files meanwhile, then runs `action`. If the player has changed
// such a file here as well, asks first whether to overwrite it; `action` does not run if the player refuses.
CMwRoutine CScriptEditorDialog::WithNewest(CScriptEditorDialog* self, CMwNodRef<CGameDialogs> dialogs, FAction action)
{
    self->TakeText();
    auto& files = self->m_Files;
    for (size_t i = 0; i < files.size(); ++i) {
        const std::optional<CFastString> newer = ReadNewerText(files[i]);
        if (!newer) continue;
        if (!files[i].IsChanged()) {
            files[i].Take(*newer);
        } else if (!self->IsReadOnly(files[i])) {
            if (!co_await AskToOverwriteExternalChanges(dialogs, files[i].Fid->FileName)) co_return;
            // now the text of the file counts as known, so the player is not asked about it again
            files[i].Script->Text = *newer;
        }
    }
    (self->*action)();
}

// Writes the changed scripts to their script objects and files. The changes stay written, even if the player then
// cancels the dialog. A script whose file cannot be written still counts as changed.
void CScriptEditorDialog::WriteChanges()
{
    TakeText();
    for (SEditedFile& file : m_Files) {
        if (!file.IsChanged()) continue;
        const bool isLocked = file.Fid && IsReadOnly(file);
        const CFastString former = file.Script->Text;
        if (!isLocked) file.Script->Text = ToUtf8(file.Edited);
        file.Written = !isLocked && file.Fid ? CSystemArchiveNod::SaveNodToFid(*file.Fid, *file.Script) : SResult();
        if (isLocked || !file.Written)
            file.Script->Text = former;
        else
            file.Text = file.Edited;
    }
    const CFastStringInt current = m_Includes[m_Current].Name;
    ListFiles();
    SelectFileByName(current);
}

// The panel with the tree of included scripts. Only the selected script, and those on the way to it from the main
// script, show what they include.

bool CScriptEditorDialog::IsListed(u32 include) const
{
    const u32 depth = m_Includes[include].Depth;
    const auto from = m_Includes.begin() + std::min(include, m_Current) + 1,
               to = m_Includes.begin() + std::max(include, m_Current) + (include < m_Current ? 1 : 0);
    if (include == m_Current) return true;
    if (include < m_Current) return std::none_of(from, to, [&](const SInclude& each) { return each.Depth < depth; });
    return depth <= 1 || std::all_of(from, to, [&](const SInclude& each) { return depth <= each.Depth; });
}

void CScriptEditorDialog::ShowIncludes(bool isShown)
{
    m_AreIncludesShown = isShown;
    CControlBase* const panel = Find("FrameIncludes");
    SetControlVisible(panel, isShown);
    if (m_Editor) m_Editor->SetSize({ m_EditorSize.x - (isShown && panel ? panel->GetWidth() : 0), m_EditorSize.y });
    auto* const list = FindNamed<CControlListCard>(panel, "ListIncludes");
    if (!isShown || !list || list->CardsModels.empty()) return;
    m_Rows.clear();
    for (u32 i = 0; i < m_Includes.size(); ++i)
        if (IsListed(i)) m_Rows.push_back(i);
    list->SetListCards(u32(m_Rows.size()), [this, list, rows = m_Rows](u32 index) -> CMwNodRef<CControlBase> {
        if (index >= rows.size() || rows[index] >= m_Includes.size()) return {};
        const CMwNodRef<CSceneMobil> copy = list->CardsModels[0]->Duplicate();
        auto& card = static_cast<CControlBase&>(*copy);
        const SInclude& include = m_Includes[rows[index]];
        const SEditedFile& file = m_Files[include.File];
        CControlBase* const button = FindControlByName(&card, "ButtonName");
        SetControlText(button, CFastStringInt(2 * include.Depth, u' ') + (include.HasIncludes ? u"+ " : u"- ") +
                                   (IsReadOnly(file) ? u"$AAA" : u"") + include.Name);
        SetControlUserCallCommand(
            button, kCommandAction, this,
            [](void* self, u32 row) { static_cast<CScriptEditorDialog*>(self)->OnIncludeSelected(row); }, index);
        SetControlVisible(FindControlByName(&card, "QuadSelected"), rows[index] == m_Current);
        return &card;
    });
    list->Draw();
}

void CScriptEditorDialog::OnIncludeSelected(u32 row)
{
    TakeText();
    if (row < m_Rows.size()) SelectFile(m_Rows[row]);
}

void CScriptEditorDialog::DialogEditScript_ToggleIncludes()
{
    if (m_Files.empty()) return;
    TakeText();
    const CFastStringInt current = m_Includes[m_Current].Name;
    ListFiles();
    ShowIncludes(!m_AreIncludesShown);
    SelectFileByName(current);
}

// Compiling.

// Shows `message`, and the line that it is about. An included script with errors may be missing among the includes, so
// it is added here.
void CScriptEditorDialog::ShowMessage(const SScriptCompilationMessage& message)
{
    const bool isListed = std::ranges::count(m_Includes, message.FileName, &SInclude::Name) != 0;
    SScriptSource source;
    if (!isListed && !message.FileName.empty() && m_Main.Params.FindText &&
        m_Main.Params.FindText(message.FileName, &source))
        m_Includes.push_back({ message.FileName, GetFile({ message.FileName, 1, source.File }), 1 });
    ShowIncludes(true);
    SelectFileByName(message.FileName);
    if (m_Editor) m_Editor->SelectLine(u32(std::max(message.Line, 1)));
    ShowText(FromUtf8(message.Text));
}

bool CScriptEditorDialog::Compile(bool tellsSuccess)
{
    CScriptEngine* const engine = CScriptEngine::Get();
    if (!engine || m_Files.empty()) return false;
    WriteChanges();
    SScriptCompilationLog log;
    CScript* const script = engine->CompileScript(ToUtf8(m_Files[0].Edited), m_Main.Params, &log);
    if (script) engine->DestroyScript(script);
    if (const SScriptCompilationMessage* const error = log.FirstError()) return ShowMessage(*error), false;
    if (script && tellsSuccess) log.Messages.empty() ? ShowText(FromUtf8(log.GetText())) : ShowMessage(log.Messages[0]);
    return script;
}

void CScriptEditorDialog::Accept()
{
    if (!Compile(false)) return;
    const auto lost =
        std::ranges::find_if(m_Files, [&](const SEditedFile& file) { return file.IsChanged() && !IsReadOnly(file); });
    if (lost != m_Files.end()) return ShowText(Translated(u"Error: script not saved.", lost->Written.Why));
    const bool isForFile = !m_Files[0].Fid && !m_Main.ProposedName.empty();
    if (isForFile) return void(m_Saving.Start(SaveAndClose(this, &Menus)));
    Close(CDialogLayer::kOk);
}

// Searching.

void CScriptEditorDialog::DialogEditScript_Find()
{
    if (m_Editor) DialogEditScript_TempSearchText = m_Editor->GetSelection();
    Menus.BasicDialogs->DoAskString({ .Message = Translated(u"Search text"),
                                      .Text = DialogEditScript_TempSearchText,
                                      .Owner = &Menus,
                                      .Member = "DialogEditScript_TempSearchText",
                                      .OnOk = { *this, &CScriptEditorDialog::DialogEditScript_Find_Ok } });
}

void CScriptEditorDialog::DialogEditScript_Find_Ok()
{
    CFastStringInt text = DialogEditScript_TempSearchText;
    std::erase(text, u'\r');
    if (m_Editor) m_Editor->Find(text, false, true);
}

// Saving under another name.

CMwRoutine CScriptEditorDialog::Save(CScriptEditorDialog* self, CMwNodRef<CGameCtnMenus> menus)
{
    const CMwNodRef<CGameDialogs> dialogs = menus->BasicDialogs;
    if (self->m_Main.IsReadOnly)
        co_return co_await ::ShowMessage(dialogs, Translated(u"This script is read-only. You cannot save it."));
    self->TakeText();
    const SEditedFile edited = self->GetCurrent();
    CGameDialogs::SFileQuestion question{ .Message = Translated(u"Save script to file"),
                                          .Name = self->m_Main.ProposedName,
                                          .Path = self->m_Main.ProposedFolder };
    if (edited.Fid) {
        question.Name = edited.Fid->FileName;
        UserFolders().GetFidRelativePath(*edited.Fid, kScriptsFolder, &question.Path);
        question.Path = PathGetFolder(question.Path);
    }
    const auto answer =
        dialogs->DoDialogSave({ .Kind = kScriptsFolder, .ClassId = ClassIdOf<CPlugFileTextScript> }, question);
    if (co_await WaitForAnswer(dialogs, answer) != EDialogAnswer::Yes) co_return;
    CFastStringInt path = PathCanonical(dialogs->GetChosenFolder(), true) + PathSanitize(dialogs->GetChosenName(), 0);
    if (!StringIntEndsWithNoCase(path, ".Script.txt")) path += u".Script.txt";

    CSystemFids *const ofGame = UserFolders().GetFolder(SSystemStdFolders::kInData, kScriptsFolder),
                       *const ofUser = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kScriptsFolder);
    const CSystemFid* const predefined = ofGame && ofGame != ofUser ? ofGame->GetFidByPath(path) : nullptr;
    if (predefined && predefined->Exists())
        co_return co_await ::ShowMessage(
            dialogs,
            Translated(u"A predefined game script with this name already exists.\nChoose another name to avoid "
                       u"conflicts."));
    const CMwNodRef<CSystemFid> file = ofUser ? ofUser->GetOrCreateFidByPath(path) : nullptr;
    const bool isOpenedFile = file && file == edited.Fid && !IsWriteProtected(*file) && !ReadNewerText(edited);
    if (!file || (!isOpenedFile && !co_await ConfirmOverwrite(dialogs, file, file->FileName))) co_return;
    auto& files = self->m_Files;
    const auto current = std::ranges::find_if(
        files, [&](const SEditedFile& each) { return each.Fid == edited.Fid && each.Name == edited.Name; });
    if (current == files.end()) co_return;
    // The main script moves to the new file, as does a script whose own file could not be loaded. Any other script
    // stays where it is, because others include it under its old name: the new file is a copy.
    const auto open = std::ranges::find(files, file, &SEditedFile::Fid);
    const bool moves = current == files.begin() || !current->Script;
    SEditedFile copy{ u"", file };
    SEditedFile& saved = open != files.end() ? *open : moves ? *current : copy;
    if (!saved.Script) saved.Script = new CPlugFileTextScript;
    const CFastString former = std::exchange(saved.Script->Text, ToUtf8(current->Edited));
    if (const SResult result = CSystemArchiveNod::SaveNodToFid(*file, *saved.Script)) {
        saved.Text = saved.Edited = CFastStringInt(current->Edited);
        saved.Fid = file;
    } else {
        saved.Script->Text = former;
        co_await ::ShowMessage(dialogs, Translated(u"Error: script not saved.", result.Why));
    }
    self->ListFiles();
    self->SelectFileByName(edited.Name);
}

// Asks for a file for a new script, then closes the dialog. Without a file the dialog stays open, because the text is
// stored nowhere else.
CMwRoutine CScriptEditorDialog::SaveAndClose(CScriptEditorDialog* self, CMwNodRef<CGameCtnMenus> menus)
{
    self->SelectFile(0);
    co_await Save(self, menus);
    if (self->m_Files[0].Fid) self->Close(CDialogLayer::kOk);
}

} // namespace

CMwRoutineOf<bool> EditScript(CGameCtnApp& app, SScriptToEdit script)
{
    if (!app.Menus) co_return false;
    co_return co_await CScriptEditorDialog::DialogEditScript(app.Menus, std::move(script));
}
