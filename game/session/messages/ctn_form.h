#pragma once

#include "game/session/messages/game_form.h"
#include "game/session/messages/payload.h"

// A message about maps, about places for players and spectators, or about what a server wants of its players.
class CGameCtnNetForm : public CGameNetForm {
    MW_CLASS(CGameCtnNetForm, CGameNetForm)

    enum EKind : u8 {
        MapRequest = 4,
        MapFile,
        SeatRequest, // to play, or to watch
        SeatAnswer,
        RefereeLeft,
        ValidationSeed,
        MapResources,
        DecorationChecksum,
        RefereeRequest,
        RefereeAnswer,
        ForcedMods,
        Notice,
        ForcedMusic,
        PlayerSetting, // such as the player's team, or whether the player watches
        Vehicles,
    };
    static constexpr u32 kMaxMapFile = 0x100000;
    enum class ESeatRefusal : u8 { None, WrongPassword, NoPlayerPlace, NotNow = 4, TooFewPoints };
    enum EPlayerSetting : u16 { kTeam = 1, kWatches, kFollows };
    enum class ERefereeRefusal : u8 { None, WrongPassword, AlreadyOne = 3, NotNow };

    explicit CGameCtnNetForm(EKind kind = EKind(0)) : Kind(kind) {}
    void ArchiveFields(SNetFormCursor& fields) override;
    u32 GetAllowedRoutes() const override;
    bool IsCompressed() const override;

    EKind Kind;
    CGameNetPayload Payload;
};
