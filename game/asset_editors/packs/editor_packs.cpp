/*
 * Lets a player make or edit a pack on one menu card, and hands a title back to the caller when it
 * is to be tested. The class table gives names to members, and kControls ties controls of the card
 * to those names. Work that may have to wait does not run in a button's callback: the callback
 * stores an action in m_Action, and the loop in MenuCreatePack takes it out and carries it out,
 * waiting for dialogs or the master server where needed. The published packs must have been
 * fetched before that loop starts. Edits go into m_Contents, and its difference from m_Stored
 * shows whether a pack has unsaved changes.
 */
#include "game/asset_editors/packs/editor_packs.h"

#include "control/lists/list_item.h"
#include "control/lookup.h"
#include "game/application/translated.h"
#include "game/cards/grid_card.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menus_part.h"
#include "game/user_folders.h"

#include <algorithm>

// clang-format off
#define OF_TITLE(name, field, ...) FIELD_AS(name, m_Contents.Desc.field __VA_OPT__(,) __VA_ARGS__)
// The field, the kind of folder and the class id are template arguments, so each use gets a
// function of its own that takes no arguments, as an action needs. For example, Title_ChooseMod
// becomes Choose<&SDrovaTitleDesc::Mod, kSkinsFolder, ClassIdOf<CPlugFileFidContainer>>, which
// passes these three values to AskForPath.
#define CHOOSES(name, field, kind, shown) \
    MENUS_ACTION(name, Choose<&SDrovaTitleDesc::field, kind, ClassIdOf<shown>>)
// Empties the field in m_Contents only. The descriptor file keeps the old path until
// UpdateTitleDescription writes it.
#define CLEARS(name, field) MENUS_ACTION(name, ClearPath<&SDrovaTitleDesc::field>)

// The names in this table are the ones that kControls looks for, so a member must be renamed in
// both places. Entries made with OF_TITLE reach straight into m_Contents.Desc, without a copy that
// would have to be kept in step. Most paths to files are marked kRead, because they change through
// their Choose and Clear actions and not by typing.
MW_CLASS_TABLE(CGameEditorPacks) = {
    .ClassId = 0x03167000,
    .Members = {
        VALUE(bool, PackInfo_IsTitlePack, .Access = kRead, GET(GetIsTitlePack)),
        FIELD(PackInfo_IsCreditedPack),
        FIELD(PackInfo_Price),
        FIELD(PackInfo_PriceIncluded, .Access = kRead),
        VALUE(u32, PackInfo_PriceTotal, .Access = kRead, GET(GetPriceTotal)),
        OF_TITLE(PackInfo_Url, Url),
        OF_TITLE(PackInfo_PackName, Name),
        OF_TITLE(PackInfo_Comment, Desc),
        ACTION(PackInfo_EditTitle),
        ACTION(PackInfo_EditTitle_OnOk),
        ACTION(PackInfo_EditContents),
        FIELD(Contents_Contents, .Access = kRead),
        FIELD(Contents_IncludedContents, .Access = kRead),
        MENUS_ACTION(Contents_OnAdd, Do<EAction::AddFile>),
        MENUS_ACTION(Contents_OnClear, Do<EAction::Clear>),
        FIELD(Title_BaseTitle, .Access = kRead),
        ACTION(Title_ChooseBaseTitle),
        ACTION(Title_OnOpenInExplorer),
        MENUS_ACTION(Title_OnButtonPreview, Do<EAction::Preview>),
        OF_TITLE(Title_MusicFolder, MusicFolder, .Access = kRead),
        CHOOSES(Title_ChooseMusicFolder, MusicFolder, kMusicsFolder, CPlugFileSnd),
        CLEARS(Title_ClearMusicFolder, MusicFolder),
        OF_TITLE(Title_CollectionGroup, Collection),
        OF_TITLE(Title_SortOrder, SortIndex),
        OF_TITLE(Title_Mod, Mod, .Access = kRead),
        CHOOSES(Title_ChooseMod, Mod, kSkinsFolder, CPlugFileFidContainer),
        CLEARS(Title_ClearMod, Mod),
        MENUS_ACTION(Title_Test, Do<EAction::Test>),
        OF_TITLE(TitleMenu_ReplayName, BackgroundReplay, .Access = kRead),
        CHOOSES(TitleMenu_ChooseReplayName, BackgroundReplay, kReplaysFolder, CGameCtnReplayRecord),
        CLEARS(TitleMenu_ClearReplayName, BackgroundReplay),
        OF_TITLE(TitleMenu_MusicName, MenuMusic, .Access = kRead),
        CHOOSES(TitleMenu_ChooseMusicName, MenuMusic, kMusicsFolder, CPlugFileSnd),
        CLEARS(TitleMenu_ClearMusicName, MenuMusic),
        OF_TITLE(TitleMenu_DrovalinkName, DrovalinkUrl),
        ACTION(TitleMenu_ChooseDrovalinkName),
        CLEARS(TitleMenu_ClearDrovalinkName, DrovalinkUrl),
        FIELD(TitleMenu_Color),
        OF_TITLE(TitleEditor_MapType, MapType, .Access = kRead),
        CHOOSES(TitleEditor_ChooseMapType, MapType, kScriptsFolder, CPlugFileTextScript),
        CLEARS(TitleEditor_ClearMapType, MapType),
        OF_TITLE(TitleSolo_Mode, SoloMode, .Access = kRead),
        CHOOSES(TitleSolo_ChooseMode, SoloMode, kScriptsFolder, CPlugFileTextScript),
        CLEARS(TitleSolo_ClearMode, SoloMode),
        OF_TITLE(TitleSolo_CampaignName, SoloCampaignFolder, .Access = kRead),
        CHOOSES(TitleSolo_ChooseCampaignName, SoloCampaignFolder, kMapsFolder, CGameCtnChallenge),
        CLEARS(TitleSolo_ClearCampaignName, SoloCampaignFolder),
        OF_TITLE(TitleSolo_PlaylistFileName, SoloPlaylist, .Access = kRead),
        CHOOSES(TitleSolo_ChoosePlaylistFileName, SoloPlaylist, kMatchSettingsFolder, CPlugFileText),
        CLEARS(TitleSolo_ClearPlaylistFileName, SoloPlaylist),
        OF_TITLE(TitleSolo_Medals, Medals),
        OF_TITLE(TitleNet_Mode, NetMode, .Access = kRead),
        CHOOSES(TitleNet_ChooseMode, NetMode, kScriptsFolder, CPlugFileTextScript),
        CLEARS(TitleNet_ClearMode, NetMode),
        OF_TITLE(TitleNet_PlaylistFileName, NetPlaylist, .Access = kRead),
        CHOOSES(TitleNet_ChoosePlaylistFileName, NetPlaylist, kMatchSettingsFolder, CPlugFileText),
        CLEARS(TitleNet_ClearPlaylistFileName, NetPlaylist),
        ACTION(OpenDialogChooseName_Yes),
        ACTION(OpenDialogChooseFolder_Yes),
    },
};
// clang-format on

