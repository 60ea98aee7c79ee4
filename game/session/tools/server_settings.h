#pragma once

#include "core/text/text.h"
#include "game/online/ctn_server_info.h"

class CClassicArchive;
class CGameCtnNetwork;

// Settings that the host of a game makes. Each function returns why it has refused, or an empty text if the setting is
// made. A function that refuses changes nothing. ApplyNextLadderMode also returns an empty text if the master server
// has no ladder, but changes nothing then. "Next" settings count from the next map on.
CFastString ApplyServerName(CGameCtnNetwork& session, const CFastStringInt& name);
CFastString ApplyServerComment(CGameCtnNetwork& session, const CFastStringInt& comment);
// Tells the master server whether to show this server in its public list. 0: shown; 1: hidden; 2: hidden from "Ostrel".
// Only the master server knows what that means.
CFastString ApplyHideServer(CGameCtnNetwork& session, s32 hides);
CFastString ApplyServerPassword(CGameCtnNetwork& session, const CFastString& password);
CFastString ApplySpectatorPassword(CGameCtnNetwork& session, const CFastString& password);
CFastString ApplyRefereePassword(CGameCtnNetwork& session, const CFastString& password);
CFastString ApplyNextMaxPlayers(CGameCtnNetwork& session, s32 count);
CFastString ApplyNextMaxSpectators(CGameCtnNetwork& session, s32 count);
CFastString ApplyP2PUpload(CGameCtnNetwork& session, bool isOn);
CFastString ApplyP2PDownload(CGameCtnNetwork& session, bool isOn);
CFastString ApplyMapDownload(CGameCtnNetwork& session, bool isAllowed);
CFastString ApplyNextLadderMode(CGameCtnNetwork& session, s32 mode);
CFastString ApplyNextVehicleNetQuality(CGameCtnNetwork& session, s32 qualityForDisplay);
CFastString ApplyRefereeMode(CGameCtnNetwork& session, s32 mode);
CFastString ApplyNextUseChangingValidationSeed(CGameCtnNetwork& session, bool flagWithoutEffect);
CFastString ApplyClientInputsMaxLatency(CGameCtnNetwork& session, s32 msWithoutEffect);
CFastString ApplyAutoSaveReplays(CGameCtnNetwork& session, bool isOn);
CFastString ApplyAutoSaveValidationReplays(CGameCtnNetwork& session, bool flagWithoutEffect);

// The settings that tools can read and give back all at once.
struct SServerOptions {
    CFastStringInt Name, Comment;
    CFastString Password, PasswordForSpectator, RefereePassword;
    s32 HideServer = 0;
    template <class T> struct SNowAndNext {
        T Now = {}, Next = {};
    };
    SNowAndNext<s32> MaxPlayers, MaxSpectators, LadderMode, VehicleNetQuality;
    SNowAndNext<bool> UseChangingValidationSeed;
    bool IsP2PUpload = false, IsP2PDownload = false;
    float LadderServerLimitMax = 0, LadderServerLimitMin = 0;
    s32 CallVoteTimeOut = 0;
    float CallVoteRatio = 0;
    bool AllowMapDownload = false, AutoSaveReplays = false, AutoSaveValidationReplays = false;
    s32 RefereeMode = 0, ClientInputsMaxLatency = 0;
};
SServerOptions FillServerOptions(const CGameCtnNetwork& session);

// How one option is set and saved, and who may change it. A new option also needs a member and a function above, a
// place in FillServerOptions, two methods in server_methods.cpp, and its part in GetServerOptions and SetServerOptions:
// server_options.cpp.
struct SServerOption {
    const char* Method; // the method that sets this option alone; files name the option by it
    CFastString (*Apply)(CGameCtnNetwork& session, const SServerOptions& options);
    void (*Archive)(CClassicArchive& archive, SServerOptions& options);
    // Null if every admin may change the option. Otherwise only the SuperAdmin may change it, and the error message for
    // other admins calls the option by this name.
    const char* NameIfSuperAdminOnly = nullptr;
};
std::span<const SServerOption> ListServerOptions();
std::vector<u8> WriteServerOption(const SServerOption& option, SServerOptions options);

// Applies the options that differ from the present ones, one after the other, until one is refused. Returns the reason
// for the refusal; the options before the refused one have changed then. Without `asSuperAdmin`, some options are
// refused.
CFastString ApplyServerOptions(CGameCtnNetwork& session, const SServerOptions& options, bool asSuperAdmin);
