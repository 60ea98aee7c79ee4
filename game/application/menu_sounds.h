#pragma once

#include "core/class_ids.h"
#include "core/nod_link.h"
#include "game/sound_table.h"

class CAudioPort;
class CAudioSound;
class CGameApp;

// Sets how loud each kind of sound is, as long as this object exists. If there are several such objects, the newest
// counts.
class CScopedAudioBalance {
public:
    CScopedAudioBalance(CAudioPort* port, CPlugAudioBalance* balance);
    CScopedAudioBalance(const CScopedAudioBalance&) = delete;
    ~CScopedAudioBalance();

private:
    const CMwNodLink<CAudioPort> m_Port;
    const CMwNodRef<CPlugAudioBalance> m_Balance;
};

// Plays the sounds of the menus, and the music of menus, races and editors. Most music belongs to a slot, such as Race.
// If a slot has several pieces of music, they are played in turn.
class CGameMenuSounds {
public:
    // For Race, Editor and Replay, the environment of the current map can have its own music.
    enum ESlot : u32 { Race, Editor, Replay, Menus, ExitSlides, kNoSlot };

    explicit CGameMenuSounds(CGameApp& app) : m_App(app) {}

    void PlayInterfaceSound(EGameSound index, u32 variant = 0xFFFFFFFF);

    // Starts the next music of a slot. Without `force`, nothing changes while music of this slot is playing.
    void PlayMenuMusic(u32 slot, bool force);
    void PlayMusicResource(CPlugMusic* music);
    void StopMenuMusic();
    void UpdateMenuMusic(); // starts the next music when one has ended
    CMwNodRef<CPlugMusic> GetSlotMusic(u32 slot);
    u32 GetSlot() const { return m_Slot; }
    const CMwNodLink<CAudioSound>& GetMainMusic() const { return m_MainMusic; }

    struct SPlayList {
        CMwNodRef<CPlugMusic> GetNext();

        std::vector<CMwNodRef<CPlugMusic>> Musics;
        s32 Position = -1;
    };
    SPlayList SlotThreeList, SlotZeroList; // for menus, the user's music; for races, the title's
    CMwNodRef<CPlugMusic> SlotThreeOverride;

    void ApplyMenuBalance(); // sets how loud each kind of sound is while menus are shown
    void RemoveMenuBalance() { m_MenuBalance = nullptr; }

    // What is heard of a single menu: its own sounds, or else those that all menus share, and its own music.
    void OnShow(CGameMenu& menu, bool isPageChange);
    void StartMusicOf(CGameMenu& menu);
    void StopMusicOf(CGameMenu& menu);
    void OnHide(CGameMenu& menu);

private:
    CMwNodRef<CPlugMusic> PickEnvironmentMusic(u32 slot);
    void FadeInMusic(CAudioSound& sound, u32 slot);

    CGameApp& m_App;
    CMwNodLink<CAudioSound> m_MainMusic; // the port owns the sound
    u32 m_Slot = kNoSlot;
    std::unique_ptr<CScopedAudioBalance> m_MenuBalance;
    std::vector<std::pair<const CGameMenu*, CMwNodLink<CAudioSound>>> m_MusicOfMenus;
};