// Hides the controls for a title's lists of maps, because no game plays these lists.
constexpr SControlAvailability kNotPlayed{ .IsHidden = true };

// Each row binds one control to one member of the class table. InitCard walks through the rows.
static constexpr struct {
    // The frame is needed as well as the control, because names recur: "EntryMode" is in both
    // FrameSolo and FrameNetwork, and "ButtonMusic" in both FrameDrovaSphereTitle and FrameMenu.
    const char *Frame, *Control, *Member;
    SControlAvailability State = {};
} kControls[] = {
    { "FramePackInfo", "EntryPackName", "PackInfo_PackName" },
    { "FramePackInfo", "EntryComment", "PackInfo_Comment" },
    { "FramePackInfo", "EntryInfoUrl", "PackInfo_Url" },
    { "FramePackInfo", "ButtonIsTitlePack", "PackInfo_IsTitlePack", { .IsDisabled = true } },
    { "FramePackInfo", "ButtonTitle", "PackInfo_EditTitle" },
    { "FramePackInfo", "ButtonContents", "PackInfo_EditContents" },
    { "FrameContents", "EntryContents", "Contents_Contents" },
    { "FrameContents", "EntryIncludedContents", "Contents_IncludedContents" },
    { "FrameContents", "ButtonClear", "Contents_OnClear" },
    { "FrameContents", "ButtonAdd", "Contents_OnAdd" },
    { "FrameDrovaSphereTitle", "ButtonOpenInExplorer", "Title_OnOpenInExplorer" },
    { "FrameDrovaSphereTitle", "ButtonPreview", "Title_OnButtonPreview" },
    { "FrameDrovaSphereTitle", "EntryBase", "Title_BaseTitle" },
    { "FrameDrovaSphereTitle", "ButtonBase", "Title_ChooseBaseTitle" },
    { "FrameDrovaSphereTitle", "EntryMusic", "Title_MusicFolder" },
    { "FrameDrovaSphereTitle", "ButtonMusic", "Title_ChooseMusicFolder" },
    { "FrameDrovaSphereTitle", "ButtonClearMusic", "Title_ClearMusicFolder" },
    { "FrameDrovaSphereTitle", "EntryCollection", "Title_CollectionGroup" },
    { "FrameDrovaSphereTitle", "EntrySortOrder", "Title_SortOrder" },
    { "FrameDrovaSphereTitle", "EntryMod", "Title_Mod" },
    { "FrameDrovaSphereTitle", "ButtonMod", "Title_ChooseMod" },
    { "FrameDrovaSphereTitle", "ButtonClearMod", "Title_ClearMod" },
    { "FrameDrovaSphereTitle", "ButtonTest", "Title_Test" },
    { "FrameMenu", "EntryReplay", "TitleMenu_ReplayName" },
    { "FrameMenu", "ButtonReplay", "TitleMenu_ChooseReplayName" },
    { "FrameMenu", "ButtonClearReplay", "TitleMenu_ClearReplayName" },
    { "FrameMenu", "EntryDrovalink", "TitleMenu_DrovalinkName" },
    { "FrameMenu", "ButtonDrovalink", "TitleMenu_ChooseDrovalinkName" },
    { "FrameMenu", "ButtonClearDrovalink", "TitleMenu_ClearDrovalinkName" },
    { "FrameMenu", "EntryMusic", "TitleMenu_MusicName" },
    { "FrameMenu", "ButtonMusic", "TitleMenu_ChooseMusicName" },
    { "FrameMenu", "ButtonClearMusic", "TitleMenu_ClearMusicName" },
    { "FrameMenu", "ColorChooser", "TitleMenu_Color", { .IsHidden = true } },
    { "FrameSolo", "EntryMode", "TitleSolo_Mode" },
    { "FrameSolo", "ButtonMode", "TitleSolo_ChooseMode" },
    { "FrameSolo", "ButtonClearMode", "TitleSolo_ClearMode" },
    { "FrameSolo", "EntryCampaign", "TitleSolo_CampaignName" },
    { "FrameSolo", "ButtonCampaign", "TitleSolo_ChooseCampaignName" },
    { "FrameSolo", "ButtonClearCampaign", "TitleSolo_ClearCampaignName" },
    { "FrameSolo", "EntryPlaylist", "TitleSolo_PlaylistFileName", kNotPlayed },
    { "FrameSolo", "ButtonPlaylist", "TitleSolo_ChoosePlaylistFileName", kNotPlayed },
    { "FrameSolo", "ButtonClearPlaylist", "TitleSolo_ClearPlaylistFileName", kNotPlayed },
    { "FrameSolo", "EntryMedals", "TitleSolo_Medals" },
    { "FrameNetwork", "EntryMode", "TitleNet_Mode" },
    { "FrameNetwork", "ButtonMode", "TitleNet_ChooseMode" },
    { "FrameNetwork", "ButtonClearMode", "TitleNet_ClearMode" },
    { "FrameNetwork", "EntryPlaylist", "TitleNet_PlaylistFileName", kNotPlayed },
    { "FrameNetwork", "ButtonPlaylist", "TitleNet_ChoosePlaylistFileName", kNotPlayed },
    { "FrameNetwork", "ButtonClearPlaylist", "TitleNet_ClearPlaylistFileName", kNotPlayed },
    { "FrameEditor", "EntryMapType", "TitleEditor_MapType" },
    { "FrameEditor", "ButtonMapType", "TitleEditor_ChooseMapType" },
    { "FrameEditor", "ButtonClearMapType", "TitleEditor_ClearMapType" },
};

