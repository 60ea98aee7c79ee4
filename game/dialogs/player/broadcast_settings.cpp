/*
 * Shows the broadcast settings of the player's account in a frame of the display settings, stores
 * them again, and runs the streaming service from the menus. `DialogBroadcast_Load` copies the
 * account's values into the `DialogBroadcast_` members and binds the controls to them by name, and
 * `DialogBroadcast_Store` takes the way back and saves the profile. Starting a broadcast uses the
 * members, so edits count before they are stored. `InitService` creates the service and a command
 * that polls it in each frame and refreshes the status text. Until then `m_Service` is null, which
 * the other methods have to allow for.
 */
#include "game/dialogs/player/broadcast_settings.h"

#include "control/values/enum.h"
#include "core/commands/cmd.h"
#include "core/commands/frame_moments.h"
#include "game/application/drova_sphere.h"
#include "game/application/title_core.h"
#include "game/application/translated.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/titles/title.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CBroadcastSettings, MenusPart<CBroadcastSettings>) = { 0x398, {
    FIELD(DialogBroadcast_Channel),
    FIELD(DialogBroadcast_Login),
    FIELD(DialogBroadcast_Password),
    FIELD_THEN(DialogBroadcast_Resolution, DialogBroadcast_OnResolution),
    FIELD(DialogBroadcast_VideoMaxKbps),
    FIELD(DialogBroadcast_VideoTargetFps),
    FIELD(DialogBroadcast_VideoCpuUsage),
    FIELD(DialogBroadcast_AudioEnable),
    FIELD(DialogBroadcast_AudioVolumePlayback, .Max = 1),
    FIELD(DialogBroadcast_AudioVolumeRecorder, .Max = 1),
    FIELD(DialogBroadcast_UserOutput),
    ACTION(DialogBroadcast_StartStop),
} };
// clang-format on

static constexpr struct SPictureSize {
    // The sizes go from the largest to the smallest, because `FindSize` takes the first one that
    // fits. The position in this list is also the value of `DialogBroadcast_Resolution`.
    u32 Width, Height;
    const char* Name;
} kSizes[] = { { 1920, 1080, "1920x1080 (16/9)" }, { 1280, 720, "1280x720 (16/9)" }, { 854, 480, "854x480 (16/9)" } };

// An index past the end gives the last and smallest size, so 7 gives 854x480.
static const SPictureSize& GetSize(u32 index) { return kSizes[std::min<size_t>(index, std::size(kSizes) - 1)]; }

// Returns the index of the largest size whose height is not above `height`, or 0 if there is none.
static u32 FindSize(u32 height)
{
    // For a height of 800, the entry with 1080 is skipped and the one with 720 is taken, which
    // gives 1.
    const auto* const size =
        std::ranges::find_if(kSizes, [=](const SPictureSize& each) { return each.Height <= height; });
    // A height of 400 fits no entry. The result is then 0, which stands for 1920x1080.
    return size == std::end(kSizes) ? 0 : u32(size - kSizes);
}

