#pragma once

#include "game/session/messages/game_form.h"
#include "script/setting.h"

// A message about a vote, or one by which players ask a server for its maps or its mode's settings, or get them.
class CGameNetFormCallVote : public CGameNetForm {
    MW_CLASS(CGameNetFormCallVote, CGameNetForm)

    enum EKind : u8 { Started, Ballot, Result, Tally, MapsRequest, Maps, SettingsRequest, Settings };

    static constexpr u32 kMaxCommand = 200;

    explicit CGameNetFormCallVote(EKind kind = Started) : Kind(kind) {}
    void ArchiveFields(SNetFormCursor& fields) override;
    u32 GetAllowedRoutes() const override;

    EKind Kind;
    u16 VoteId = 0;
    // The method of the remote call that runs when the vote passes, and a text about its parameters. From both, each
    // machine makes the question that its player reads.
    CFastString Command, Parameter;
    CFastString Caller; // empty: a tool has called the vote
    u32 EndTime = 0;    // the game time at which the vote ends; 1: players see no time
    u8 AllowedVoters = 0;
    bool IsYesOrPassed = false; // in a ballot: the player votes yes; in a result: the vote has passed
    u8 YesCount = 0, NoCount = 0;

    struct SMapInServerList {
        CFastStringInt Name;
        // The ids are texts here, because a CMwId would stay in memory for good.
        CFastString Uid = "Unassigned", Collection = Uid, Author = Uid;
    };
    std::vector<SMapInServerList> MapList;
    CScriptSettings ServerScriptSettings;
};
