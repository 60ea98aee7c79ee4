/*
 * Saves and loads the race of one player through a table of numbered chunks, and shows that race
 * in a scene. Loading fills `Driver`, `Result` and `Events` from whichever chunks the file has,
 * and `OnArchiveRead` then completes what older layouts leave out, so it has to run after the last
 * chunk. Chunks marked `kReadOnly` take in old layouts; what is kept of them goes out again
 * through the `kSaved` ones. To show a ghost, `CreateSceneGhost` makes its mobil, `AddToScene`
 * replays the samples on it, and `RemoveFromScene`, which the destructor also calls, takes it out
 * again.
 */
#include "game/replays/race_ghost.h"

#include "core/chunk_rows.h"
#include "core/compress.h"
#include "game/content_uid.h"
#include "game/players/player.h"
#include "game/replays/old_records.h"
#include "game/replays/scene_ghosts.h"
#include "game/scene/game_scene.h"
#include "platform/environment.h"
#include "scene/scene3d.h"
#include "scene/vehicles/vehicle.h"
#include "system/crypto/digest.h"
#include "system/engine.h"
#include "system/file.h"
#include "system/machine/system_info.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>

// The `GhostFormat` of a loaded ghost whose file has no chunk 0x014. A ghost made in memory has
// `kCurrentFormat` instead.
constexpr u32 kFormatBeforeFormats = 6;

// The order in the file is not that of the struct: B, the text if there is one, A, C, and then the
// data. Changing it would make existing files unreadable.
static void DoRecords(CClassicArchive& archive, std::vector<SGhostRecord>& records, bool haveText)
{
    // The second argument is the least size of one record in the file: B, A, C and the count of
    // `Data` make 16 bytes, and the length of a text makes it 20.
    archive.DoCount(&records, (haveText ? 5 : 4) * sizeof(u32));
    for (SGhostRecord& record : records) {
        DoFields(archive, record.B);
        if (haveText) DoFields(archive, record.Text);
        DoFields(archive, record.A, record.C);
        archive.DoArray(&record.Data);
    }
}