CGameEditorPacks::CGameEditorPacks(CGameDrovaSphere& app) : m_App(&app), m_Dialogs(app.BasicDialogs) {}

// Undoes what the editor has done to things that it does not own: the installed packs, and the
// buttons and the grid of the card.
CGameEditorPacks::~CGameEditorPacks()
{
    // Without this, packs that were uninstalled during editing would stay uninstalled after it.
    for (const auto& pack : m_PacksAside)
        if (m_App) m_App->MountPack(*pack);
    // InitCard has given these three buttons commands that call this editor. A button that is not
    // found, or has no command target, is skipped.
    for (const char* name : { "CardBack", "CardOk", "CardCreateNew" })
        if (CControlBase* const control = FindControl(name); control && control->GetCommandTarget())
            control->GetCommandTarget()->ClearCommand(kCommandAction);
    // Takes out the items that ShowExistingPacks has put in, since choosing one of them calls this
    // editor.
    if (auto* const grid = FindNamed<CGameControlGridCard>(m_Card.Get(), kExistingPacksGrid))
        grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
}

// The card with the controls of the editor.

CControlBase* CGameEditorPacks::FindControl(const char* name) const { return FindControlByName(m_Card.Get(), name); }

// Needs m_Card, because every control is looked up in it.
void CGameEditorPacks::InitCard()
{
    // Looks for the frame first and then for the control inside it, so that equal names in
    // different frames do not get mixed up.
    for (const auto& [frame, control, member, state] : kControls)
        BindControlMemberAndState(FindControlByName(FindControl(frame), control), this, member, state);
    UpdateBindingsForOwner(m_Card.Get(), *this, true);
    // These three actions have no member in the class table, so their buttons are bound to Do
    // directly. Do only stores the action, and the loop in MenuCreatePack acts on it later.
    BindControlCommandAndState(FindControl("CardBack"), MwBind<&Self::Do<EAction::Leave>>(*this), {});
    BindControlCommandAndState(FindControl("CardOk"), MwBind<&Self::Do<EAction::Create>>(*this), {});
    BindControlCommandAndState(FindControl("CardCreateNew"), MwBind<&Self::Do<EAction::CreateNew>>(*this), {});
    // Puts the editor into its starting state, an empty pack with only its general information on
    // show.
    StartNewPack();
}

