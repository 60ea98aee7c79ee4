/*
 * Runs the dialog in which the player picks a skin for an article, adds one from a web address, or
 * names the file for an edited skin. DialogChooseSkin is a coroutine that fills the shared
 * CSkinDialog part from the question and then loops, frame by frame, until an answer comes. The
 * grid's callback merely stores an index; the loop notices the change and has ShowSelection update
 * the mark, the name and the preview. Adding or removing a skin rebuilds the grid and asks again.
 * Unless a choice is confirmed, CFirstSkin puts the former skin back when the coroutine ends or is
 * destroyed.
 */
#include "game/dialogs/editing/choose_skin.h"

#include "control/lists/list_item.h"
#include "core/text/format.h"
#include "function/enum.h"
#include "game/application/content/media.h"
#include "game/application/content/remove_skin.h"
#include "game/application/files.h"
#include "game/application/translated.h"
#include "game/asset_editors/painter/skin_file.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/dialogs/open_dialog.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_controls.h"
#include "game/session/ctn_network.h"
#include "game/session/downloads/downloads.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "plug/skin/game_skin.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

// clang-format off
MW_PART_TABLE(CSkinDialog, MenusPart<CSkinDialog>) = { 0x228, {
    FIELD(DialogChooseSkin_SelectIndex),
    FIELD(DialogChooseSkin_Name),
    FIELD(DialogChooseSkin_SaveAsDds),
} };
// clang-format on

constexpr u32 kDefaultSkin = CGameCtnArticle::kNoSkin;

// Needs m_Article, because the title contains the article's name, so DialogChooseSkin sets the
// members before it calls this.
CGameMenuFrame* CSkinDialog::SetUp(const SQuestion& question)
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogChooseSkin");
    // The name entry and the button that removes a skin belong to editing, so a plain choice hides
    // them.
    const SControlAvailability editing{ .IsHidden = !question.EditedSkinToSave };
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "DialogEventNonBlocking_OnOk" },
                       { "ButtonCancel", "DialogEventNonBlocking_OnCancel" },
                       { "ButtonAdd", "DialogEventNonBlocking_OnAdd", { .IsHidden = !question.AllowsAdd } },
                       { "ButtonRemoveSkin", "DialogEventNonBlocking_OnRemove", editing },
                       { "EntryName", "DialogChooseSkin_Name", editing },
                       { "ButtonSaveAsDds", "DialogChooseSkin_SaveAsDds", { .IsHidden = !question.SavesAsDds } } });
    // What counts is whether the optional has a value, not which one: if it holds false, the label
    // and the button are shown, and the player can still switch DDS on.
    SetControlVisible(FindControlByName(frame, "LabelSaveAsDds"), question.SavesAsDds.has_value());
    SetControlVisible(FindControlByName(frame, "ButtonPaintSkin"), false);
    SetControlText(FindControlByName(frame, "LabelTitle"),
                   FormatArgs(Translated(u"Select a skin for %1"), { Translated(u"|ArticleName|" + m_Article->Name) }));
    return frame;
}

// The grid of skins.

CGameControlGridCard* CSkinDialog::FindGrid() const
{
    return FindNamed<CGameControlGridCard>(Menus.FindDialog("FrameDialogChooseSkin"), "GridContainer");
}

// Nod1 is the icon, which FillGrid sets just for articles whose skins have one. A null nod is a
// place in the grid without a row.
static CFastString GetSkinCard(CMwNod* nod)
{
    const auto* const row = NodAs<CControlListItem>(nod);
    return !row ? "Empty" : row->Nod1 ? "SkinWithIcon" : "SkinWithoutIcon";
}

// Builds one row per skin in the order of SkinPackDescs, so that a row's position equals the
// skin's index. The default skin comes last, at the position that equals the number of skins;
// ShowSelection relies on this.
void CSkinDialog::FillGrid(bool addsDefault)
{
    CGameControlGridCard* const grid = FindGrid();
    if (!grid) return;
    const bool hasIcons = m_Article->GameSkin->FindIconIndex() >= 0;
    std::vector<CMwNodRef<CControlListItem>> rows;
    const auto add = [&](u32 skin) {
        // The reference is to the item itself, not to the vector's element, so it stays valid when
        // the vector grows.
        CControlListItem& row = *rows.emplace_back(new CControlListItem);
        // OnPick reads the skin from here. The position would not do for the default skin: with
        // three skins its row is at 3, but its value is kNoSkin.
        row.Nat1 = skin;
        row.StrInt1 = m_Article->GetSkinName(skin);
        row.NoTextTranslation = true;
        if (hasIcons) row.Nod1 = m_Article->CreateIconEnum(skin, false).Get();
    };
    for (u32 skin = 0; skin < m_Article->SkinPackDescs.size(); ++skin) add(skin);
    if (addsDefault) add(kDefaultSkin);
    hasIcons ? grid->TryToSetPageSize(1, 6) : grid->TryToSetPageSize(4, 3);
    grid->SetSelectCallback({ *this, &CSkinDialog::OnPick });
    grid->SetDataMode(CGameControlGrid::kLocalItems); // also goes back to the first page
    grid->Setup(CGameControlGrid::kLocalItems, MakeCardManager(GetSkinCard).Get(), rows);
}

