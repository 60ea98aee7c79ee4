/*
 * Streams the game's picture and sound through an installed broadcast kit. After Init, a start
 * passes through login, server search and preparation, each begun by the callback of the step
 * before, and Poll drives these callbacks and starts the stream once it is ready. A failed step
 * returns to Idle, from which Start may be called again. m_State guards the order of calls, and a
 * null m_Kit means that Init has not succeeded.
 */
#include "game/dialogs/player/broadcast.h"

#include "core/text/encode.h"
#include "game/application/translated.h"
#include "hms/view/viewport.h"
#include "platform/text.h"
#include "system/engine.h"

#include <algorithm>

static constexpr const char16_t* kInitFailed = u"Twitch initialization failed";

// Returns a setting by which this program identifies itself to the service, or an empty text if it is missing.
static CFastString ReadBroadcastSetting(const char* key)
{
    return CSystemEngine::s_Instance->GetSettings().ReadIniString(key);
}

// Prefers the certificates in the shared cache if that file exists, else takes those in the data
// folder.
static const CSystemFid* FindCertificates()
{
    const CSystemEngine& system = *CSystemEngine::s_Instance;
    const CSystemFid* const newer = system.GetSharedFolder()->GetFidByPath(u"PacksCache\\curl-ca-bundle.crt");
    return newer && newer->Exists() ? newer : system.GetDataFolder()->GetFidByPath(u"curl-ca-bundle.crt");
}

bool CGameBroadcast::Init()
{
    if (m_Kit) return true;
    CBroadcastKit* const kit = CBroadcastKit::s_Installed;
    ErrorText = kit ? u"" : u"Twitch loading failed";
    if (!kit) return false;
    const CSystemFid* const certificates = FindCertificates();
    // Results above 0 are errors here and in the callbacks. Zero and negative results let the work
    // go on.
    if (!certificates || kit->Init(ReadBroadcastSetting("BroadcastClientId"), certificates->GetFullFileName()) > 0) {
        ErrorText = kInitFailed;
        return false;
    }
    // Set only after success, so a failed Init can be repeated and the other methods do not use a
    // kit that is not ready.
    m_Kit = kit;
    m_State = EState::Idle;
    return true;
}

void CGameBroadcast::Shutdown()
{
    if (!m_Kit) return;
    Stop();
    if (m_Source) m_Source->FrameCapture = {}; // Stop does not remove the capture if the service fails to stop
    // m_Kit is already null while the kit shuts down.
    std::exchange(m_Kit, nullptr)->Shutdown();
    m_State = EState::None;
}

void CGameBroadcast::Start(const SAccount& account, CBroadcastKit::SVideo video, const SAudio& audio)
{
    constexpr u32 kBlock = 16;
    // Refuses a start during login, preparation or streaming. It also refuses before Init, so
    // m_Kit is not null below.
    if (account.Login.empty() || (m_State != EState::Idle && m_State != EState::Ready)) return;
    ErrorText.clear();
    // Rounds both sizes up to a multiple of 16: 1080 gives 1095 / 16 = 68, thus 1088, while 1920
    // stays 1920.
    video.Width = (video.Width + kBlock - 1) / kBlock * kBlock;
    video.Height = (video.Height + kBlock - 1) / kBlock * kBlock;
    video.CpuUsageLevel = std::min(video.CpuUsageLevel, 2u);
    m_Video = video;
    m_Audio = audio;
    // A stream prepared for the same account can start at once. Another account has to go through
    // the whole chain again.
    if (m_State == EState::Ready && account == m_Account) return StartStreaming();
    m_State = EState::LoggingIn;
    m_Account = account;
    m_Kit->RequestAuthToken(account.Login, account.Password, ReadBroadcastSetting("BroadcastClientSecret"), &m_Token,
                            [this](s32 error) { OnToken(error); });
}

void CGameBroadcast::OnToken(s32 error)
{
    constexpr s32 kNoClient = 24;
    if (error > 0) {
        m_State = EState::Idle;
        m_Token.clear();
        ErrorText = error == kNoClient ? kInitFailed : Translated(u"|Broadcast|Wrong login or password");
        return;
    }
    m_State = EState::FindingServer;
    m_Servers.clear();
    m_Kit->GetIngestServers(m_Token, &m_Servers, [this](s32 result) { OnServers(result); });
    // Sends a text that was set before there was a token to send it with.
    if (!m_GameInfo.empty()) m_Kit->SetGameInfo(m_Token, m_GameInfo);
}

