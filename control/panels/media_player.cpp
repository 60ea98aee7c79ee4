/*
 * Plays one sound or film at a time and shows its state through two buttons. Page data leads to a
 * medium at once or, after a download, through `OnFidReplaced`; both ways end in `SetMedia`, which
 * drops the old medium and its sound before it sets up the new one. `m_IsPlaying` is the state
 * that `Play` and `End` switch. `Update` runs while something plays or a file is awaited, and ends
 * playing when the medium has run out. The audio port owns the sound, so the player must have it
 * destroyed when the medium changes, the scene is left or the player dies.
 */
#include "control/panels/media_player.h"

#include "audio/engine.h"
#include "core/commands/clock.h"
#include "core/commands/frame_moments.h"
#include "curve/func.h"
#include "function/enum.h"
#include "input/clicks.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_video.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/located_sound.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/fids.h"
#include "system/packs/data.h"

MW_CLASS_TABLE(CControlMediaPlayer) = {
    .ClassId = 0x0702C000,
    .Factory = MwNew<CControlMediaPlayer>,
    .Members = {
        NODE(MediaVideo, CPlugFileVideo),
        NODE(MediaAudio, CPlugFileSnd),
    },
};

CControlMediaPlayer::CControlMediaPlayer()
    : m_UpdateCommand(new CMwCmdFastCall(MwBind<&CControlMediaPlayer::Update>(*this)))
{
    m_UpdateCommand->SelectBuffer(kMomentUpdate);
}

CControlMediaPlayer::~CControlMediaPlayer()
{
    // The command is bound to this object and calls `Update` on it, so it must not remain started
    // after the destructor.
    m_UpdateCommand->Stop();
    DestroySound();
}

// The media.

// Returns the file that stands in for one that is not downloaded yet.
static CSystemFid* GetPlaceholder()
{
    CSystemFids* const folder = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetDataFolder() : nullptr;
    // The result is null without an engine or a data folder. Null equals the address of no file,
    // so the comparisons with the placeholder then let a file through.
    return folder ? folder->GetOrCreateFidByPath(u"DefaultDummyMedia") : nullptr;
}

void CControlMediaPlayer::SetMediaFromData(CSystemData* data)
{
    CreateButtons();
    CSystemFid* const placeholder = GetPlaceholder();
    // The player passes itself as the listener. If the placeholder comes back, there is nothing to
    // show yet, and the real file comes later through `OnFidReplaced`.
    CSystemFid* const file = data ? data->GetFid(this, placeholder, ClassIdOf<CPlugFile>) : nullptr;
    if (file && file != placeholder) SetMedia(*file);
    if (!data || !data->NeedsDownload()) return;
    m_Awaited = data;
    // Counts as the first request, so `RequestFileAgain` waits a full second before it makes
    // another one.
    m_RequestTime = MwGetTime(EMwClock::Computer);
    m_UpdateCommand->Start();
}

// Requests the file of `m_Awaited` again each second, because its download may have failed or been cancelled.
void CControlMediaPlayer::RequestFileAgain()
{
    constexpr u32 kPatience = 1000; // ms: the least time between two requests
    const u32 now = MwGetTime(EMwClock::Computer);
    // The unsigned difference stays right when the clock wraps: a request at 0xFFFFFF00 and a time
    // of 0x100 give 0x200, which is 512 ms.
    if (now - m_RequestTime < kPatience) return;
    m_RequestTime = now;
    // Once `m_Awaited` is null, `Update` can stop its command in the same run, unless something is
    // playing.
    if (!m_Awaited->NeedsDownload()) return void(m_Awaited = nullptr);
    m_Awaited->GetFid(nullptr, nullptr, ClassIdOf<CPlugFile>);
    m_MediaButton->SetIsVisible(m_Awaited->IsDownloading()); // the button's icon says that the file is coming
}

void CControlMediaPlayer::OnFidReplaced(CSystemFid& old, CSystemFid& fid)
{
    if (&old != &fid && &fid != GetPlaceholder()) SetMedia(fid);
    if (!IsInScene) Pause(); // the page is gone, so OnRemovedFromScene will not end a song that arrives now
}

