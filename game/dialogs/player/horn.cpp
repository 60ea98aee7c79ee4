/*
 * Lets the player pick a horn for all vehicles, hear it in the file dialog, and store it in the
 * profile. MenuProfile_AskGeneralHorn asks whether a general horn is wanted and hands over to
 * MenuProfile_ChooseHorn, which opens the file dialog with SHornPreview as the listener for picks.
 * The preview and the final check both go through LoadHorn and IsHorn, so a file that sounds in
 * the preview is also one that passes the check.
 */
#include "game/dialogs/player/horn.h"

#include "audio/port.h"
#include "game/application/translated.h"
#include "game/menus/dialog_answers.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/profile.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "plug/container/file_pack.h"
#include "plug/container/file_zip.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound.h"
#include "system/archive_nod.h"
#include "system/packs/pack_desc.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>

// Recognises the images of a vehicle skin by name, ignoring case and extension: both "Diffuse.dds"
// and "diffuse.png" count.
static bool IsPartOfSkin(const CSystemFid* file)
{
    constexpr std::u16string_view kParts[] = { u"Diffuse",      u"Details",    u"ProjShad", u"Illum",   u"DiffuseDirty",
                                               u"DetailsDirty", u"PilotDirty", u"Player",   u"Player_1" };
    return std::ranges::any_of(
        kParts, [&](std::u16string_view part) { return EqualsNoCase(PathGetFileNameNoExt(file->FileName), part); });
}

// Returns the sound called "Horn" in the pack that the file belongs to, or null if there is none
// or the pack is a skin.
static CMwNodRef<CPlugFileSnd> LoadHorn(CSystemFid& file)
{
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    CSystemPackDesc& desc = packs.GetPackDescForFid(file);
    CSystemFid* const sound = packs.ResolveFidFromNames(&desc, "*Horn", ClassIdOf<CPlugFileSnd>, false).Fid;
    CSystemFids* const archive = desc.GetContainerFolder().Folder;
    // A skin can bring a horn of its own. Without this test such an archive would pass as a horn.
    // One matching file name is enough to rule it out.
    const bool isSkin = archive && std::ranges::any_of(archive->CollectFids(), IsPartOfSkin);
    return sound && !isSkin ? LoadNodRefFromFid<CPlugFileSnd>(*sound) : nullptr;
}

// Null fails, so callers can pass the result of LoadHorn unchecked. A sound of exactly 10 seconds
// still passes, and stereo never does.
static bool IsHorn(const CPlugFileSnd* sound)
{
    constexpr float kLongest = 10; // in seconds: the longest sound that can be a horn
    return sound && sound->Channels == 1 && sound->GetDuration() <= kLongest;
}

bool IsValidHornFile(CSystemFid& file) { return IsHorn(LoadHorn(file).Get()); }

void PlayHorn(const CGameCtnApp& app, CSystemFid& file)
{
    const CMwNodRef<CPlugFileSnd> horn = LoadHorn(file);
    if (!IsHorn(horn.Get()) || !app.AudioPort) return;
    static CMwNodLink<CPlugSound> s_Former; // ends before the next one, so that they can be compared
    if (s_Former) app.AudioPort->DestroyOneShotSounds(true, s_Former.Get());
    const CMwNodRef<CPlugSound> sound = new CPlugSound;
    // Remembered so that the next call can stop this sound and no other.
    s_Former = sound.Get();
    sound->PlugFile = horn;
    sound->Mode = EPlugSoundMode::Static2d;
    // The horn is played flat, without a place in the world, and at the balance of the menu
    // sounds.
    app.AudioPort->PlayOneShot2d(sound.Get(), EAudioBalanceGroup::Menus);
}

// Joins folder and name into a path below the folder of horns. An empty name gives null at once,
// as the path would then only denote the folder.
static CSystemFid* FindChosenFile(const CFastStringInt& folder, const CFastStringInt& name)
{
    const CFastStringInt path = PathCanonical(folder, true) + PathSanitize(name, 0);
    return name.empty() ? nullptr : UserFolders().FindFid(kHornsFolder, path);
}

