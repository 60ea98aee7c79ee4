/*
 * Plays sounds in a scene and keeps them at the mobil or place that they follow. PlaySound takes a
 * silent source from m_OneShots or adds one, whereas the Create methods make a source that is not
 * shared between shots. SetFollowed records what a source follows, and UpdateVis moves the
 * recorded sources once per frame and lets go of those that have nothing left to follow. A source
 * is released by the same path when its mobil leaves the scene.
 */
#include "scene/pocs/sound_manager.h"

#include "hms/item.h"
#include "plug/sound/sound.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/sound_source.h"
#include "scene/scene.h"

MW_CLASS_TABLE(CSceneSoundManager) = { .ClassId = 0x0A01E000, .Factory = MwNew<CSceneSoundManager> };

// Without a scene the source is returned unplaced, and its Scene stays null. CreateSoundSource
// tests for that.
CMwNodRef<CSceneSoundSource> CSceneSoundManager::AddSource(CPlugSound* sound, EAudioBalanceGroup category,
                                                           u32 audioGroupId, const GmIso4& location)
{
    const CMwNodRef<CSceneSoundSource> source = new CSceneSoundSource;
    source->IsSavedWithScene = false;
    source->SetSound(sound, category, audioGroupId);
    if (GetScene()) GetScene()->AddObject(*source, { location });
    return source;
}

// Returns a source that can play the shot: one that has played the same sound and is silent now, or else a new one.
// Returns null while kMaxAtOnce shots of the sound are playing.
CSceneSoundSource* CSceneSoundManager::FindOrAddSilentSource(const SSceneSoundShot& shot)
{
    constexpr u32 kMaxAtOnce = 40;
    auto& sources = m_OneShots[shot.Sound];
    // Sources that have left the scene, for example when it was cleared, can't be heard any more
    // and must not be reused.
    std::erase_if(sources, [this](const auto& source) { return source->Scene != GetScene(); });
    u32 busyCount = 0;
    CSceneSoundSource* silent = nullptr;
    for (const CMwNodRef<CSceneSoundSource>& source : sources)
        source->IsBusy() ? void(++busyCount) : void(silent = source.Get());
    // With 39 busy sources and a silent one, the silent one is used; with 39 and none silent, a
    // 40th is added. So the list of a sound never grows beyond 40.
    if (busyCount >= kMaxAtOnce) return nullptr;
    if (silent) return silent;
    sources.push_back(AddSource(shot.Sound, shot.Category, shot.AudioGroupId, {}));
    sources.back()->m_IsOneShot = true;
    return sources.back().Get();
}

void CSceneSoundManager::PlaySound(const SSceneSoundShot& shot)
{
    constexpr float kSilent = 0.00001f;
    // Written as a negation so that a volume that is not a number is refused too.
    if (!GetScene() || !shot.Sound || !(shot.Volume > kSilent)) return;
    if (shot.Mobil && shot.Mobil->Scene != GetScene()) return;
    CSceneSoundSource* const source = FindOrAddSilentSource(shot);
    if (!source) return;

    // A mobil without IsAttached or an anchor only gives the starting point, so it is not
    // recorded. The call is needed even then, because a reused source may still follow the mobil
    // of its last shot.
    SetFollowed(*source, shot.IsAttached || shot.Anchor ? shot.Mobil : nullptr, shot.Anchor);
    source->m_Relative = shot.Location;
    GmIso4 location = shot.Location;
    if (shot.Mobil) location.MultLeft(shot.Mobil->GetLocation());
    if (shot.Anchor) location.MultLeft(*shot.Anchor);
    source->SetLocation(location);

    CHmsSoundSource& hmsSource = source->GetHmsSource();
    hmsSource.ResetPlayback();
    hmsSource.Volume = shot.Volume;
    hmsSource.Pitch = shot.Pitch;
    hmsSource.Variant = shot.Variant;
    // A variant of 0x00030040 means surface 3 and impact 64.
    hmsSource.SurfaceId = shot.Variant >> 16;
    hmsSource.Impact = shot.Variant & 0xFFFF;
    source->SetSound(shot.Sound, shot.Category, shot.AudioGroupId);
    source->Play();
    // A flag left over from an earlier shot would make the next UpdateVis cancel this one before
    // it had a full frame to begin.
    source->m_IsUnstarted = false;
}

CSceneSoundSource* CSceneSoundManager::CreateSoundSource(CPlugSound* sound, EAudioBalanceGroup category,
                                                         u32 audioGroupId, const GmIso4& location,
                                                         const GmVec3& velocity, bool isActive)
{
    const CMwNodRef<CSceneSoundSource> source = AddSource(sound, category, audioGroupId, location);
    // No scene has taken the source, so it is freed on return.
    if (!source->Scene) return nullptr;
    source->SetVelocity(velocity);
    if (isActive) source->Activate();
    return source.Get();
}

