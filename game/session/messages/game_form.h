#pragma once

#include "net/form/nod.h"

// A message that a player or the server sends to others through the session.
class CGameNetForm : public CNetNod {
    MW_CLASS(CGameNetForm, CNetNod)

    // Values of `Target` and `Sender` that are not the ids of players.
    static constexpr u8 kToReferees = 253, kServer = 254, kToAll = 255;

    // The ways that a message may go. A message that comes another way is ignored.
    enum ERoute : u32 { kFromServer = 1, kToServer = 2, kBetweenPlayers = 4 };
    virtual u32 GetAllowedRoutes() const { return kFromServer | kToServer | kBetweenPlayers; }

    void ArchiveFields(SNetFormCursor& fields) override; // derived classes call this function first
    bool IsReliable() const override { return true; }
    bool IsCompressed() const override { return true; }

    static constexpr u32 kMaxLogin = 46;
    // Text that takes more than `max` bytes in UTF-8 is cut when it is written, behind a whole character.
    static void DoTextCutToFit(SNetFormCursor& fields, CFastString* text, u32 max);
    static void DoTextCutToFit(SNetFormCursor& fields, CFastStringInt* text, u32 max);
    // When a list is read, it grows item by item, so that a false count takes no memory.
    template <class T, class F> static void DoList(SNetFormCursor& fields, std::vector<T>& list, u16 max, F doItem)
    {
        if (list.size() > max) fields.Refuse("a list too long");
        u16 count = u16(list.size());
        fields.DoNat16(&count);
        if (count > max) fields.Refuse("a list too long");
        if (!fields.IsWriting) list.clear();
        for (u16 i = 0; i < count; ++i) doItem(fields.IsWriting ? list[i] : list.emplace_back());
    }

    u8 Target = kToAll;
    u8 Sender = 255; // 255 stands for nobody
};