// Stores the index and leaves the rest to the waiting loop in DialogChooseSkin, which compares it
// with the skin shown last. Without a focused row, the selection stays as it is.
void CSkinDialog::OnPick()
{
    const CMwNod* const row = GetFocusedNod(FindGrid());
    if (row) DialogChooseSkin_SelectIndex = static_cast<const CControlListItem*>(row)->Nat1;
}

// Brings the grid, the name and the preview in line with DialogChooseSkin_SelectIndex. Call it
// after FillGrid, which sends the grid back to its first page.
void CSkinDialog::ShowSelection()
{
    // An index outside the list stands for the default skin. With three skins, 3 or more becomes
    // kNoSkin, so the code below and the preview get either a valid index or kNoSkin.
    if (DialogChooseSkin_SelectIndex >= m_Article->SkinPackDescs.size()) DialogChooseSkin_SelectIndex = kDefaultSkin;
    // For kNoSkin, std::min gives the number of skins, which is the position of the default row if
    // FillGrid has added one. This needs kNoSkin to be no smaller than that number.
    if (CGameControlGridCard* const grid = FindGrid())
        grid->SetSelectedIndex(std::min(DialogChooseSkin_SelectIndex, u32(m_Article->SkinPackDescs.size())));
    DialogChooseSkin_Name = m_Article->GetSkinName(DialogChooseSkin_SelectIndex);
    if (m_EditedSkinToSave) { // proposes a name for the file of the edited skin
        // Replaces whatever stands in the entry, so a name the player has typed is lost when the
        // selection changes. The asterisk is removed because Windows does not allow it in file
        // names.
        DialogChooseSkin_Name = PathGetFileName(m_Article->GameSkin->GetSkinName(&GetSkinForFileName()));
        std::erase(DialogChooseSkin_Name, u'*');
    }
    if (m_Preview) m_Preview(DialogChooseSkin_SelectIndex);
}

// Actions of the player.

// Returns the skin whose name and folder are proposed for the edited one: the selected skin, or else the edited one
// itself, which may have been removed from the list.
const CSystemPackDesc& CSkinDialog::GetSkinForFileName() const
{
    const auto& skins = m_Article->SkinPackDescs;
    const u32 index = DialogChooseSkin_SelectIndex;
    // The fallback dereferences m_EditedSkinToSave, so this may be called only while a skin is
    // edited.
    return index < skins.size() && skins[index] ? *skins[index] : *m_EditedSkinToSave;
}

// Returns the file for the edited skin. Returns null, so that the dialog stays open, if the name is not valid, if the
// file is read-only, or if the player does not want to replace it.
CMwRoutineOf<CMwNodRef<CSystemFid>> CSkinDialog::ConfirmFile()
{
    const CMwNodRef<CGameDialogs> dialogs = Menus.BasicDialogs;
    const CFastStringInt& name = DialogChooseSkin_Name;
    const bool isName = IsValidFileNameText(name) && IsSingleName(name);
    // The name is checked first, so that text which is not a single valid file name is not turned
    // into a path.
    const CMwNodRef<CSystemFid> file = isName ? GetFileForSkin(*m_Article, GetSkinForFileName(), name) : nullptr;
    // The missing file is tested first, because the second test dereferences the file.
    const char16_t* const fault = !file                                       ? u"Invalid file name"
                                  : file->Exists() && IsWriteProtected(*file) ? u"File is read-only"
                                                                              : nullptr;
    if (fault) {
        co_await ShowMessage(dialogs, Translated(fault));
        co_return nullptr;
    }
    // Saving the edited skin to its own file replaces nothing else, so the player is not asked.
    if (file != m_EditedSkinToSave->GetFid() && !co_await ConfirmOverwrite(dialogs, file, file->FileName))
        co_return nullptr;
    co_return file;
}