// clang-format off
MW_CLASS_TABLE(CGameCtnGhost) = {
    .ClassId = 0x03092000,
    .Factory = MwNew<CGameCtnGhost>,
    .Members = {
        METHOD(StartRecord, "Player", "StartTime"),
        METHOD(StopRecord),
        FIELD_AS(VehicleName, Driver.Vehicle.Id),
        FIELD_AS(VehicleAuthor, Driver.Vehicle.Author),
        FIELD_AS(VehicleCollection, Driver.Vehicle.Collection),
        FIELD_AS(EventsDuration, Events.Duration),
        FIELD_AS(GhostLogin, Driver.Login),
        FIELD_AS(GhostNickname, Driver.Nickname),
        FIELD_AS(GhostAvatarName, Driver.AvatarName),
        VALUE(GmColor, LightTrailColor, GET(GetLightTrailColor), SET(SetLightTrailColor)),
        FIELD_AS(PlayerMobilId, Driver.MobilId),
        FIELD_AS(RaceTime, Result.RaceTime),
        FIELD_AS(NbRespawns, Result.NbRespawns),
        FIELD_AS(StuntsScore, Result.StuntsScore),
        FIELD_AS(Validate_Version, Events.Version),
        FIELD_AS(Validate_RaceSettings, Events.RaceSettings),
        VALUE(u32, Validate_ExeChecksum, GET(GetExeChecksum), SET(SetExeChecksum)),
        FIELD_AS(Validate_OsKind, Events.OsKind),
        FIELD_AS(Validate_CpuKind, Events.CpuKind),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(u32())},
        {0x001, kReadOnly, STORES(u32())},
        {0x002, kReadOnly, RUNS(DoFields(archive, it.Driver.Vehicle), it.ReadSkin(archive, false))},
        {0x003, kReadOnly, RUNS(DoFields(archive, it.Driver.Vehicle), it.ReadSkin(archive, false), DoFields(archive, it.Driver.Nickname))},
        {0x004, kReadOnly | kSkippable, RUNS(it.ArchiveCheckpointTimes(archive))},
        {0x005, kSaved | kSkippable, STORES(it.Result.RaceTime)},
        {0x006, kReadOnly, RUNS(DoFields(archive, it.Driver.Vehicle), it.ReadSkin(archive, false), DoFields(archive, u32(), it.Driver.Nickname))},
        {0x007, kReadOnly, STORES(it.Driver.LightTrailColor)},
        {0x008, kSaved | kSkippable, STORES(it.Result.NbRespawns)},
        {0x009, kSaved | kSkippable, STORES(it.Driver.LightTrailColor)},
        {0x00A, kSaved | kSkippable, [](Self& it, CClassicArchive& archive) {
            DoFields(archive, it.Result.StuntsScore);
            // A file may hold `kNone` for a missing score. It becomes 0 in memory, so the next
            // save writes 0.
            if (!archive.IsWriting && it.Result.StuntsScore == kNone) it.Result.StuntsScore = 0;
        }},
        {0x00B, kSaved | kSkippable, RUNS(it.ArchiveCheckpointTimes(archive))},
        {0x00C, kSaved, STORES(u32())},
        {0x00D, kReadOnly, RUNS(DoFields(archive, it.Driver.Vehicle), it.ReadSkin(archive, true), DoFields(archive, it.Driver.Nickname))},
        {0x00E, kSaved, STORES(it.GhostUid)},
        {0x00F, kSaved, STORES(it.Driver.Login)},
        {0x010, kSaved, STORES(it.GhostTag)},
        {0x011, kReadOnly, RUNS(it.Events.Archive(archive, SGhostInputEvents::kWithoutExtra))},
        {0x012, kReadOnly, STORES(u32(), std::array<u8, 16>())},
        {0x013, kSaved | kSkippable, STORES(it.RecordStartCounter, it.RecordStopCounter)},
        {0x014, kSaved | kSkippable, RUNS(DoFields(archive, it.GhostFormat); it.HasGhostFormat = true)},
        {0x015, kSaved, STORES(it.Driver.MobilId)},
        {0x016, kReadOnly | kSkippable, RUNS(it.ReadSkin(archive, true), DoFields(archive, it.Driver.Nickname, it.Driver.AvatarName))},
        {0x017, kSaved | kSkippable, RUNS(it.ArchiveSkins(archive), DoFields(archive, it.Driver.Nickname, it.Driver.AvatarName))},
        {0x018, kSaved, STORES(it.Driver.Vehicle)},
        {0x019, kSaved, RUNS(it.Events.Archive(archive, SGhostInputEvents::kCurrent))},
        {0x01A, kSaved | kSkippable, STORES(u32(it.Result.CheckpointTimes.size()))},
        {0x01B, kSaved | kSkippable, STORES(it.Result)},
        {0x01C, kSaved, RUNS(it.ArchiveUid256(archive))},
        {0x01D, kSaved | kSkippable, VERSIONED(2, version < 2 ? SkipOldRecords(archive, 36) : DoRecords(archive, it.AuxRecords, false))},
        {0x01E, kSaved | kSkippable, VERSIONED(1, DoRecords(archive, it.AuxTextRecords, true))},
        {0x01F, kSaved | kSkippable, VERSIONED(1, DoFields(archive, it.ExtraBlock.A), archive.DoArray(&it.ExtraBlock.Data))},
        {0x020, kSaved | kSkippable, STORES(it.GhostKind)},
    },
};
// clang-format on

void SGhostDriver::SetSkin(CSystemPackDesc* vehicleSkin)
{
    // A new vehicle skin replaces the first entry alone; the skins after it stay.
    if (!vehicleSkin)
        Skins.clear();
    else if (Skins.empty())
        Skins.emplace_back(vehicleSkin);
    else
        Skins[0] = vehicleSkin;
}

CFastStringInt SGhostDriver::GetSkinName() const
{
    // For a skin named Skins\Blue1.zip this gives Blue1. The first entry must not be null.
    return Skins.empty() ? CFastStringInt() : PathGetFileNameNoExt(Skins[0]->Name);
}

// A new ghost describes the running program. Loading or `CopyFrom` replaces these values.
SGhostInputEvents::SGhostInputEvents() : Version("?" + CSystemEngine::s_Version), OsKind(GetSystemInfo().OsKind) {}

// Returns the checksum of this program, and computes it only at the first call.
static u32 GetProgramChecksum()
{
    // The result is kept even if the file could not be opened or read: the checksum is then 0
    // until the program ends, with no second attempt.
    static const u32 s_Checksum = [] {
        CSystemFile file(GetHostProgramPath(), CSystemFile::Reads);
        u32 checksum = 0;
        return file.IsOpen() && ComputeCrc32OfStream(file, file.GetSize(), &checksum) ? checksum : 0;
    }();
    return s_Checksum;
}