CMwRoutineOf<bool> CGameEditorPacks::AskForExistingPacks()
{
    // The dialog is held in an optional so that it can be closed before the function ends. It also
    // closes if the routine is destroyed while it waits for the server.
    std::optional<CShownDialog> wait(std::in_place, *m_Dialogs,
                                     m_Dialogs->DoWaitMessage({ .Message = Translated(u"Please wait...") }));
    const auto packs = GetCreditedPackages();
    const SGameMasterResult end = co_await AskMasterServer(packs);
    // Closes the waiting message first, so that it is not still open beneath an error message.
    wait.reset();
    if (!end) {
        co_await ShowMessage(m_Dialogs, end.Text);
        co_return false;
    }
    // Must come before ShowExistingPacks, which builds the grid from m_Existing.
    m_Existing = packs->Answer;
    m_AreExistingUpToDate = true;
    ShowExistingPacks();
    co_return true;
}

// Fills the grid in the order of m_Existing. EditExisting uses the position of the focused item as
// an index into m_Existing, so whoever changes that list must call this again.
void CGameEditorPacks::ShowExistingPacks()
{
    auto* const grid = FindNamed<CGameControlGridCard>(m_Card.Get(), kExistingPacksGrid);
    if (!grid) return;
    std::vector<CMwNodRef<CControlListItem>> items;
    for (const SExistingPack& pack : m_Existing) {
        CControlListItem& item = *items.emplace_back(new CControlListItem);
        item.StrInt1 = pack.Name;
        // The name is the author's own text, so it must be shown as it is and not be translated.
        item.NoTextTranslation = true;
        item.Str1 = pack.Id;
        // The new item is already counted in the size, hence the minus one: the first item gets 1
        // - 1 = 0, its index in m_Existing.
        item.Nat1 = u32(items.size() - 1);
    }
    // Removes the former items first. Otherwise a second call would list the packs twice.
    grid->PopNodsToDisplay(CGameControlGrid::kUnknown, false);
    grid->SetSelectCallback({ *this, &CGameEditorPacks::Do<EAction::EditExisting> });
    grid->AddNodsToDisplay(items, true);
}

// Shows those of the three frames that are listed and hides the others, so an empty list hides all
// three. The names are compared by their text and not by their pointers, because `shown` holds
// string views.
void CGameEditorPacks::ShowFrames(std::initializer_list<std::string_view> shown)
{
    for (const char* name : { "FramePackInfo", "FrameDrovaSphereTitle", "FrameContents" })
        SetControlVisible(FindControl(name), std::ranges::find(shown, name) != shown.end());
}

void CGameEditorPacks::StartNewPack()
{
    ResetPackInfo();
    // Sets the text back, because EditExistingPack changes it to "Update".
    SetControlText(FindControl("CardOk"), Translated(u"Create"));
    ShowFrames({ "FramePackInfo" });
}