CSceneSoundSource* CSceneSoundManager::CreateAttachedSoundSource(CPlugSound* sound, EAudioBalanceGroup category,
                                                                 u32 audioGroupId, CSceneMobil& mobil,
                                                                 const GmIso4& relative, bool isActive)
{
    CSceneSoundSource* const source = CreateSoundSource(sound, category, audioGroupId, relative, {}, isActive);
    if (!source) return nullptr;
    // The source now takes part in UpdateVis. As it is no single shot, it keeps following the
    // mobil while it is silent.
    SetFollowed(*source, &mobil, nullptr);
    source->m_Relative = relative;
    return source;
}

void CSceneSoundManager::DestroySoundSource(CSceneSoundSource& source)
{
    // Leaving the lists may release the last other reference while the source is still in use
    // here.
    const CMwNodRef<CSceneSoundSource> held = &source;
    SetFollowed(source, nullptr, nullptr);
    source.RemoveFromScene();
}

void CSceneSoundManager::SetFollowed(CSceneSoundSource& source, CSceneMobil* mobil,
                                     const std::shared_ptr<const GmIso4>& anchor)
{
    // The entry must be erased under its old key, before that key is overwritten. The key is kept
    // apart from m_Mobil, since that link may no longer lead to the mobil.
    m_SourcesByMobil.erase({ source.m_ListedUnderMobil, &source });
    source.m_ListedUnderMobil = mobil;
    if (mobil) m_SourcesByMobil.emplace(mobil, &source);
    source.m_Mobil = mobil;
    source.m_Anchor = anchor;
    SetListed(m_FollowingSources, source, &CSceneSoundSource::m_PlaceInFollowingSources, mobil || anchor);
}

// Moves a source to the mobil or the place that it follows. Returns false if this mobil or place is gone, if the source
// has left the scene, or if a single shot has fallen silent.
bool CSceneSoundManager::MoveToFollowed(CSceneSoundSource& source)
{
    if (source.Scene != GetScene() || (source.m_IsOneShot && !source.IsBusy())) return false;
    // A mobil takes precedence over an anchor, which is consulted only if the mobil is gone or in
    // another scene.
    if (const CSceneMobil* mobil = source.m_Mobil.Get(); mobil && mobil->Scene == GetScene()) {
        source.SetLocation(GmIso4(source.m_Relative).MultLeft(mobil->GetLocation()));
        // The items of cars and characters are in no zone, and so have no velocity. GetVisVelocity returns the velocity
        // of these mobils.
        const GmVec3* const velocity = mobil->Item->GetVelocity();
        source.SetVelocity(velocity ? *velocity : mobil->GetVisVelocity());
        return true;
    }
    // The source holds the place only weakly, so the lock fails once the owner has released it,
    // and UpdateVis then ends the sound.
    const std::shared_ptr<const GmIso4> anchor = source.m_Anchor.lock();
    if (anchor) source.SetLocation(GmIso4(source.m_Relative).MultLeft(*anchor));
    return bool(anchor);
}

// Ends the shots that were not played because there was no listener, except for loops. Otherwise, a later listener
// would hear these shots.
void CSceneSoundManager::CancelUnstartedShots()
{
    for (const auto& [sound, sources] : m_OneShots)
        for (const CMwNodRef<CSceneSoundSource>& source : sources) {
            bool& play = source->GetHmsSource().Play;
            if (source->m_IsUnstarted && !source->GetSound()->IsLooping) play = false;
            // Play is still set only while the sound has not begun. The first UpdateVis after
            // PlaySound sets this flag, and the second finds it set and withdraws the request.
            source->m_IsUnstarted = play;
        }
}

void CSceneSoundManager::UpdateVis()
{
    // Comes first so that an attached shot cancelled here is let go in the loop below, in the same
    // frame.
    CancelUnstartedShots();
    for (size_t i = 0; i < m_FollowingSources.size();) {
        // SetFollowed takes the source out of the list, so this reference keeps it alive. The
        // index then stays as it is, because another source may have moved into the gap.
        const CMwNodRef<CSceneSoundSource> source = m_FollowingSources[i];
        if (MoveToFollowed(*source)) {
            ++i;
            continue;
        }
        if (source->IsBusy()) source->Deactivate();
        SetFollowed(*source, nullptr, nullptr);
    }
}

void CSceneSoundManager::OnMobilRemoved(CSceneMobil& mobil)
{
    for (;;) {
        // A null source sorts before the others, so this finds the first entry of the mobil. The
        // search starts anew in each round because SetFollowed erases the entry found, which is
        // also what ends the loop.
        const auto first = m_SourcesByMobil.lower_bound({ &mobil, nullptr });
        if (first == m_SourcesByMobil.end() || first->first != &mobil) return;
        const CMwNodRef<CSceneSoundSource> source = first->second;
        source->Deactivate();
        SetFollowed(*source, nullptr, nullptr);
    }
}