void CControlMediaPlayer::SetMedia(CSystemFid& file)
{
    // If no node can be loaded from the file, the present medium stays as it is.
    if (const CMwNodRef<CMwNod> media = CSystemArchiveNod::LoadNodFromFid(file)) SetMedia(*media);
}

void CControlMediaPlayer::SetMedia(CMwNod& media)
{
    const auto held = Hold(this);
    CreateButtons();
    // Must come before the media are replaced, because `End` stops the old sound or film. It also
    // clears `m_IsPlaying`; otherwise `Play` below would return at once and the new medium would
    // not start.
    StopAndRewind();
    DestroySound();
    // A cast to the wrong class gives null, so these two lines also let go of the former medium.
    MediaVideo = NodAs<CPlugFileVideo>(&media);
    MediaAudio = NodAs<CPlugFileSnd>(&media);
    if (MediaVideo) ShowVideo();
    CreateSound();
    m_MediaButton->IsReadOnly = false;
    m_MediaButton->SetIsVisible(true);
    m_MediaButton->Draw();
    if (!AutoPlay) {
        if (!IsAudio) m_OverlayButton->SetIsVisible(true);
        ShowIconIfAudio(PlayIconId);
    } else
        Play();
    Draw();
}

void CControlMediaPlayer::ShowVideo()
{
    MediaVideo->IsLooping = Looping;
    MediaVideo->Stop(false);
    CMwNodRef<CPlugBitmap> bitmap = MediaVideo->Bitmap;
    if (!bitmap) {
        bitmap = new CPlugBitmap;
        bitmap->SetImage(MediaVideo.Get());
    }
    // The film's bitmap becomes the normal icon of the media button. `IconId` is cleared because
    // it still names the downloading icon.
    const CMwNodRef<CFuncEnum> icons = new CFuncEnum;
    icons->SetWantedCount(kIconStateCount);
    icons->Values[kIconNormal] = bitmap.Get();
    m_MediaButton->IconId = {};
    m_MediaButton->SetIcons(icons.Get());
}

// The buttons.

void CControlMediaPlayer::CreateButtons()
{
    // Both `SetMediaFromData` and `SetMedia` call this, and whichever comes first creates the
    // buttons.
    if (m_MediaButton) return;
    m_MediaButton = AddButton(IsAudio ? AudioDownloadingIconId : VideoDownloadingIconId, {}, ButtonSize, true);
    if (!UseTableLayout) {
        m_MediaButton->AlignHorizontal = ButtonAlignHorizontal;
        m_MediaButton->AlignVertical = ButtonAlignVertical;
        m_MediaButton->SetSize(ButtonSize);
    }
    // Read after `SetSize`, so that the overlay button lands in the middle of the media button's
    // final box.
    const GmVec3 center = UseTableLayout ? GmVec3() : m_MediaButton->Box.Center;
    m_OverlayButton = AddButton(OverlayIconId, { center.x, center.y, -0.1f }, { 0.1f, 0.1f }, false);
    m_OverlayButton->SetIsVisible(false);
}

CMwNodRef<CControlButton> CControlMediaPlayer::AddButton(CMwId icon, const GmVec3& position, GmVec2 size,
                                                         bool isReadOnly)
{
    const auto button = CreateControl<CControlButton>();
    button->IsNotArchived = true;
    button->IsReadOnly = isReadOnly;
    button->DrawBackground = button->AddFocusArea = false;
    button->DisplayType = EControlDisplayType::Icon;
    button->AlignHorizontal = UseTableLayout ? EAlignHorizontal::None : EAlignHorizontal::HCenter;
    button->AlignVertical = UseTableLayout ? EAlignVertical::None : EAlignVertical::VCenter;
    // A box holds half sizes: the overlay button's 0.1 becomes 0.05 on either side of the centre.
    button->Box = { {}, { size.x / 2, size.y / 2, 0 } };
    button->IconId = icon;
    if (ButtonStyle) button->SetStyle(ButtonStyle.Get());
    AddControl(*button, position);
    return button;
}

void CControlMediaPlayer::ShowIconIfAudio(CMwId icon)
{
    if (!IsAudio || !m_MediaButton) return;
    m_MediaButton->IconId = icon;
    m_MediaButton->Draw();
}