// Writes the descriptor of a title, until this succeeds or the player gives up. For any other pack, asks the player
// whether unsaved changes may be lost. Returns false if the player wants to stay.
CMwRoutineOf<bool> CGameEditorPacks::SaveIfTitleElseConfirmLeave()
{
    if (GetIsTitlePack()) {
        // Each "Retry" writes the description again and brings the reason of the newest failure
        // into the question. "Give up" leaves the loop, and the result is still true: a title
        // never keeps the player in the editor, even if its last changes were not written.
        for (SResult updated = UpdateTitleDescription(); !updated; updated = UpdateTitleDescription())
            if (!co_await AskYesNo(m_Dialogs, { Translated(u"Error: couldn't update title description.", updated.Why),
                                                Translated(u"Retry"), Translated(u"Give up") }))
                break;
        co_return true;
    }
    // Nothing has changed since the pack was last read or written, so there is nothing to ask.
    // This also holds for a new pack that the player has not touched.
    if (m_Contents.Desc == m_Stored.Desc && m_Contents.Extra.Get() == m_Stored.Extra.Get()) co_return true;
    co_return co_await AskConsent(
        m_Dialogs, { Translated(u"You have modified this pack.\nDo you really want to exit without creating it?") });
}

// Returns to an empty pack that is not a title. It leaves all three frames hidden, so the caller
// has to show the ones it needs.
void CGameEditorPacks::ResetPackInfo()
{
    ShowFrames({});
    // If the old id stayed, FindPublishedToReplace would go on choosing that pack for whatever is
    // made next.
    ExistingPackId.clear();
    m_Contents = {};
    // Reset together with m_Contents, so that the two are equal and the empty pack does not count
    // as modified.
    m_Stored = {};
    // Without a descriptor file, GetIsTitlePack returns false.
    m_DescriptorFile = nullptr;
    ClearContents();
    ShowBaseTitle();
}

// The loop that runs the editor.

CMwRoutineOf<CGameEditorPacks::FTitle> CGameEditorPacks::MenuCreatePack(CMwNodRef<CControlContainer> card)
{
    // Must be set before InitCard, which finds the controls through it.
    m_Card = card.Get();
    InitCard(); // the player sees the card while the master server is asked
    // The caller gets null here, just as when the player leaves. AskForExistingPacks has already
    // told the player the reason.
    if (!co_await AskForExistingPacks()) co_return nullptr;
    for (;; co_await NextFrame()) {
        // Takes the action out before handling it, so that it runs once. An action stored while a
        // case waits is kept for the next turn. There is room for one only: if Clear and then
        // AddFile are stored before the loop looks, only AddFile is carried out.
        switch (std::exchange(m_Action, EAction::None)) {
        case EAction::None:
            break;
        case EAction::Leave:
            if (co_await SaveIfTitleElseConfirmLeave()) co_return nullptr;
            break;
        case EAction::CreateNew:
            if (co_await SaveIfTitleElseConfirmLeave()) StartNewPack();
            break;
        case EAction::EditExisting: {
            const auto* const grid = FindNamed<CGameControlGridCard>(m_Card.Get(), kExistingPacksGrid);
            // Read before the question about unsaved changes, so that the choice stays the same
            // whatever happens to the focus while the dialog is open.
            const u32 index = grid ? grid->GetFocusedItemIndex() : kNoPlace;
            // The index is checked first, so the player is not asked about unsaved changes when
            // there is no pack to open, as with an empty list.
            if (index < m_Existing.size() && co_await SaveIfTitleElseConfirmLeave())
                EditExistingPack(m_Existing[index]);
            break;
        }
        case EAction::AddFile:
            co_await AddFile();
            break;
        case EAction::Clear:
            // The class table maps the name Contents_OnClear to Do<EAction::Clear>, so the button
            // leads to this question, and the method of that name runs only after consent.
            if (co_await AskConsent(m_Dialogs, { Translated(u"Clear everything?\n") })) Contents_OnClear();
            break;
        case EAction::Preview:
            co_await Preview();
            break;
        case EAction::ListContents:
            co_await ListContents();
            break;
        case EAction::Create:
            // Lists the contents anew, so that the pack is made with the dependencies of the
            // contents as they are now.
            co_await ListContents();
            co_await DoCreatePack();
            break;
        case EAction::Test:
            // Only a title can be tested, so for any other pack the action does nothing.
            if (!GetIsTitlePack()) break;
            // The editor closes for the test, and reads the title from its file afterwards.
            if (const SResult updated = UpdateTitleDescription(); !updated) {
                // The editor stays open after a failure, because the test would otherwise lead to
                // a title read from an outdated file.
                co_await ShowMessage(m_Dialogs, Translated(u"Error: couldn't update title description.", updated.Why));
                break;
            }
            FTitle title = MakeTitle();
            title->ResolveDescFiles();
            // Ends the loop. A title that is not null tells the caller to start the test.
            co_return title;
        }
    }
}