// A stored 0 counts as a checksum. Only an empty optional falls back to this program.
u32 SGhostInputEvents::GetExeChecksum() const { return ExeChecksum ? *ExeChecksum : GetProgramChecksum(); }

void SGhostInputEvents::ArchiveProgram(CClassicArchive& archive)
{
    u32 checksum = archive.IsWriting ? GetExeChecksum() : 0;
    DoFields(archive, Version, checksum, OsKind, CpuKind, RaceSettings);
    // This runs in writing, too. A ghost that had no checksum thus has this program's from its
    // first save on, as long as it has events.
    ExeChecksum = checksum;
}

void SGhostInputEvents::Archive(CClassicArchive& archive, EForm form)
{
    DoFields(archive, Duration);
    // A duration of 0 ends the data right here, in reading as in writing. The other members then
    // keep the values they had, so `Version` and `OsKind` still describe this program in a newly
    // made ghost.
    if (Duration == 0) return;
    DoFields(archive, Store);
    ArchiveProgram(archive);
    // Chunk 0x011 ends before this field, and chunk 0x019 has it. Reading it for the old form
    // would take the first word of the next chunk.
    if (form >= kCurrent) DoFields(archive, Extra);
}

void SGhostInputEvents::Clear()
{
    // The description of the program stays. With a duration of 0, `Archive` does not write it
    // anyway.
    Duration = 0;
    Store.Clear();
}

void SGhostInputEvents::CopyFrom(const SGhostInputEvents& other)
{
    Duration = other.Duration;
    Store.CopyFrom(other.Store);
    Version = other.Version;
    ExeChecksum = other.ExeChecksum;
    OsKind = other.OsKind;
    CpuKind = other.CpuKind;
    RaceSettings = other.RaceSettings;
}

CGameCtnGhost::~CGameCtnGhost() { RemoveFromScene(); }

void CGameCtnGhost::OnArchiveRead()
{
    CFastBuffer<u32>& checkpoints = Result.CheckpointTimes;
    const u32 finish = Result.RaceTime;
    // The finish counts as the last checkpoint. Times of 10000 and 20000 with a race time of 45230
    // become three entries, while a list that already ends in 45230 stays as it is. This waits
    // until the whole file is read, because the race time in chunk 0x005 comes after the times in
    // chunk 0x004. Neither `kNone` nor 0 is a finish.
    if (finish != kNone && finish != 0 && (checkpoints.empty() || checkpoints.back() != finish))
        checkpoints.push_back(finish);
    if (!HasGhostFormat) GhostFormat = kFormatBeforeFormats;

    // This must come before the next line: a login that is only made up from the nickname does not
    // become a `MobilId`.
    if (!Driver.MobilId.IsAssigned() && !Driver.Login.empty()) Driver.MobilId = CMwId(Driver.Login);
    if (Driver.Login.empty()) Driver.Login = ToLatin1(Driver.Nickname);
    constexpr struct {
        std::u16string_view Nickname;
        const char* Login;
    } kMedals[] = {
        { u"None", "*None*" },
        { u"Finished", "*Finished*" },
        { u"Bronze Medal", "*BronzeMedal*" },
        { u"Silver Medal", "*SilverMedal*" },
        { u"Gold Medal", "*GoldMedal*" },
        { u"Author Medal", "*AuthorMedal*" },
    };
    // The nickname must match exactly, including case. A match replaces even a login that was in
    // the file, but leaves `MobilId` alone.
    for (const auto& [nickname, login] : kMedals)
        if (Driver.Nickname == nickname) Driver.Login = login;
}

// Reads a reference to a skin from a file in which references had no version yet.
void CGameCtnGhost::ReadSkin(CClassicArchive& archive, bool hasChecksum)
{
    CFastStringInt name;
    DoFields(archive, name);
    // an old kind of checksum, by which no contents can be found today
    if (hasChecksum) DoFields(archive, std::array<u8, 16>());
    // The checksum follows even an empty name, so returning any earlier would leave the archive in
    // the middle of this field.
    if (name.empty()) return;
    CClassicBufferMemory reference;
    CClassicArchive writer(reference, CClassicArchive::Writes);
    // Rebuilds the reference in memory as one of version 0, which is a version byte and then the
    // name, so that `ArchivePackDescRef` can read it like any other.
    DoFields(writer, u8(0), name);
    reference.SetPosition(0);
    CClassicArchive reader(reference, CClassicArchive::Reads);
    CMwNodRef<CSystemPackDesc> skin;
    CSystemPackManager::ArchivePackDescRef(reader, &skin, false);
    // `SetSkin` would remove all skins if it were given null.
    if (skin) Driver.SetSkin(skin.Get());
}