// Without the frame or an account, nothing changes and the members keep their values. The frame is
// made visible only if a broadcast is already running, and `DialogBroadcast_UpdateStatus` does
// nothing for a hidden frame.
void CBroadcastSettings::DialogBroadcast_Load(CControlBase* dialog)
{
    constexpr const char* kChannels[] = { "Twitch" };
    // The order has to match `CpuUsageLevel`, where 0 is low, 1 medium and 2 high, because the
    // chosen position is passed on as the level.
    constexpr const char* kUsages[] = { "|EncoderCpuUsage|Low", "|EncoderCpuUsage|Medium", "|EncoderCpuUsage|High" };
    const auto* const account = GetSignedInOrCurrentAccount();
    CControlBase* const frame = FindControlByName(dialog, "FrameBroadcast");
    if (!frame || !account) return;
    SetControlVisible(frame, m_Service && m_Service->GetState() == CGameBroadcast::EState::Streaming);
    const auto& stored = account->Broadcast;
    DialogBroadcast_Channel = 0;
    DialogBroadcast_Login = stored.Login;
    // The account keeps the password as UTF-8, while the entry works with wide text.
    // `DialogBroadcast_Store` converts it back.
    DialogBroadcast_Password = FromUtf8(account->GetBroadcastPassword());
    // Only the stored height decides which size is selected. The stored width is not read.
    DialogBroadcast_Resolution = FindSize(stored.Height);
    DialogBroadcast_VideoMaxKbps = stored.MaxKbps;
    DialogBroadcast_VideoTargetFps = stored.FramesPerSecond;
    // There are only three names to choose from, so a stored level of 7 is shown as 2, which is
    // high.
    DialogBroadcast_VideoCpuUsage = std::min(stored.Cpu, 2u);
    DialogBroadcast_AudioEnable = stored.HasAudio;
    DialogBroadcast_AudioVolumePlayback = stored.PlaybackVolume;
    DialogBroadcast_AudioVolumeRecorder = stored.RecordingVolume;

    // The second name in each pair is that of a member in the part table above. Whoever renames a
    // member has to change it in both places.
    BindMenuControls(Menus, frame,
                     { { "EntryLogin", "DialogBroadcast_Login" },
                       { "EntryPassword", "DialogBroadcast_Password" },
                       { "EntryVideoMaxKbps", "DialogBroadcast_VideoMaxKbps" },
                       { "EntryVideoTargetFps", "DialogBroadcast_VideoTargetFps" },
                       { "ButtonAudio", "DialogBroadcast_AudioEnable" },
                       { "SliderVolumePlayback", "DialogBroadcast_AudioVolumePlayback" },
                       { "SliderVolumeRecorder", "DialogBroadcast_AudioVolumeRecorder" },
                       { "EntryUserOutput", "DialogBroadcast_UserOutput", { .IsDisabled = true } },
                       { "ButtonStartStop", "DialogBroadcast_StartStop" } });
    // No member here holds a target data rate, so the control for it is hidden.
    SetControlVisible(FindControlByName(frame, "EntryVideoTargetKbps"), false);
    const auto bindNames = [&](const char* control, const char* member, std::span<const char* const> names) {
        BindEnumAndState(FindNamed<CControlEnum>(frame, control), &Menus, member, names, {});
    };
    // These names need the same order as `kSizes`, since `GetSize` uses the chosen position as an
    // index. A size added there needs a name here too.
    const char* const sizes[] = { kSizes[0].Name, kSizes[1].Name, kSizes[2].Name };
    bindNames("EnumChannel", "DialogBroadcast_Channel", kChannels);
    bindNames("EnumResolution", "DialogBroadcast_Resolution", sizes);
    bindNames("EnumVideoCpuUsage", "DialogBroadcast_VideoCpuUsage", kUsages);
    DialogBroadcast_UpdateStatus(dialog);
}

void CBroadcastSettings::DialogBroadcast_Store(CControlBase* dialog) const
{
    auto* const account = GetSignedInOrCurrentAccount();
    // `DialogBroadcast_Load` fills nothing in under the same conditions. Storing anyway could
    // replace the profile's values with the defaults of the members, such as an empty login.
    if (!account || !FindControlByName(dialog, "FrameBroadcast")) return;
    // Width and height both come from the table, so a profile with a height of 768 is stored again
    // as 1280x720.
    const SPictureSize& size = GetSize(DialogBroadcast_Resolution);
    // This replaces the whole struct. A field that is not named here goes back to its default, so
    // a new setting has to be added to this list.
    account->Broadcast = { .Login = DialogBroadcast_Login,
                           .Width = size.Width,
                           .Height = size.Height,
                           .MaxKbps = DialogBroadcast_VideoMaxKbps,
                           .FramesPerSecond = DialogBroadcast_VideoTargetFps,
                           .Cpu = DialogBroadcast_VideoCpuUsage,
                           .HasAudio = DialogBroadcast_AudioEnable,
                           .PlaybackVolume = DialogBroadcast_AudioVolumePlayback,
                           .RecordingVolume = DialogBroadcast_AudioVolumeRecorder };
    // The password is set apart from the struct, and both have to be in place before the profile
    // is saved.
    account->SetBroadcastPassword(ToUtf8(DialogBroadcast_Password));
    if (Menus.App) Menus.App->SaveCurrentProfile();
}

void CBroadcastSettings::DialogBroadcast_OnResolution()
{
    // The streaming service proposes values for the new resolution, such as the data rate. Without the service, the
    // player's values stay.
    if (!m_Service || m_Service->GetState() == CGameBroadcast::EState::None) return;
    const SPictureSize& size = GetSize(DialogBroadcast_Resolution);
    // The frame rate goes in as a wish and may come back changed, which is why it is written to
    // its member again below.
    const auto usual = m_Service->GetDefaultParams(size.Width, size.Height, DialogBroadcast_VideoTargetFps);
    DialogBroadcast_VideoMaxKbps = usual.MaxKbps;
    DialogBroadcast_VideoTargetFps = usual.FramesPerSecond;
    DialogBroadcast_VideoCpuUsage = usual.CpuUsageLevel;
}