// Asks for an address and appends the skin to the article's list, where it becomes the selected
// one. The caller must then refill the grid and show the selection. If the player cancels or the
// address is refused, list and selection stay unchanged.
CMwRoutine CSkinDialog::AddSkinFromWeb(std::function<bool(std::u16string_view)> acceptsExtension)
{
    const CMwNodRef<CGameDialogs> dialogs = Menus.BasicDialogs;
    if (dialogs->IsDialogShown()) co_return;
    const auto answer = dialogs->DoAskString({ .Message = Translated(u"Enter the URL:"), .MaxLength = 100 });
    if (co_await WaitForAnswer(dialogs, answer) != EDialogAnswer::Yes) co_return;
    const CFastString url = ToUtf8(dialogs->String);
    const CFastStringInt folder = GetSkinFolder(*m_Article);
    constexpr std::string_view kScheme = "http://";
    const bool isAddress = EqualsNoCase(std::string_view(url).substr(0, kScheme.size()), kScheme) &&
                           IsSingleName(PathSanitize(Widen(url.substr(url.rfind('/') + 1)), kPathQuestion));
    if (!isAddress) co_return co_await ShowMessage(dialogs, Translated(u"Could not create the skin.\nWrong URL?"));
    if (acceptsExtension && !acceptsExtension(PathGetLastExtension(Widen(url))))
        co_return co_await ShowMessage(dialogs, Translated(u"Could not create the skin.\nUnknown file extension"));

    CSystemFids* const root = UserFolders().GetFolder(SSystemStdFolders::kOfUser, SSystemStdFolders::kRoots);
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (!root || !packs || !Menus.App) co_return;
    const CMwNodRef<CSystemPackDesc> skin = &PreferUrlToOwnFile(
        *Menus.App, packs->GetPackDescForUrlAndFolder(url, folder, &root->GetOrCreateFolderByPath(folder)), url);
    DialogChooseSkin_SelectIndex = m_Article->AddSkin(*skin);
    // A skin that has a file already needs no download.
    if (skin->GetFid()) co_return;
    SaveLocator(*skin, url);
    skin->MayUrlBeInPrivateNetwork =
        true; // the player has typed the address, so it may lead into the player's own network
    if (const auto downloads = GetDownloads(*Menus.App))
        downloads->CreatePackDescDataDownload(*skin, {}); // the list shows the skin before its file has come
}

// Remembers the skin that was selected when the dialog opened, and previews it again at the end, unless the player has
// confirmed a choice. Keeps the skin itself, because its index may change.
class CFirstSkin {
public:
    // The two skins differ if the question names a skin to select that is not the one the article
    // wears.
    CFirstSkin(CMwNodRef<CGameCtnArticle> article, CSystemPackDesc* skin, CSystemPackDesc* ofArticle,
               std::function<void(u32 skin)> preview)
        : m_Article(std::move(article)), m_Skin(skin), m_OfArticle(ofArticle), m_Preview(std::move(preview))
    {
    }
    CFirstSkin(const CFirstSkin&) = delete;
    ~CFirstSkin()
    {
        if (IsReplaced) return;
        // Serves as a lookup: afterwards CurrentSkin holds the skin's present index, which the
        // preview needs. If the skin at 0 was removed, a skin that was at 2 is previewed as 1. The
        // last call then gives the article its own skin back.
        m_Article->SetCurrentSkin(m_Skin.Get());
        if (m_Preview) m_Preview(m_Article->CurrentSkin);
        m_Article->SetCurrentSkin(m_OfArticle.Get());
    }
    // Stays false if the coroutine is destroyed while it waits, so that case restores the skin
    // just as cancelling does.
    bool IsReplaced = false;

private:
    const CMwNodRef<CGameCtnArticle> m_Article;
    // If the player cancels, m_Skin is previewed again, and m_OfArticle becomes the article's current skin.
    const CMwNodLink<CSystemPackDesc> m_Skin, m_OfArticle;
    const std::function<void(u32 skin)> m_Preview;
};