void CGameCtnGhost::ArchiveSkins(CClassicArchive& archive)
{
    std::vector<CMwNodRef<CSystemPackDesc>> skins;
    if (archive.IsWriting) skins = Driver.Skins;
    archive.DoCount(&skins, 5);
    // Reading goes through each reference in the file, even past `kMaxSkins`, because the nickname
    // comes right after the last one. Of seven references, a ghost without skins keeps the first
    // five.
    for (auto& skin : skins) {
        CSystemPackManager::ArchivePackDescRef(archive, &skin, false);
        if (!archive.IsWriting && skin && Driver.Skins.size() < SGhostDriver::kMaxSkins) Driver.Skins.push_back(skin);
    }
}

// Beside each time, files hold a value that is no longer used.
void CGameCtnGhost::ArchiveCheckpointTimes(CClassicArchive& archive)
{
    archive.DoCount(&Result.CheckpointTimes, 2 * sizeof(u32));
    for (u32& time : Result.CheckpointTimes) DoFields(archive, time, u32());
    // `OnArchiveRead` looks only at the last time to find out whether the finish is there, so the
    // times have to ascend.
    std::ranges::sort(Result.CheckpointTimes);
}

// A ghost keeps the id that it has read from a file. A ghost without such an id is saved with a new one each time.
void CGameCtnGhost::ArchiveUid256(CClassicArchive& archive)
{
    std::array<u8, 32> uid = {};
    if (m_Uid256)
        uid = *m_Uid256;
    else if (archive.IsWriting)
        RandomBytes(uid);
    DoFields(archive, uid);
    if (!archive.IsWriting) m_Uid256 = uid;
}

void CGameCtnGhost::StartRecord(CGamePlayer* player, u32 startTime)
{
    // Without a player or a mobil nothing is recorded, but the old result is still dropped.
    if (player && player->Mobil) StartRecording(player->Mobil->SceneMobil.Get(), startTime);
    Result.Reset();
}

void CGameCtnGhost::ComputeGhostUid() { GhostUid = CreateContentUid(*this); }

void CGameCtnGhost::CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const
{
    files.insert(files.end(), Driver.Skins.begin(), Driver.Skins.end());
}

CMwNodRef<CGameCtnGhost> CGameCtnGhost::CloneForScene() const
{
    const CMwNodRef<CGameCtnGhost> clone = new CGameCtnGhost;
    clone->ShareSamples(*this);
    clone->Driver = Driver;
    return clone;
}

void CGameCtnGhost::CreateSceneGhost(s32 usage, CGameScene& gameScene)
{
    const CMwNodRef<CSceneMobil> mobil = g_SceneGhostServices.CreateMobil(
        { Driver.Vehicle, Driver.Skins, usage, Driver.MobilId, Driver.LightTrailColor }, gameScene);
    // `SceneGhost` then stays as it was. If it is null, `AddToScene` still starts the replay, only
    // without a mobil, and `RemoveFromScene` merely stops it.
    if (!mobil) return;
    SceneGhost = new CGameMobil;
    SceneGhost->SceneMobil = mobil;
    m_GameScene = &gameScene;
}

void CGameCtnGhost::AddToScene(s32 startTime)
{
    StartReplay(SceneGhost ? SceneGhost->SceneMobil.Get() : nullptr, startTime);
    if (SceneGhost && m_GameScene) m_GameScene->AddGameMobil(*SceneGhost, {});
}

void CGameCtnGhost::RemoveFromScene()
{
    // The replay stops first, and even if there is no mobil. `SceneGhost` stays set afterwards, so
    // `AddToScene` can show the same mobil again.
    StopReplay();
    if (!SceneGhost) return;
    if (m_GameScene) return m_GameScene->RemoveGameMobil(*SceneGhost);
    // the CGameScene is gone, but its scene may still exist and show the mobil
    SceneGhost->SceneMobil->RemoveFromScene();
}

void CGameCtnGhost::SetLightTrailColor(const GmColor& color)
{
    Driver.LightTrailColor = color;
    // The cast gives null if there is no mobil or if it is not a vehicle. The colour is in
    // `Driver` by then, and a mobil created later gets it from there.
    auto* const vehicle = NodAs<CSceneVehicle>(SceneGhost ? SceneGhost->SceneMobil.Get() : nullptr);
    if (vehicle) vehicle->VisParams.TrailColour = color;
}
