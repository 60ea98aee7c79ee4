/*
 * Chooses and plays the sounds and music of the menus, and remembers one main music with the slot
 * it came from. For sounds, those of the open map go before the shared resources; for music, play
 * lists and the environment do. UpdateMenuMusic has to be called repeatedly, because only there is
 * an ended piece followed by the next one of its slot. The music of single menus is kept apart and
 * runs beside the main music.
 */
#include "game/application/menu_sounds.h"

#include "audio/port.h"
#include "audio/sound_kinds.h"
#include "game/application/app.h"
#include "game/map/catalog/catalog.h"
#include "game/map/decoration/audio.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/menus/menu.h"
#include "game/resources.h"
#include "plug/sound/audio_balance.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound_multi.h"

// Returns the sounds of the map that is open, or null.
static CGameCtnDecorationAudio* FindMapAudio(const CGameApp& app)
{
    const CGameCtnChallenge* const map = app.Game.Map.Get();
    return map && map->Decoration ? map->Decoration->DecoAudio.Get() : nullptr;
}

void CGameMenuSounds::PlayInterfaceSound(EGameSound index, u32 variant)
{
    CAudioPort* const port = m_App.AudioPort.Get();
    if (!port) return;
    const CGameCtnDecorationAudio* const ofMap = FindMapAudio(m_App);
    const CGameResources* const resources = m_App.Resources.Get();
    const auto findReady = [&](const auto* owner) {
        // An index beyond the table counts as a missing sound, so that the next owner is asked.
        return owner && index < owner->AudioSounds.size() ? owner->AudioSounds[index].Get() : nullptr;
    };
    // Sounds that exist already are preferred, first the map's, then the shared one. Only if
    // neither exists is a one-shot made from a resource, in the same order.
    CAudioSound* const ready = findReady(ofMap) ? findReady(ofMap) : findReady(resources);
    if (ready) {
        if (auto* const sound = NodAs<CAudioSoundMulti>(ready)) sound->Variant = variant;
        return ready->Play();
    }
    // GetSound gets the address of the group and can replace this default, so the group has to be
    // passed on together with the sound found.
    EAudioBalanceGroup group = EAudioBalanceGroup::Menus;
    CPlugSound* sound = ofMap ? ofMap->GetSound(index, &group) : nullptr;
    if (!sound && resources) sound = resources->GetSound(index, &group);
    if (sound) port->PlayOneShotVariant(sound, variant, group, CAudioSound::kNoGroup);
}

CScopedAudioBalance::CScopedAudioBalance(CAudioPort* port, CPlugAudioBalance* balance)
    : m_Port(port), m_Balance(balance)
{
    if (port) port->PushBalance(balance);
}
CScopedAudioBalance::~CScopedAudioBalance()
{
    if (m_Port) m_Port->RemoveBalance(m_Balance.Get());
}

void CGameMenuSounds::ApplyMenuBalance()
{
    if (!m_App.Resources) return;
    // If an older balance is still held, it is destroyed only after the new one has been built.
    // The port thus gets the push before the removal.
    m_MenuBalance =
        std::make_unique<CScopedAudioBalance>(m_App.AudioPort.Get(), m_App.Resources->AudioBalance_Menus.Get());
}

// Music.

CMwNodRef<CPlugMusic> CGameMenuSounds::SPlayList::GetNext()
{
    if (Musics.empty()) return {};
    // Position starts at -1, so the first call gives piece 0. Three pieces come as 0, 1, 2, 0. A
    // position beyond the end of a list that has become shorter also leads back to 0. The cast
    // keeps the comparison signed, as -1 requires.
    Position = Position + 1 < s32(Musics.size()) ? Position + 1 : 0;
    return Musics[Position];
}

// Looks in the play list of the slot, then in the environment, then in the shared resources. Each
// call moves the play list on, so it is not a mere query. The result is null if no source has
// music.
CMwNodRef<CPlugMusic> CGameMenuSounds::GetSlotMusic(u32 slot)
{
    CMwNodRef<CPlugMusic> music;
    if (slot == Menus) {
        music = SlotThreeList.GetNext();
        // The override wins over the list, which has moved on by one piece all the same.
        if (SlotThreeOverride) music = SlotThreeOverride;
    } else if (slot == Race)
        music = SlotZeroList.GetNext();
    if (!music && slot <= Replay) music = PickEnvironmentMusic(slot);
    const CGameResources* const resources = m_App.Resources.Get();
    // The check of the slot keeps kNoSlot, and anything above it, from being used as an index.
    return music || !resources || slot >= kNoSlot ? music : resources->Musics[slot];
}

CMwNodRef<CPlugMusic> CGameMenuSounds::PickEnvironmentMusic(u32 slot)
{
    const CGameCtnChallenge* const map = m_App.Game.Map.Get();
    if (!map) return {};
    const CGameCtnCatalog* const catalog = m_App.Game.Catalog.Get();
    CGameCtnChapter* const chapter = catalog ? catalog->FindChapterByCollection(map->Identifier.Collection) : nullptr;
    CMwNodRef<CPlugMusic> music;
    // The cast and the index below rely on GetSlotMusic, which asks only for slots up to Replay.
    if (chapter) music = chapter->PickMusic(CGameCtnChapter::EMusicList(slot), FromUtf8(map->GetMoodName()));
    const CGameCtnDecorationAudio* const audio = FindMapAudio(m_App);
    return music || !audio ? music : audio->Musics[slot];
}

// The caller must have checked that there is a port. The slot is stored with the sound, so that
// UpdateMenuMusic knows where to take the next piece from; kNoSlot means that none follows.
void CGameMenuSounds::FadeInMusic(CAudioSound& sound, u32 slot)
{
    CAudioPort& port = *m_App.AudioPort;
    m_MainMusic = &sound;
    m_Slot = slot;
    port.FadeIn(&sound, 0.75f);
    port.InsertInPlayList(&sound, 0);
}

