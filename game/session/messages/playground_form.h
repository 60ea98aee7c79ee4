#pragma once

#include "game/players/page_answers.h"
#include "game/session/messages/game_form.h"

// What players see and do around the game itself. The kind says which of the fields are sent.
class CGameNetFormPlayground : public CGameNetForm {
    MW_CLASS(CGameNetFormPlayground, CGameNetForm)

    enum EKind : u8 {
        Interface = 1, // the state of the interface is sent in `Difference`
        Notice,
        PageAnswer,
        Page,
        LadderResults,
        ScriptVariables = 8, // the variables are sent in `Difference`
        Buddy,               // a friend has come online
        PlayerValue = 11,
    };

    explicit CGameNetFormPlayground(EKind kind = Interface) : Kind(kind) {}
    void ArchiveFields(SNetFormCursor& fields) override;
    u32 GetAllowedRoutes() const override;

    EKind Kind;
    struct {
        u32 FormerCrc = 0, NewCrc = 0; // checksums of the state before and after the change; 0 for script variables
        std::vector<u8> Packed;        // compressed, with the former state as dictionary
    } Difference;
    struct {
        CFastString AvatarLogin;
        CFastStringInt Text;
        u8 AvatarVariant = 0, Sound = 0, SoundVariant = 0, Level = 0;
    } NoticeShown;
    struct {
        CFastString PageId, Answer;
        u8 Revision = 0;
        std::vector<SPlayerPageAnswer::SEntry> Entries;
    } Answered;
    struct {
        u8 Revision = 0;
        u32 TimeOut = 0; // in ms: how long the page stays; 0: it has no end
        bool HidesOnClick = false;
        CFastString Xml;
    } PageShown;
    struct SPlayerResult {
        float Points = 0;
        std::array<u8, 3> WinsDrawsLosses = {};
        CFastString Login;
    };
    std::vector<SPlayerResult> Results;
    struct {
        CFastString Login;
        CFastStringInt NickName, Text;
    } Friend;
    u32 Value = 0; // for LadderResults, Buddy and PlayerValue
};
