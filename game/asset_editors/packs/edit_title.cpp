// The descriptor of the title that the player makes, and the files that it names.
#include "game/application/maps/load.h"
#include "game/application/translated.h"
#include "game/asset_editors/packs/editor_packs.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/scene/menu_scene.h"
#include "game/menus/system_overlay.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/typed_name.h"
#include "game/user_folders.h"
#include "plug/font/text_state.h"
#include "plug/geometry/solid.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"
#include "system/engine.h"
#include "system/machine/shell.h"
#include "system/paths.h"

#include <algorithm>

void CGameEditorPacks::LoadTitleDescription(CSystemFid& file)
{
    m_DescriptorFile = &file;
    // If the descriptor lies in a pack, uninstalls this pack, so that the descriptor on the disk is read instead.
    if (file.HasBytesElsewhere()) {
        m_PacksAside.emplace_back(&file.GetFidOnDisk());
        m_App->Packs.Uninstall(*m_PacksAside.back());
    }
    const STitleContents former = std::exchange(m_Contents, {});
    CFastString error;
    if (file.Exists() && !LoadPackContentsFromXml(file, m_App->DrovaTitles, &m_Contents, &error))
        m_Dialogs->DoMessage(Translated(u"Warning, could not load the title description:\n") + FromUtf8(error), u"OK");
    if (!error.empty()) m_Contents = {};
    m_Stored.Desc = m_Contents.Desc;
    m_Stored.Extra = m_Contents.Extra;
    // If the descriptor has no name, description or address, the one that the editor had before stays.
    SDrovaTitleDesc& desc = m_Contents.Desc;
    if (desc.Name.empty()) desc.Name = former.Desc.Name;
    if (desc.Desc.empty()) desc.Desc = former.Desc.Desc;
    if (desc.Url.empty()) desc.Url = former.Desc.Url;
    for (const CPackContents::SEntry& entry : former.Extra.Get())
        m_Contents.Extra.AddIfAllowed(entry.File.Get(), entry.IsSeenWithoutPack, entry.IsVisible);
    ShowBaseTitle();
}

constexpr const char16_t* kDescriptorFile =
    u"\\DrovaSphereTitle.xml"; // in the folder that is named after the title's id

CSystemFid* CGameEditorPacks::GetDescriptorFile(CMwId id)
{
    const CFastStringInt folder = PathSanitize(FromUtf8(id.GetText()), 0);
    CSystemFids* const packs = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kPacksFolder);
    return folder.empty() || !packs ? nullptr : packs->GetOrCreateFidByPath(folder + kDescriptorFile);
}

void CGameEditorPacks::SetTitleById(CMwId id)
{
    CSystemFid* const file = GetDescriptorFile(id);
    if (!file) return;
    LoadTitleDescription(*file);
    m_Contents.Desc.Id = id;
}

// Takes over what the author has changed in the file by hand, because some of it can be set nowhere else. Values of
// `desc` that differ from `former` were changed in the editor, and stay.
static void MergeChanges(SDrovaTitleDesc* desc, const SDrovaTitleDesc& former, const SDrovaTitleDesc& file)
{
    using T = SDrovaTitleDesc;
    const auto take = [&](auto... members) {
        ((desc->*members = desc->*members == former.*members ? file.*members : desc->*members), ...);
    };
    take(&T::Name, &T::Desc, &T::Url, &T::BaseId, &T::Cover, &T::Logos, &T::Collection, &T::SortIndex,
         &T::BackgroundImage, &T::BackgroundReplay, &T::MenuMusic, &T::MenuHeader, &T::DrovalinkUrl, &T::MenuStyle,
         &T::Medals, &T::SoloPlaylist, &T::SoloCampaignFolder, &T::SoloMode, &T::NetPlaylist, &T::NetMode,
         &T::SplitScreenPlaylist, &T::SplitScreenMode, &T::MapType, &T::MusicFolder, &T::Mod, &T::GameplayFeatures);
}

// Writes the descriptor. The files that it lists stay, also missing ones, because its author may have listed them by
// hand. Files that were added in the editor are appended.
SResult CGameEditorPacks::UpdateTitleDescription()
{
    if (!GetIsTitlePack()) return { u"The pack is no title" };
    SDrovaTitleDesc inFile;
    STitlePackItems items;
    CFastString error;
    const bool isRead = ReadTitleDescXml(*m_DescriptorFile, &inFile, &error, &items);
    if (isRead) MergeChanges(&m_Contents.Desc, m_Stored.Desc, inFile);
    for (const CPackContents::SEntry& entry : m_Contents.Extra.Get())
        if (CFastStringInt path; !(isRead && m_Stored.Extra.Holds(*entry.File)) &&
                                 entry.File->GetRelativePath(*CSystemEngine::s_Instance->GetUserFolder(), &path) &&
                                 std::ranges::find(items.Files, path, &STitlePackItem::Path) == items.Files.end())
            items.Files.push_back({ path, entry.IsSeenWithoutPack, !entry.IsVisible });
    SResult written = WriteTitleDescXml(*m_DescriptorFile, m_Contents.Desc, items.Files);
    if (written) m_Stored = { m_Contents.Desc, m_Contents.Extra };
    return written;
}

