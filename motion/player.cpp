/*
 * Runs a time base and a list of tracks as one unit. Play, Pause and Stop change m_State first and
 * then start or stop the time base and the tracks, which read their value from that shared time
 * base. Reading from a file only sets m_State, so SetSceneObject and then ApplyPlayState must
 * follow before a loaded player moves anything. The scene object and IsPhysics together choose the
 * clock of the time base.
 */
#include "motion/player.h"

#include "core/chunk_rows.h"

#include <algorithm>

using enum EMotionPlayState;

// The flag from the file serves as the count, so true skips one node and false skips none.
static void SkipOptionalNod(CClassicArchive& archive) { DoUnusedNods(archive, ReadField<bool>(archive)); }

// clang-format off
MW_CLASS_TABLE(CMotionPlayer) = {
    .ClassId = 0x08034000,
    .Factory = MwNew<CMotionPlayer>,
    .Members = {
        ACTION(Play),
        ACTION(Pause),
        ACTION(Stop),
        VALUE(bool, IsPlaying, .Access = kRead, GET(IsPlaying)),
        VALUE(CMotionCmdBase*, Base, .Access = kRead, GET(GetTimeBase)),
        VALUE(float, BaseValue, GET(GetBaseValue), SET(IgnoreBaseValue)),
        FIELD(SavePlayState),
        VALUE(CFastArray<CMwNodRef<CMotionTrack>>, Tracks, .Access = kRead | kAdd | kRemove,
              GET(GetTracks), ADD(AppendTrack), SUB(RemoveTrack)),
        FIELD(IsPhysics, SET(SetPhysics)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(SkipOptionalNod(archive))},
        {0x001, kReadOnly, RUNS(SkipOptionalNod(archive); it.Id.Archive(archive))},
        {0x002, kReadOnly, RUNS(DoUnusedNods(archive, 1); it.ArchivePlayer(archive, false))},
        {0x003, kReadOnly, RUNS(it.ArchivePlayer(archive, false))},
        {0x004, kSaved, RUNS(it.ArchivePlayer(archive, true))},
    },
};
// clang-format on

CMotionPlayer::CMotionPlayer() : m_DeferredStop(new CMwCmdFastCall(MwBind<&CMotionPlayer::Stop>(*this)))
{
    m_TimeBase->Player = this;
    m_TimeBase->SelectBuffer(kMomentMotionClocks);
    m_DeferredStop->SelectBuffer(kMomentDeferredStop);
}

// Other code may still hold the time base or a track, so the time base and all tracks are stopped. StopTrack() is not
// called, because it can change the scene object, which may be half destroyed.
CMotionPlayer::~CMotionPlayer()
{
    // This command is bound to the player, so a pending stop must not run once the player is gone.
    m_DeferredStop->Stop();
    m_TimeBase->Stop();
    m_TimeBase->Player = nullptr;
    for (const CMwNodRef<CMotionTrack>& track : m_Tracks) track->DisableCommands();
}

void CMotionPlayer::Play()
{
    if (IsPlaying()) return;
    // ApplyPlayState reads m_State to decide whether the time base starts, so the state is set
    // first.
    m_State = Playing;
    ApplyPlayState();
}

void CMotionPlayer::Pause()
{
    const EMotionPlayState former = std::exchange(m_State, Paused);
    m_TimeBase->Stop();
    // Coming from Stopped, the tracks have to be started to show the value at which the time base
    // stands. Coming from Playing, they are left running.
    if (former == Stopped) ApplyPlayState();
}

void CMotionPlayer::Stop()
{
    // A pending stop is dropped even if the player is already stopped, or it would end a later
    // Play.
    m_DeferredStop->Stop();
    if (std::exchange(m_State, Stopped) == Stopped) return;
    m_TimeBase->Stop();
    for (const CMwNodRef<CMotionTrack>& track : m_Tracks) track->StopTrack();
}

void CMotionPlayer::ApplyPlayState()
{
    if (IsStopped()) return;
    if (IsPlaying()) m_TimeBase->Start();
    for (const CMwNodRef<CMotionTrack>& track : m_Tracks) track->Start();
}

void CMotionPlayer::OnAddedToScene(SMotionScene&)
{
    // If m_State is already Playing, as after loading, Play returns at once, and it is
    // ApplyPlayState that starts the time base.
    if (SavePlayState == Playing) Play();
}

