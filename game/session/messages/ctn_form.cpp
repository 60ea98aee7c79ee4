/*
 * Carries messages about maps, seats and server demands as a kind byte and a payload of raw bytes.
 * `ArchiveFields` lets the base class handle `Target` and `Sender`, then the kind, then the
 * payload, and at last `CheckContent` compares the bytes with the layout of that kind. This check
 * runs on writing too, so a new kind needs a case there before it can be sent.
 */
#include "game/session/messages/ctn_form.h"

MW_CLASS_TABLE(CGameCtnNetForm) = {
    .ClassId = 0x030CB000,
};

// Returns the ways that the message may go. Most kinds may only come from the server, so that no player can decide for
// others.
u32 CGameCtnNetForm::GetAllowedRoutes() const
{
    if (Kind == DecorationChecksum) return kFromServer | kToServer;
    // A new kind that players send has to be listed here, or it counts as the server's and is
    // ignored when a player sends it.
    const bool isQuestion = Kind == MapRequest || Kind == SeatRequest || Kind == RefereeLeft || Kind == RefereeRequest;
    return isQuestion ? kToServer : kFromServer;
}

bool CGameCtnNetForm::IsCompressed() const
{
    return Kind == MapResources || Kind == DecorationChecksum || Kind == ForcedMods || Kind == Notice ||
           Kind == Vehicles;
}

static void CheckContent(CGameCtnNetForm::EKind kind, CGameNetPayloadCheck payload)
{
    constexpr u32 kChecksum = 32, kDigest = 16;
    switch (kind) {
    case CGameCtnNetForm::MapRequest:
        payload.Id();
        return payload.End();
    case CGameCtnNetForm::MapFile:
        // An unassigned id means that there is no map. The payload then ends right after the id,
        // and a further byte is refused.
        if (payload.Id()) {
            const u32 size = payload.Nat32();
            // The size has to match the bytes that follow exactly. A file of one byte makes a
            // payload of 8 + 4 + 1 = 13 bytes: id, size and content.
            payload.Check(size <= CGameCtnNetForm::kMaxMapFile);
            payload.Skip(size);
        }
        return payload.End();
    case CGameCtnNetForm::SeatRequest:
        payload.Skip(sizeof(u32) + kDigest);
        return payload.End();
    case CGameCtnNetForm::SeatAnswer:
    case CGameCtnNetForm::RefereeAnswer:
        payload.Skip(2);
        return payload.End();
    case CGameCtnNetForm::RefereeLeft:
        payload.Skip(1);
        return payload.End();
    case CGameCtnNetForm::ValidationSeed:
        payload.Skip(4);
        return payload.End();
    case CGameCtnNetForm::MapResources:
    case CGameCtnNetForm::Vehicles:
        return; // the code that reads these lists checks them
    case CGameCtnNetForm::DecorationChecksum:
        // Unlike in `MapRequest`, an unassigned id is refused here.
        for (int i = 0; i < 2; ++i) payload.Check(payload.Id());
        payload.Skip(kChecksum);
        return payload.End();
    case CGameCtnNetForm::RefereeRequest:
        payload.Skip(kDigest);
        return payload.End();
    case CGameCtnNetForm::ForcedMods: {
        constexpr u32 kMaxMods = 16;
        payload.Skip(sizeof(u32));
        const u32 count = payload.Nat32();
        // The count is limited before the loop, so that a false one cannot set its length.
        payload.Check(count <= kMaxMods);
        for (u32 i = 0; i < count; ++i) {
            payload.Texts(1, 128);
            payload.FileRef();
        }
        return payload.End();
    }
    case CGameCtnNetForm::Notice: {
        const u8 notice = payload.Nat8();
        payload.Check(1 <= notice && notice <= 20);
        payload.Skip(1);
        payload.Texts(3, 1024);
        return payload.End();
    }
    case CGameCtnNetForm::ForcedMusic:
        payload.Skip(sizeof(u32));
        payload.FileRef();
        return payload.End();
    case CGameCtnNetForm::PlayerSetting: {
        const u16 setting = payload.Nat16();
        payload.Check(1 <= setting && setting <= 3);
        payload.Skip(4);
        return payload.End();
    }
    }
    payload.Check(false); // refuses messages of an unknown kind
}

void CGameCtnNetForm::ArchiveFields(SNetFormCursor& fields)
{
    CGameNetForm::ArchiveFields(fields);
    u8 kind = Kind;
    fields.DoNat8(&kind);
    Kind = EKind(kind);
    // The kind has to be known by now, because a map file has a payload length of four bytes and
    // the other kinds have one of two.
    Payload.ArchiveFields(fields, Kind == MapFile);
    CheckContent(Kind, { fields, Payload.Bytes });
}