// Updates the descriptor and reads it again, because it may name other files by now, and because files that it names
// may have been created since.
void CGameEditorPacks::UpdateAndReloadDescription()
{
    if (!UpdateTitleDescription()) return;
    m_Contents.Extra.Clear();
    LoadTitleDescription(*CMwNodRef<CSystemFid>(m_DescriptorFile));
}

constexpr size_t kLongestTitleName = 40; // the dialog for the name accepts no more characters

// Returns the name for a title's id: the first 40 characters of `typedName`, made fit for a file name. "_" replaces "@"
// and all characters that are not ASCII, because all computers have ASCII, whatever language the player writes in. "_"
// also replaces a "#" at the beginning, because such an id would be read as a number.
static CFastString MakeTitleName(std::u16string_view typedName)
{
    CFastString name;
    for (const char16_t c : PathSanitize(typedName, 0)) name += c > 127 || c == u'@' ? '_' : char(c);
    if (name.starts_with('#')) name[0] = '_';
    return name.substr(0, kLongestTitleName);
}

// Returns the ids that a title of this name can have: one for each login that the player has had.
static std::vector<CFastString> ListTitleIds(const CGameCtnApp& app, const CFastString& name)
{
    std::vector<CFastString> ids = { name + '@' + GetAuthorIdentity(app).Login };
    if (CGamePlayerProfile* const profile = app.Game.Profile.Get())
        for (const CFastString& login : profile->EnsureAccountSettings().GetOwnLogins())
            ids.push_back(name + '@' + login);
    return ids;
}

static bool IsTitleBegun(const CFastString& id)
{
    const CSystemFid* const file = UserFolders().FindFid(kPacksFolder, PathSanitize(FromUtf8(id), 0) + kDescriptorFile);
    return file && file->Exists();
}

// Returns a name for a new title. Adds a number if another title has the wanted name.
CFastString CGameEditorPacks::FindFreeTitleName(std::u16string_view typedName) const
{
    const CFastString wanted = MakeTitleName(typedName);
    CFastString name = wanted;
    for (u32 number = 2; !IsTitleNameFree(name, typedName); ++number) {
        const CFastString end = std::to_string(number);
        name = wanted.substr(0, kLongestTitleName - end.size()) + end;
    }
    return name;
}

// Returns whether a title can get the name `name`. Returns false if the user has published a title of this name, or has
// begun another one. A begun title counts as the same if its displayed name is `typedName` or the name of this pack.
bool CGameEditorPacks::IsTitleNameFree(const CFastString& name, std::u16string_view typedName) const
{
    const CFastStringInt names[] = { StripStyleCodes(m_Contents.Desc.Name), CFastStringInt(typedName) };
    return std::ranges::none_of(ListTitleIds(*m_App, name), [&](const CFastString& id) {
        SDrovaTitleDesc begun;
        CFastString error;
        const bool isOther = IsTitleBegun(id) && ReadTitleDescXml(*GetDescriptorFile(CMwId(id)), &begun, &error) &&
                             std::ranges::find(names, StripStyleCodes(begun.Name)) == std::end(names);
        return isOther || std::ranges::find(m_Existing, id, &SExistingPack::TitleId) != m_Existing.end();
    });
}

void CGameEditorPacks::PackInfo_EditTitle()
{
    if (!GetIsTitlePack()) {
        const CFastString name = FindFreeTitleName(StripStyleCodes(m_Contents.Desc.Name));
        m_Question.emplace(*m_Dialogs,
                           m_Dialogs->DoAskString({ .Message = Translated(u"Enter the title id"),
                                                    .Text = Widen(name),
                                                    .OnOk = { *this, &CGameEditorPacks::PackInfo_EditTitle_OnOk } }));
        return;
    }
    UpdateAndReloadDescription();
    ShowFrames({ "FramePackInfo", "FrameDrovaSphereTitle" });
}

// Returns the id under which the player has begun this title, perhaps with a former login. If the player has not begun
// the title, returns an id with the current login.
static CMwId ChooseTitleId(const CGameCtnApp& app, const CFastString& name)
{
    const std::vector<CFastString> ids = ListTitleIds(app, name);
    const auto begun = std::ranges::find_if(ids, IsTitleBegun);
    return CMwId(begun == ids.end() ? ids[0] : *begun);
}