void CMotionPlayer::SetSceneObject(SMotionSceneObject* object)
{
    // An object is kept until it is gone; until then, a call with another one changes nothing.
    if (m_Object) return;
    m_Object = object;
    SelectClock();
    for (const CMwNodRef<CMotionTrack>& track : m_Tracks) track->SetOwner(object);
}

// Mobils follow a clock of the game, so they stand still while the game stands still. Controls are mobils, too, but
// follow the computer's clock.
void CMotionPlayer::SelectClock()
{
    using enum EMwClock;
    // For example, an object without an item gets Computer even if IsPhysics is true. Without an
    // object the clock stays as it was.
    if (m_Object)
        m_TimeBase->SetClock(!m_Object->GetItem() || m_Object->GetNod().IsKindOf(ClassIdOf<CControlBase>) ? Computer
                             : IsPhysics                                                                  ? Physics
                                                                                                          : Game);
}

void CMotionPlayer::SetPhysics(bool isPhysics)
{
    IsPhysics = isPhysics;
    m_TimeBase->SelectBuffer(isPhysics ? kMomentPhysicsMotion : kMomentMotionClocks);
    SelectClock();
    for (const CMwNodRef<CMotionTrack>& track : m_Tracks) track->SetPhysics(isPhysics);
}

u32 CMotionPlayer::AddTrack(CMotionTrack& track)
{
    // For a new track, find gives the end, so index is the old size, which is also the place that
    // emplace_back fills. With two tracks, a third gets 2, while adding the first again returns 0
    // and changes nothing.
    const u32 index = u32(std::ranges::find(m_Tracks, &track, &CMwNodRef<CMotionTrack>::Get) - m_Tracks.begin());
    if (index < m_Tracks.size()) return index;
    m_Tracks.emplace_back(&track);
    track.TimeBase = m_TimeBase;
    track.SetOwner(GetSceneObject());
    track.SetPhysics(IsPhysics);
    return index;
}

void CMotionPlayer::AppendTrack(CMotionTrack* trackOrNull)
{
    // A file may list a null track. Dropping it here lets the loops over m_Tracks dereference each
    // entry.
    if (trackOrNull) AddTrack(*trackOrNull);
}

void CMotionPlayer::RemoveTrack(u32 index)
{
    if (index >= m_Tracks.size()) return;
    // The track is stopped while the list still holds it, since erasing may release the last
    // reference.
    m_Tracks[index]->StopTrack();
    m_Tracks.erase(m_Tracks.begin() + index);
}

void CMotionPlayer::ArchivePlayer(CClassicArchive& archive, bool hasPhysics)
{
    // ArchiveTracks replaces the list without stopping the old tracks, so they are stopped here.
    if (!archive.IsWriting) Stop();
    m_TimeBase->Archive(archive);
    if (archive.HasStoppedInChunk) return;
    ArchiveState(archive);
    if (hasPhysics) DoFields(archive, IsPhysics);
    // Reading writes the field IsPhysics directly; the buffer, the clock and the current tracks
    // still have to follow it.
    if (!archive.IsWriting) SetPhysics(IsPhysics);
    Id.Archive(archive);
    ArchiveTracks(archive);
}

void CMotionPlayer::ArchiveState(CClassicArchive& archive)
{
    DoFields(archive, SavePlayState);
    EMotionPlayState state = SavePlayState == Current ? m_State : SavePlayState;
    if (SavePlayState == Current) DoFields(archive, state);
    // Current and unknown numbers become Stopped: 9 turns into 2, while Playing (0) and Paused (1)
    // stay.
    if (!archive.IsWriting) m_State = std::min(state, Stopped);
}

void CMotionPlayer::ArchiveTracks(CClassicArchive& archive)
{
    // Reading fills a copy, so that each track passes through AddTrack and gets its time base,
    // owner and physics setting. Duplicates drop out there, too.
    CFastArray<CMwNodRef<CMotionTrack>> tracks = m_Tracks;
    archive.DoUnversionedNodList(&tracks);
    if (archive.IsWriting) return;
    m_Tracks.clear();
    for (const CMwNodRef<CMotionTrack>& track : tracks) AppendTrack(track.Get());
}

// The player is returned stopped, so the caller has to start it.
CMwNodRef<CMotionPlayer> CreateMotionPlayer(SMotionSceneObject* object, CMotionTrack& track)
{
    const CMwNodRef<CMotionPlayer> player = new CMotionPlayer;
    player->SetSceneObject(object);
    if (const std::optional<float> period = track.GetPeriod()) player->GetTimeBase()->SetPeriodSeconds(*period);
    player->AddTrack(track);
    return player;
}
