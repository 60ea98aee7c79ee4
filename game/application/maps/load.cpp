#include "game/application/maps/load.h"

#include "core/class_registry.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/checks.h"
#include "game/application/translated.h"
#include "game/map/document/challenge.h"
#include "game/map/document/challenge_header.h"
#include "game/map/lists/challenge_info.h"
#include "game/menus/dialog_answers.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "plug/container/file_pack.h"
#include "system/packs/pack_manager.h"
#include "system/read_header_chunk.h"

namespace {

CFastStringInt GetMapVersionName(u32 family)
{
    constexpr u32 kFirstOther = 10000;
    if (family == 0 || family == kFirstOther - 1) return u"Unknown";
    return Widen(family < kFirstOther ? Format("SKc.%u", family) : Format("QORc.%u", family - kFirstOther + 1));
}

// Returns an error if this program does not understand the map's version, else an empty text. Files without a version
// are accepted.
CFastStringInt CheckMapVersion(CSystemFid& file)
{
    u32 family = kNewestMapFamily;
    ReadHeaderChunk(file, ClassIdOf<CGameCtnChallenge> | 0x004, family);
    if (family >= 1 && family <= kNewestMapFamily) return {};
    return FormatArgs(Translated(u"Map version %1\nis not compatible with the current\ngame version %2."),
                      { GetMapVersionName(family), GetMapVersionName(kNewestMapFamily) });
}

// Loads the map from its file, even if an older state of it is still in use.
SMwNodResult<CGameCtnChallenge> LoadAnew(CSystemFid& file)
{
    const CSystemFidParameters::CPush none;
    // As long as `files` exists, the names of files in the map, such as that of a sign's picture, lead to the files
    // that its author has meant.
    const CAuthorFiles files = UseFilesOfMapAuthor(file);
    const CMwNodRef<CMwNod> inUse = file.GetNod(CSystemFidParameters::GetCurrent());
    while (CMwNod* former = file.GetNod(CSystemFidParameters::GetCurrent())) former->Fid->UnlinkNod();
    auto map = LoadNodRefFromFid<CGameCtnChallenge>(file);
    // If loading fails, the file keeps the map that was loaded from it before, so that this map can still be saved
    // there.
    if (!map && inUse) file.AttachNod(*inUse);
    return map;
}

// Maps for the simple editor have a stock, which says how many blocks of each kind the user may place. Empties the
// stock if the map is loaded for another use. A map without a stock is not edited with the simple editor.
void ReleaseUnusedStock(CGameCtnApp& app, CGameCtnChallenge& map)
{
    if (!map.BlockStock) app.IsEditorSimple = map.CreatedWithEditorSimple = false;
    if (map.CreatedWithEditorSimple && !app.IsEditorSimple) map.ReleaseBlockStock();
}

} // namespace

SSha256 ComputeFileDigest(const CSystemFid& file)
{
    SSha256 digest = {};
    const std::unique_ptr<CClassicBuffer> content = file.OpenForReading();
    return content && Sha256OfStream(*content, &digest) ? digest : SSha256();
}

SLoadedChallenge LoadChallengeQuietly(CGameCtnApp& app, CSystemFid* file)
{
    constexpr const char16_t* kFailed = u"Could not load map!";
    if (!file) return { nullptr, Translated(kFailed) };
    const u32 classId = file->GetContentClassId();
    // A file whose class cannot be read is loaded all the same: this fails, and tells why.
    if (classId != 0xFFFFFFFF && !IsClassIdKindOf(classId, ClassIdOf<CGameCtnChallenge>))
        return { nullptr, Translated(u"This file is not a map!") };
    if (const CFastStringInt error = CheckMapVersion(*file); !error.empty()) return { nullptr, error };
    const SMwNodResult<CGameCtnChallenge> map = LoadAnew(*file);
    if (!map) return { nullptr, Translated(kFailed, map.Why) };
    map->FileDigest = ComputeFileDigest(*file);
    map->UpdateMapInfo();
    ReleaseUnusedStock(app, *map);
    const CFastStringInt missing = CheckChallengeContent(app, *map);
    return { map, missing.empty() ? missing : Translated(kFailed) + missing };
}