CMwRoutineOf<CSkinDialog::SChoice> CSkinDialog::DialogChooseSkin(CMwNodRef<CGameCtnMenus> menus, SQuestion question)
{
    const CMwNodRef<CGameCtnArticle> article = question.Article;
    // With nothing to choose from, the default skin is taken at once and counts as confirmed. An
    // edited skin still needs a file name, so it opens the dialog even if the list is empty.
    if (!article->GameSkin || (article->SkinPackDescs.empty() && !question.EditedSkinToSave)) {
        article->CurrentSkin = kDefaultSkin;
        co_return { .IsCancelled = false };
    }
    // If the dialog is still open, the code that opened it may not have read its answer yet. Gives it a frame to do so.
    if (menus->IsDialogFrameShown("FrameDialogChooseSkin")) co_await NextFrame();
    const CMwNodRef<CGameCtnApp> app = menus->App.Get();
    const CBrowserBlocker browser(app.Get());
    // The part is shared by all openings of this dialog in these menus, so its members are written
    // only after the wait above; otherwise an earlier caller could read this question's values as
    // its own answer.
    auto& self = menus->Part<CSkinDialog>();
    self.m_Article = article;
    self.m_EditedSkinToSave = question.EditedSkinToSave;
    self.m_Preview = question.Preview;
    self.DialogChooseSkin_SaveAsDds = question.SavesAsDds.value_or(false);
    self.DialogChooseSkin_SelectIndex =
        question.EditedSkinToSave             ? article->IndexOfSkin(question.EditedSkinToSave.Get())
        : !question.SelectedSkin              ? article->CurrentSkin
        : *question.SelectedSkin == SSha256{} ? article->FindDefaultSkinIndex()
                                              : article->FindSkinIndexByChecksum(*question.SelectedSkin);
    const auto getSelected = [&]() -> CSystemPackDesc* {
        const u32 index = self.DialogChooseSkin_SelectIndex;
        return index < article->SkinPackDescs.size() ? article->SkinPackDescs[index].Get() : nullptr;
    };
    const auto getOwn = [&]() -> CSystemPackDesc* {
        return article->CurrentSkin < article->SkinPackDescs.size() ? article->SkinPackDescs[article->CurrentSkin].Get()
                                                                    : nullptr;
    };
    // Must be created while the first selection is still in place. As it is declared before the
    // dialog, it is destroyed after it, so the former skin is previewed once the dialog object is
    // gone.
    CFirstSkin first(article, getSelected(), question.SelectedSkin ? getOwn() : getSelected(), question.Preview);
    const bool addsDefault = !article->HasDefaultSkin() && !question.EditedSkinToSave;

    CRepeatedDialog dialog(*menus, self.SetUp(question));
    self.FillGrid(addsDefault);
    self.ShowSelection();
    // The name of a write-protected file could not be confirmed, so a neutral one is proposed.
    // This must follow ShowSelection, which writes the entry too.
    if (const CSystemFid* const file = question.EditedSkinToSave ? question.EditedSkinToSave->GetFid() : nullptr;
        file && IsWriteProtected(*file))
        self.DialogChooseSkin_Name = Translated(u"|Skin|Unnamed");
    SChoice choice;
    // Each round handles one answer. A refused file name, an added skin and a removed skin all
    // lead back here through AskAgain; cancelling and a confirmed choice leave the loop.
    for (;; dialog.AskAgain()) {
        for (u32 shown = self.DialogChooseSkin_SelectIndex; dialog.GetAnswer() == CDialogLayer::kNoAnswer;) {
            co_await NextFrame();
            // Once there is an answer, the selection is no longer shown, because ShowSelection
            // would overwrite the name that the player has confirmed. An index picked in the same
            // frame still counts, as it is read below.
            if (dialog.GetAnswer() != CDialogLayer::kNoAnswer || shown == self.DialogChooseSkin_SelectIndex) continue;
            self.ShowSelection();
            shown = self.DialogChooseSkin_SelectIndex;
        }
        const u32 answer = dialog.GetAnswer();
        if (answer == CDialogLayer::kCancel) break;
        if (answer == CDialogLayer::kOk) {
            const CMwNodRef<CSystemFid> file = question.EditedSkinToSave ? co_await self.ConfirmFile() : nullptr;
            if (question.EditedSkinToSave && !file) continue;
            choice = { false, self.DialogChooseSkin_SelectIndex, file, self.DialogChooseSkin_SaveAsDds };
            // While a skin is edited, the result is a file, so the article's current skin is not
            // changed here.
            if (!question.EditedSkinToSave) article->CurrentSkin = choice.Skin;
            break;
        }
        if (answer == CDialogLayer::kRemove && app) {
            // Keeps the skin rather than its index, because the list may have changed by the time
            // RemoveSkin is done.
            const CMwNodLink<CSystemPackDesc> selected = getSelected();
            co_await RemoveSkin(*app, article, self.DialogChooseSkin_SelectIndex, false);
            self.DialogChooseSkin_SelectIndex = article->IndexOfSkin(selected.Get());
        }
        if (answer == CDialogLayer::kAdd) co_await self.AddSkinFromWeb(question.AcceptsExtension);
        self.FillGrid(addsDefault);
        self.ShowSelection();
    }
    // Must be set before the coroutine ends, since the destructor of `first` reads it then.
    first.IsReplaced = !choice.IsCancelled;
    if (app) app->UpdatePacksAvailabilityAndUse(true);
    co_return choice;
}

// Returns false without menus or if the player cancels. An article that has nothing to choose from
// gives true, with the default skin set.
CMwRoutineOf<bool> CGameCtnApp::DialogChooseSkin(CMwNodRef<CGameCtnArticle> article)
{
    if (!Menus) co_return false;
    const CSkinDialog::SChoice choice =
        co_await CSkinDialog::DialogChooseSkin(Menus, { .Article = article, .AcceptsExtension = IsZipExtension });
    co_return !choice.IsCancelled;
}
