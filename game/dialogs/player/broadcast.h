#pragma once

#include "core/nod_link.h"
#include "core/text/text.h"

#include <functional>

// Sends the picture and sound of the game to a live service. The engine itself cannot do that. A program that can do it
// sets `s_Installed`.
class CBroadcastKit {
public:
    static inline CBroadcastKit* s_Installed = nullptr;

    struct SVideo {
        u32 Width = 0, Height = 0, MaxKbps = 0, FramesPerSecond = 0;
        u32 CpuUsageLevel = 0; // 0: low, 1: medium, 2: high
    };
    struct SServer {
        CFastString Name, Url;
        bool IsDefault = false;
    };
    using FServers = std::vector<SServer>;
    // Results above 0 are errors, those below 0 are warnings. Functions with `done` call it later, within PollTasks.
    using FDone = std::function<void(s32 error)>;

    virtual s32 Init(const CFastString& clientId, const CFastStringInt& certificates) = 0;
    virtual void Shutdown() = 0; // drops each `done` that is still to be called
    virtual void PollTasks() = 0;
    virtual void RequestAuthToken(const CFastString& login, const CFastString& password,
                                  const CFastString& clientSecret, CFastString* token, FDone done) = 0;
    virtual void GetIngestServers(const CFastString& token, FServers* servers, FDone done) = 0;
    virtual void PrepareStream(const CFastString& token, const SServer& server, FDone done) = 0;
    virtual void GetDefaultParams(SVideo& video) = 0; // fills in the values that follow from size and frame rate
    virtual s32 Start(const SVideo& video, bool hasAudio) = 0;
    virtual void SubmitVideoFrame(std::span<const u8> pixels) = 0; // BGRA
    virtual void SetVolume(u32 device, float volume) = 0;          // device 0 is the game, 1 the microphone
    virtual void PauseVideo() = 0;
    virtual s32 Stop() = 0;
    virtual void SetGameInfo(const CFastString& token, const CFastString& text) = 0;

protected:
    ~CBroadcastKit() = default;
};

// Shows the game to others while it is played. If something goes wrong, `ErrorText` may tell what.
class CGameBroadcast {
public:
    explicit CGameBroadcast(const CMwNodLink<CHmsViewport>& source) : m_Source(source) {}
    CGameBroadcast(const CGameBroadcast&) = delete;
    ~CGameBroadcast() { Shutdown(); }

    enum class EState { None, Idle, LoggingIn, FindingServer, Preparing, Ready, Streaming };
    struct SAccount {
        CFastString Login, Password;
        bool operator==(const SAccount&) const = default;
    };
    struct SAudio {
        bool IsEnabled = false;
        float Playback = 0, Microphone = 0;
    };

    bool Init();
    void Shutdown();
    void Start(const SAccount& account, CBroadcastKit::SVideo video, const SAudio& audio);
    void Stop();
    void Poll(); // once a frame
    void SetGameInfo(const CFastStringInt& text);
    CBroadcastKit::SVideo GetDefaultParams(u32 width, u32 height, u32 framesPerSecond) const;
    EState GetState() const { return m_State; }

    CFastStringInt ErrorText;

private:
    void OnToken(s32 error);
    void OnServers(s32 error);
    void OnPrepared(s32 error);
    void StartStreaming();
    bool CheckAndTellWarning(s32 result);

    CMwNodLink<CHmsViewport> m_Source;
    EState m_State = EState::None;
    CBroadcastKit* m_Kit = nullptr; // null while the service is not initialised
    SAccount m_Account;
    CBroadcastKit::SVideo m_Video;
    SAudio m_Audio;
    CFastString m_Token, m_GameInfo;
    CBroadcastKit::FServers m_Servers;
    bool m_IsVideoPaused = false;
};

// Returns "Velkan: Night" for the title "Velkan Night" of the game Velkan.
CFastStringInt MakeBroadcastGameInfo(const CFastStringInt& title, const CFastStringInt& game);