void CBroadcastSettings::DialogBroadcast_StartStop()
{
    if (!m_Service) return;
    const SPictureSize& size = GetSize(DialogBroadcast_Resolution);
    // Only the state `Streaming` leads to `Stop`. A press in any other state, also while
    // connecting, reaches `Start`.
    if (m_Service->GetState() == CGameBroadcast::EState::Streaming) return m_Service->Stop();
    // These values are matched by position, and those of the video are all `u32`. The compiler
    // would not notice if two of them were swapped.
    m_Service->Start(
        { DialogBroadcast_Login, ToUtf8(DialogBroadcast_Password) },
        { size.Width, size.Height, DialogBroadcast_VideoMaxKbps, DialogBroadcast_VideoTargetFps,
          DialogBroadcast_VideoCpuUsage },
        { DialogBroadcast_AudioEnable, DialogBroadcast_AudioVolumePlayback, DialogBroadcast_AudioVolumeRecorder });
}

// The streaming service.

CBroadcastSettings::~CBroadcastSettings()
{
    // The command calls a method of this object, so it must not run once the object is gone. It is
    // null if the service was never initialised.
    if (m_PollCmd) m_PollCmd->Stop();
}

void CBroadcastSettings::InitService()
{
    if (!m_Service) m_Service = std::make_unique<CGameBroadcast>(Menus.App->Viewport);
    // If `Init` fails, the service stays without being polled, and a later call tries again. A
    // command that already exists is kept, so that the service is not polled twice in a frame.
    if (!m_Service->Init() || m_PollCmd) return;
    m_PollCmd = new CMwCmdFastCall(MwBind<&CBroadcastSettings::PollService>(*this));
    m_PollCmd->SelectBuffer(kMomentUpdate);
    m_PollCmd->Start();
}

CFastStringInt CBroadcastSettings::GetGameInfo() const
{
    const auto* const platform = dynamic_cast<const CGameDrovaSphere*>(Menus.App.Get());
    // The cast also gives null if there is no application, so that case ends with the plain name
    // as well.
    if (!platform || !platform->LoadedDrovaTitle || !platform->LoadedCore) return u"DrovaSphere";
    return MakeBroadcastGameInfo(platform->LoadedDrovaTitle->Name, Widen(platform->LoadedCore->DisplayName));
}

void CBroadcastSettings::PollService()
{
    // Polling comes first, so that the status below shows the state reached in this frame.
    m_Service->Poll();
    m_Service->SetGameInfo(GetGameInfo());
    DialogBroadcast_UpdateStatus(Menus.FindSystemDialog("FrameDialogGraphicSettings"));
}

void CBroadcastSettings::DialogBroadcast_UpdateStatus(CControlBase* dialog)
{
    using enum CGameBroadcast::EState;
    CControlBase* const frame = FindControlByName(dialog, "FrameBroadcast");
    if (!m_Service || !frame || !frame->GetIsVisible()) return;
    const CGameBroadcast::EState state = m_Service->GetState();
    // This relies on the order of `EState`, in which `FindingServer` lies between the two. `Ready`
    // is outside the range, so the button then offers to start.
    const bool isConnecting = state >= LoggingIn && state <= Preparing;
    SetControlText(FindControlByName(frame, "ButtonStartStop"), Translated(state == Streaming ? u"|Broadcasting|Stop"
                                                                           : isConnecting     ? u"|Broadcasting|Cancel"
                                                                                          : u"|Broadcasting|Start"));
    CFastStringInt output;
    if (state == Streaming) output = Translated(u"|Broadcasting|Streaming");
    if (isConnecting) output = Translated(u"|Broadcasting|Connecting...");
    // The line break is needed only between two texts. A warning during a broadcast goes on a
    // second line, while an error in the state `Idle` stands alone.
    if (!output.empty() && !m_Service->ErrorText.empty()) output += u'\n';
    DialogBroadcast_UserOutput = output + m_Service->ErrorText;
    // The entry is bound to the member, and is refreshed here because the text has just changed.
    RefreshControl(FindControlByName(frame, "EntryUserOutput"));
}