void CGameEditorPacks::PackInfo_EditTitle_OnOk()
{
    if (!IsLongEnough(m_Dialogs->String, 2)) return;
    const CFastString name = MakeTitleName(m_Dialogs->String);
    // If MakeTitleName had to change the typed name, the result may be the name of another title. FindFreeTitleName
    // then adds a number.
    const bool isExact = Widen(name) == m_Dialogs->String;
    const CMwId id = ChooseTitleId(*m_App, isExact ? name : FindFreeTitleName(m_Dialogs->String));
    // A title that was begun keeps its id, even if the player types other capitals now.
    const CSystemFid* const file = GetDescriptorFile(id);
    const CFastString begun = file ? ToUtf8(file->Folder->DirName) : "";
    SetTitleById(EqualsNoCase(begun, id.GetText()) ? CMwId(begun) : id);
    PackInfo_EditTitle();
}

// Changes the title on which the edited one is based: to the next known title, or after the last one, to none.
void CGameEditorPacks::Title_ChooseBaseTitle()
{
    CMwId& base = m_Contents.Desc.BaseId;
    const auto& titles = m_App->DrovaTitles;
    auto title = std::ranges::find(titles, base, [](const FTitle& each) { return each->Id; });
    title = title == titles.end() ? titles.begin() : title + 1;
    if (title != titles.end() && (*title)->Id == m_Contents.Desc.Id) ++title;
    base = title == titles.end() ? CMwId() : (*title)->Id;
    ShowBaseTitle();
}

void CGameEditorPacks::ShowBaseTitle()
{
    const auto& titles = m_App->DrovaTitles;
    const CMwId base = m_Contents.Desc.BaseId;
    const auto title = std::ranges::find(titles, base, [](const FTitle& each) { return each->Id; });
    const bool isNone = !base.IsAssigned() || title == titles.end();
    Title_BaseTitle = isNone ? Translated(u"|Title|None") : (*title)->Name;
}

void CGameEditorPacks::Title_OnOpenInExplorer()
{
    if (!GetIsTitlePack() || !m_DescriptorFile->Folder) return;
    CGameSystemOverlay* const overlay = m_App->SystemOverlay.Get();
    if (overlay && overlay->IsFullScreen()) overlay->GoWindowed();
    ShellShowInExplorer(m_DescriptorFile->Folder->GetFullDirName());
}

CGameEditorPacks::FTitle CGameEditorPacks::MakeTitle() const
{
    const FTitle title = new CGameDrovaTitle;
    title->SetupFromDesc(m_Contents.Desc, {}, m_DescriptorFile ? m_DescriptorFile->Folder : nullptr,
                         m_App->DrovaTitles);
    return title;
}

CMwRoutine CGameEditorPacks::Preview()
{
    const FTitle title = MakeTitle();
    const CMwNodRef<CGameMenuScene> scene = new CGameMenuScene({ .Viewport = m_App->Viewport });
    scene->LoadScene(nullptr);
    scene->SetupCamera({ -1, -1, 1, 1 });
    const struct {
        const CMwNodRef<CGameSkinnedNod>& Model;
        GmVec3 Place;
    } models[] = { { title->SkinnedBoxCase, { -0.5f, 0.45f, 0 } }, { title->SkinnedLogosStyle, { -0.5f, -0.2f, 0 } } };
    for (const auto& [model, place] : models)
        if (const CMwNodRef<CPlugSolid> solid = model ? model->LoadSolidInstance() : nullptr) {
            const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
            mobil->OnCreate();
            mobil->SetSolid(solid.Get());
            GmIso4 location;
            location.Transl = place;
            scene->GetScene()->AddObject(*mobil, { location });
        }
    ShowFrames({});
    co_await ShowMessage(m_Dialogs, title->Name);
    ShowFrames({ "FramePackInfo", "FrameDrovaSphereTitle" });
}

// Choosing the files and folders that the descriptor names.

void CGameEditorPacks::AskForPath(FPath field, s32 folderKind, u32 classId)
{
    m_PathField = field;
    const CGameDialogs::SFiles files{ .Kind = folderKind, .ClassId = classId };
    if (field == &SDrovaTitleDesc::MusicFolder || field == &SDrovaTitleDesc::SoloCampaignFolder)
        m_Question.emplace(*m_Dialogs, m_Dialogs->DoDialogChooseFolder(
                                           files, { .Message = Translated(u"Select folder"),
                                                    .OnValidate = { *this, &Self::OpenDialogChooseFolder_Yes } }));
    else
        m_Question.emplace(
            *m_Dialogs, m_Dialogs->DoDialogOpen(files, { .Message = Translated(u"Select file"),
                                                         .OnValidate = { *this, &Self::OpenDialogChooseName_Yes } }));
}

void CGameEditorPacks::OpenDialogChooseName_Yes()
{
    if (m_PathField) m_Contents.Desc.*m_PathField = m_Dialogs->GetChosenFolder() + m_Dialogs->GetChosenName();
}

void CGameEditorPacks::OpenDialogChooseFolder_Yes()
{
    if (m_PathField) m_Contents.Desc.*m_PathField = m_Dialogs->GetChosenFolder();
}