namespace {

// Plays a horn when the player picks it in the list.
struct SHornPreview : CMwNod {
    explicit SHornPreview(CGameCtnApp& app) : App(&app) {}
    // Runs while the dialog is still open, so it reads the name from the dialog's current text.
    // MenuProfile_ChooseHorn uses GetChosenName after the answer. A pick that leads to no file
    // stays silent.
    void OnPick()
    {
        const CGameDialogs& dialogs = *App->BasicDialogs;
        CSystemFid* const file = FindChosenFile(dialogs.GetChosenFolder(), dialogs.String);
        if (file) PlayHorn(*App, *file);
    }

    const CMwNodLink<CGameCtnApp> App;
};

// AskYesNo returns false both for No and for a closed question. This object notes that No was
// really pressed, so that closing the question does not wipe the chosen horn.
struct SKeepOwnHorns : CMwNod {
    void OnNo() { IsWanted = true; }
    bool IsWanted = false;
};

} // namespace

// Returns the path of the player's horn below the folder of horns, or an empty text if there is no such file.
static CFastStringInt GetOwnHornPath()
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const CFastStringInt name =
        profile ? profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->Horn.Name : CFastStringInt();
    // The stored name is looked up from the roots, while the dialog needs a path below the folder
    // of horns, hence the conversion after it.
    const CSystemFid* const file = name.empty() ? nullptr : UserFolders().FindFid(SSystemStdFolders::kRoots, name);
    CFastStringInt path;
    if (file) UserFolders().GetFidRelativePath(*file, kHornsFolder, &path);
    return path;
}

CMwRoutine MenuProfile_ChooseHorn(CGameCtnApp& app)
{
    const CMwNodRef<CGameDialogs> dialogs = app.BasicDialogs;
    // The dialog calls back into this object, so the coroutine holds it until the answer has come.
    const CMwNodRef<SHornPreview> preview = new SHornPreview(app);
    // A horn may also come packed, so archives are listed next to plain sounds.
    constexpr u32 kArchives[] = { ClassIdOf<CPlugFileZip>, ClassIdOf<CPlugFilePack> };
    const CFastStringInt own = GetOwnHornPath();
    const auto answer = dialogs->DoDialogOpen(
        { .Kind = kHornsFolder, .ClassId = ClassIdOf<CPlugFileSnd>, .FurtherClassIds = kArchives },
        { .Message = Translated(u"Select your horn sound"),
          .Name = PathGetFileName(own),
          .Path = PathGetFolder(own),
          .OnPick = { *preview, &SHornPreview::OnPick } });
    // Any answer but Yes leaves the stored horn untouched.
    if (co_await WaitForAnswer(dialogs, answer) != EDialogAnswer::Yes) co_return;

    CSystemFid* const file = FindChosenFile(dialogs->GetChosenFolder(), dialogs->GetChosenName());
    CGamePlayerProfile* const profile = app.Game.Profile.Get();
    if (file && profile && IsValidHornFile(*file)) {
        const CSystemPackDesc& desc = CSystemPackManager::s_Instance->GetPackDescForFid(*file);
        // The profile keeps the name and checksum of the pack, not the sound itself.
        // GetOwnHornPath finds the file again by this name.
        profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->Horn = { desc.Name, desc.Checksum };
    } else
        co_await ShowMessage(dialogs, u"Invalid horn:\n It must be a mono '.ogg' or '.wav' file and no longer that 10 "
                                      u"seconds.");
}

CMwRoutine MenuProfile_AskGeneralHorn(CGameCtnApp& app)
{
    // Without this frame in the menus the question cannot be put, so nothing is changed.
    if (!app.BasicDialogs->FindDialogFrame("FrameAskYesNo")) co_return;
    const CMwNodRef<SKeepOwnHorns> own = new SKeepOwnHorns;
    const bool isGeneral = co_await AskYesNo(
        app.BasicDialogs, { .Message = Translated(u"You can choose a general horn for all your cars or keep the horns "
                                                  u"specific to each car skin."),
                            .Yes = Translated(u"General horn"),
                            .No = Translated(u"Default horns"),
                            .OnNo = { *own, &SKeepOwnHorns::OnNo } });
    // Read after the wait, since the profile may have changed while the question was open.
    CGamePlayerProfile* const profile = app.Game.Profile.Get();
    if (isGeneral)
        co_await MenuProfile_ChooseHorn(app);
    else if (own->IsWanted && profile)
        profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->Horn = {};
}