CMwRoutineOf<CMwNodRef<CGameCtnChallenge>> LoadChallenge(CGameCtnApp& app, CMwNodRef<CSystemFid> file)
{
    const SLoadedChallenge loaded = LoadChallengeQuietly(app, file.Get());
    const CMwNodRef<CGameDialogs> dialogs = app.BasicDialogs;
    if (loaded.ErrorOrMissingContent.empty()) {
        dialogs->HideDialogs();
        co_return loaded.Map;
    }
    if (!loaded.Map || app.Game.IsDedicatedServer) {
        co_await ShowMessage(dialogs, loaded.ErrorOrMissingContent);
        co_return nullptr;
    }
    const bool isTaken = co_await AskYesNo(
        dialogs, { .Message = loaded.ErrorOrMissingContent, .Yes = u"$i$922Load anyway (dev build)", .No = u"Cancel" });
    co_return isTaken ? loaded.Map : nullptr;
}

CMwNodRef<CGameCtnChallenge> CreateNewChallenge(const CGameCtnApp& app, CMwId collection)
{
    const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
    map->OnCreate();
    map->InitNewMap(collection, {}, app.NewChallengeParameters().Get());
    map->TitleId = app.GetCurrentTitleId();
    map->SetAuthorInfo(GetAuthorIdentity(app));
    return map;
}

void TurnIntoNewChallenge(const CGameCtnApp& app, CGameCtnChallenge& map)
{
    if (map.Fid) map.Fid->UnlinkNod();
    map.MapInfo = nullptr;
    map.Kind = EMapKind::InProgress;
    map.Identifier.Id = {};
    map.MapName = Translated(u"|Map|Unnamed");
    map.TitleId = app.GetCurrentTitleId();
    map.SetAuthorInfo(GetAuthorIdentity(app));
    map.HashedPassword = {}; // the map now belongs to this player, who may not know its old password
    if (!map.ChallengeParameters) map.ChallengeParameters = app.NewChallengeParameters();
    ClearValidation(map);
}

SGameCtnAuthorInfo GetAuthorIdentity(const CGameCtnApp& app)
{
    const CGamePlayerProfile* const profile = app.Game.Profile.Get();
    if (!profile || !profile->AccountSettings) return {};
    const auto [login, nickName, zone] = profile->AccountSettings->GetAuthorIdentity();
    return { login, nickName, zone, {} };
}

static bool IsOwnLogin(const SCurrentGame& game, std::string_view login)
{
    const CGamePlayerProfile* const profile = game.Profile.Get();
    return profile && profile->AccountSettings && profile->AccountSettings->IsOwnLogin(login);
}
bool IsOwnLogin(const CGameCtnApp& app, std::string_view login) { return IsOwnLogin(app.Game, login); }

CAuthorFiles UseFilesOfMapAuthor(CSystemFid& map)
{
    const CFastString author = ReadVersionedHeaderChunk<SGameCtnAuthorInfo>(map, 0x03043008, 1).Login;
    const auto pack = map.HasBytesElsewhere() ? LoadNodRefFromFid<CPlugFilePack>(map.GetFidOnDisk()) : nullptr;
    const bool isByOwner = pack ? author == pack->Header.AuthorLogin : IsOwnLogin(CurrentGame(), author);
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    // A map in a pack uses the present versions of its files, not those that it was made with.
    const bool isAlone = packs && !map.HasBytesElsewhere();
    return { &map, !author.empty() && isByOwner && (pack || !map.HasBytesElsewhere()),
             isAlone ? packs->FindFilesUsedBy(map, isByOwner) : CAuthorFiles::FContents() };
}

void SetNewIdentity(const CGameCtnApp& app, CGameCtnChallenge& map)
{
    map.TitleId = app.GetCurrentTitleId();
    map.SetAuthorInfo(GetAuthorIdentity(app));
    map.CreateUid();
}