// Playing.

void CControlMediaPlayer::CreateSound()
{
    CAudioPort* const port = CAudioEngine::GetPort();
    const bool isFilm = MediaVideo && MediaVideo->HasSound();
    // Makes repeated calls harmless. A film without sound gets no `m_Sound`; `Play`, `End` and
    // `Update` then work on `MediaVideo` itself.
    if (m_Sound.Get() || !port || !(isFilm || MediaAudio)) return;
    CMwNodRef<CPlugSound> sound = new CPlugSound;
    if (isFilm) {
        const CMwNodRef<CPlugSoundVideo> film = new CPlugSoundVideo;
        film->SetImage(MediaVideo.Get());
        sound = film.Get();
    }
    sound->PlugFile = MediaAudio;
    sound->IsLooping = Looping;
    sound->IsContinuous = true;
    sound->Mode = EPlugSoundMode::Static2d;
    sound->Volume = 1;
    m_Sound = port->CreateSound(sound.Get(), isFilm ? EAudioBalanceGroup::Music : EAudioBalanceGroup::Menus);
}

void CControlMediaPlayer::DestroySound()
{
    CAudioPort* const port = CAudioEngine::GetPort();
    if (port && m_Sound.Get()) port->DestroySound(m_Sound.Get());
    m_Sound = nullptr;
}

void CControlMediaPlayer::Play()
{
    // The flag is set even if there is nothing to play. The next `Update` then finds neither sound
    // nor film and clears it again.
    if (std::exchange(m_IsPlaying, true)) return;
    CreateSound(); // creates the sound again if `OnRemovedFromScene` has destroyed it
    if (CAudioSound* sound = m_Sound.Get()) {
        // Moves the sound to the end of the play list, because only the last playing sound of the list is heard. A beep
        // or a short message is heard beside the music.
        constexpr float kLongestMessage = 10; // in seconds
        if (!MediaAudio || Looping || MediaAudio->GetDuration() > kLongestMessage)
            CAudioEngine::GetPort()->InsertInPlayList(sound);
        sound->Play();
    } else if (MediaVideo) {
        // A paused film goes on from where it stopped, but one that has reached its end must be
        // rewound first.
        if (MediaVideo->IsFinished()) MediaVideo->Stop(true);
        MediaVideo->Play(Looping);
    }
    m_UpdateCommand->Start();
    if (!IsAudio && m_OverlayButton) m_OverlayButton->SetIsVisible(false);
    ShowIconIfAudio(StopIconId);
}

void CControlMediaPlayer::End(bool rewinds)
{
    // Lets callers such as `OnRemovedFromScene` pause without asking whether anything plays.
    if (!std::exchange(m_IsPlaying, false)) return;
    if (CAudioSound* sound = m_Sound.Get())
        sound->Stop();
    else if (MediaVideo)
        MediaVideo->Stop(rewinds);
    ShowIconIfAudio(PlayIconId);
}

void CControlMediaPlayer::Update()
{
    if (m_Awaited) RequestFileAgain();
    const CAudioSound* const sound = m_Sound.Get();
    // With a sound, the sound alone decides whether playing is over, even for a film.
    if (sound ? !sound->IsActuallyPlaying() : !MediaVideo || MediaVideo->IsFinished()) Pause();
    if (!m_IsPlaying && !m_Awaited) m_UpdateCommand->Stop();
}

void CControlMediaPlayer::OnRemovedFromScene()
{
    // The sound must be stopped while `m_Sound` still refers to it. The medium is kept, so `Play`
    // can create a new sound later.
    Pause();
    DestroySound();
    CControlFrame::OnRemovedFromScene();
}

bool CControlMediaPlayer::OnInputEvent(const SInputValue& event)
{
    if (event.Value == 0) return false;
    if (AsSingleClick(event).Input == Input("_MouseButLeft")) {
        if (m_IsPlaying)
            Pause();
        else
            Play();
    } else if (event.Input == Input("_MouseButRight")) {
        // `Play` does nothing while `m_IsPlaying` is set, so the stop has to come first.
        StopAndRewind();
        Play();
    } else
        return false;
    return true;
}