void CGameBroadcast::OnServers(s32 error)
{
    if (error > 0 || m_Servers.empty()) {
        m_State = EState::Idle; // the player may try again
        ErrorText = Translated(u"|Broadcast|No Twitch server found");
        return;
    }
    m_State = EState::Preparing;
    // Takes the server marked as default, or the first one. The list is not empty here.
    const auto usual = std::ranges::find_if(m_Servers, &CBroadcastKit::SServer::IsDefault);
    m_Kit->PrepareStream(m_Token, usual == m_Servers.end() ? m_Servers[0] : *usual,
                         [this](s32 result) { OnPrepared(result); });
}

// Does not start the stream itself. Poll notices the change to Ready and does that.
void CGameBroadcast::OnPrepared(s32 error) { m_State = error > 0 ? EState::Idle : EState::Ready; }

void CGameBroadcast::StartStreaming()
{
    if (m_Audio.IsEnabled) {
        m_Kit->SetVolume(0, m_Audio.Playback);
        m_Kit->SetVolume(1, m_Audio.Microphone);
    }
    // If the kit refuses, the state stays Ready and no capture is installed.
    if (!CheckAndTellWarning(m_Kit->Start(m_Video, m_Audio.IsEnabled))) return;
    m_State = EState::Streaming;
    m_IsVideoPaused = false;
    if (!m_Source) return;
    // The capture uses the rounded size, so its frames match what the kit was started with. A
    // submitted frame ends a pause, so the next halt in drawing can pause the video again.
    m_Source->FrameCapture = { { m_Video.Width, m_Video.Height }, m_Video.FramesPerSecond, [this](auto pixels) {
                                  m_Kit->SubmitVideoFrame(pixels);
                                  m_IsVideoPaused = false;
                              } };
}

void CGameBroadcast::Stop()
{
    // If the kit fails to stop, the state remains Streaming, so that Stop can be tried again.
    if (m_State != EState::Streaming || !CheckAndTellWarning(m_Kit->Stop())) return;
    m_State = EState::Ready;
    if (m_Source) m_Source->FrameCapture = {};
}

bool CGameBroadcast::CheckAndTellWarning(s32 result)
{
    constexpr s32 kNoMicrophone = -998;
    ErrorText.clear();
    // This result is negative and thus counts as success: the stream runs on, and the player is
    // told only if the microphone was to be heard.
    if (result == kNoMicrophone && m_Audio.Microphone > 0) ErrorText = Translated(u"|Broadcast|Cannot use microphone");
    return result <= 0;
}

void CGameBroadcast::Poll()
{
    if (!m_Kit) return;
    // While nothing is drawn no frames arrive, so the kit is told once, not at each poll.
    if (m_State == EState::Streaming && !m_IsVideoPaused && CHmsViewport::s_IsDrawingDisabled) {
        m_Kit->PauseVideo();
        m_IsVideoPaused = true;
    }
    // Taken before the callbacks run. A stream that Stop has brought back to Ready does not
    // restart, because `before` is then Ready as well.
    const EState before = m_State;
    m_Kit->PollTasks();
    if (before < EState::Ready && m_State == EState::Ready) StartStreaming();
}

void CGameBroadcast::SetGameInfo(const CFastStringInt& text)
{
    constexpr size_t kMaxSize = 255;
    CFastString info = ToUtf8(text);
    // The limit counts UTF-8 bytes, not characters, so the text is cut after the conversion.
    info.resize(GetFittingUtf8Size(info, kMaxSize));
    // An unchanged text is not sent again. Without a kit the text is not even remembered.
    if (!m_Kit || std::exchange(m_GameInfo, info) == info) return;
    if (m_State > EState::LoggingIn) m_Kit->SetGameInfo(m_Token, m_GameInfo);
}

CBroadcastKit::SVideo CGameBroadcast::GetDefaultParams(u32 width, u32 height, u32 framesPerSecond) const
{
    // Keeps the frame rate from 10 to 60, so 144 becomes 60 and 5 becomes 10.
    CBroadcastKit::SVideo video = { width, height, 0, std::clamp(framesPerSecond, 10u, 60u) };
    if (m_Kit) m_Kit->GetDefaultParams(video);
    return video;
}

CFastStringInt MakeBroadcastGameInfo(const CFastStringInt& title, const CFastStringInt& game)
{
    // Puts the game before the title without naming it twice. With the game "Sky", "Cup" and "SKY
    // Cup" both become "Sky: Cup", while "Sky" and "Skyline" stay as they are, because no space
    // follows the name.
    if (game.empty()) return title;
    if (!EqualsNoCase(std::u16string_view(title).substr(0, game.size()), game)) return game + u": " + title;
    return title.size() > game.size() && title[game.size()] == u' ' ? game + u": " + title.substr(game.size() + 1)
                                                                    : title;
}