// Bounds the search in case the first piece does not come round again.
constexpr u32 kMaxTries = 1000;

void CGameMenuSounds::PlayMenuMusic(u32 slot, bool force)
{
    const CMwNodRef<CAudioPort> port = m_App.AudioPort.Get();
    if (!port || (!force && slot == m_Slot && m_MainMusic && m_MainMusic->IsActuallyPlaying())) return;
    CMwNodRef<CPlugMusic> music = GetSlotMusic(slot);
    // The slot then stored is Race. A later call for Replay without force comes here again, finds
    // Race playing and leaves it on.
    if (!music && slot == Replay) return PlayMenuMusic(Race, force);
    // Without force, the former music goes on if the slot has none. With force, it is stopped, and
    // silence follows.
    if (!music && !force) return;
    StopMenuMusic();
    // Tries the music of the slot, one piece after the other, until one can be played or the first one comes again.
    const CMwNodRef<CPlugMusic> first = music;
    for (u32 tries = 0; music && tries < kMaxTries; ++tries) {
        if (CAudioSound* const sound = port->CreateSound(music.Get(), EAudioBalanceGroup::Music))
            return FadeInMusic(*sound, slot);
        music = GetSlotMusic(slot);
        // Pieces are also compared by file, as two objects can share one. If an override for the
        // menus cannot be played, it comes again at once, and the search ends without trying the
        // list.
        if (music == first || (music && music->PlugFile && music->PlugFile == first->PlugFile)) return;
    }
}

void CGameMenuSounds::PlayMusicResource(CPlugMusic* music)
{
    CAudioPort* const port = m_App.AudioPort.Get();
    const bool isHeard =
        m_Slot == kNoSlot && m_MainMusic && m_MainMusic->PlugSound.Get() == music && m_MainMusic->IsActuallyPlaying();
    if (!port || !music || isHeard) return;
    // The sound that is about to be stopped may refer to this music, so it is held until the new
    // sound exists.
    const CMwNodRef<CPlugMusic> held = music;
    StopMenuMusic();
    if (CAudioSound* const sound = port->CreateSound(music, EAudioBalanceGroup::Music)) FadeInMusic(*sound, kNoSlot);
}

void CGameMenuSounds::StopMenuMusic()
{
    if (m_MainMusic && m_App.AudioPort) m_App.AudioPort->FadeOut(m_MainMusic.Get(), 1, true);
    m_MainMusic = nullptr;
    m_Slot = kNoSlot;
}

// Starts the map's own music when its file has arrived. Until then, a placeholder may be playing. In this case nothing
// has to be started, because the sound changes to the new file by itself.
static void StartNewMapMusic(CGameMenuSounds& sounds, CGameCtnChallenge* map)
{
    const CMwNodRef<CPlugMusic> music = map ? map->CustomMusic : nullptr;
    const CAudioSound* const current = sounds.GetMainMusic().Get();
    if (!music || !current || current->PlugSound.Get() != music.Get()) return;
    // The flag is cleared even if the sound is playing, so each change of the file is handled
    // once.
    if (!std::exchange(map->CustomMusicChanged, false) || current->IsActuallyPlaying()) return;
    sounds.PlayMusicResource(music.Get());
}

void CGameMenuSounds::UpdateMenuMusic()
{
    StartNewMapMusic(*this, m_App.Game.Map.Get());
    // Music without a slot is not followed by another piece. The call uses force so that a slot
    // left without music is given up, instead of being asked again at each update.
    if (m_MainMusic && !m_MainMusic->PlugSound->IsLooping && !m_MainMusic->IsActuallyPlaying() && m_Slot != kNoSlot)
        PlayMenuMusic(m_Slot, true);
}

// Sounds and music of single menus.

void CGameMenuSounds::OnShow(CGameMenu& menu, bool isPageChange)
{
    CPlugSound* const sound =
        isPageChange && menu.SoundPageChanged ? menu.SoundPageChanged.Get() : menu.SoundDisplayed.Get();
    // The shared sound is for menus that have neither sound. One of the two is enough to suppress
    // it.
    if (!menu.SoundDisplayed && !menu.SoundPageChanged)
        PlayInterfaceSound(kSoundOnDialogDisplayed);
    else if (m_App.AudioPort)
        m_App.AudioPort->PlayOneShot2d(sound, EAudioBalanceGroup::Menus);
}

void CGameMenuSounds::OnHide(CGameMenu& menu)
{
    if (!menu.SoundHidden)
        PlayInterfaceSound(kSoundOnDialogHidden);
    else if (m_App.AudioPort)
        m_App.AudioPort->PlayOneShot2d(menu.SoundHidden.Get(), EAudioBalanceGroup::Menus);
}

void CGameMenuSounds::StartMusicOf(CGameMenu& menu)
{
    CAudioPort* const port = m_App.AudioPort.Get();
    if (!port || !menu.Music) return;
    menu.Music->IsLooping = true;
    CAudioSound* const sound = port->CreateSound(menu.Music.Get(), EAudioBalanceGroup::Music);
    if (!sound) return;
    // The menu's address serves as the key by which StopMusicOf finds the sound again. m_MainMusic
    // and m_Slot stay as they are.
    m_MusicOfMenus.emplace_back(&menu, sound);
    sound->Play();
}

void CGameMenuSounds::StopMusicOf(CGameMenu& menu)
{
    std::erase_if(m_MusicOfMenus, [&](const auto& each) {
        if (each.first != &menu) return false;
        if (m_App.AudioPort) m_App.AudioPort->DestroySound(each.second.Get());
        return true;
    });
}
