#pragma once

#include "core/commands/clock.h"
#include "game/cards/card.h"
#include "game/online/online_message.h"

// Shows a message between players. The author of a new message types it into this card, and can have the receiver's
// login checked.
class CGameControlCardMessage : public CGameCardOf<CGameNetOnlineMessage> {
    MW_CLASS(CGameControlCardMessage, CGameControlCard)

    CGameControlCardMessage();
    // Unlocks ButtonCheckLogin again, which is locked for a while after each press.
    void PreUpdateFromBoundValue() override { UpdateFromDisplayedNod(); }
    void SetDisplayedNod(CMwNod* nod) override;
    void SetEditMode(bool isEdited);

    CMwNodCall<> CheckLoginCallback;

private:
    static const SChild kChilds[];
    void OnCheckLogin();
    bool IsEdited() const { return m_IsEdited; }
    bool IsLocked() const { return !m_IsEdited; }
    bool IsAlwaysLocked() const { return true; }
    bool IsCheckTooEarly() const { return !IsTimeReached(GetTime(), m_NextCheckTime); }
    template <auto Field> void SetOf(const TFieldType<Field>& value)
    {
        if (GetDisplayed()) GetDisplayed()->*Field = value;
    }
    CFastString GetSendDate() const; // in local time
    u32 GetDonation() const { return GetDisplayed() ? GetDisplayed()->Donation : m_Donation; }
    void SetDonation(u32 amount);

    bool m_IsEdited = false;
    u32 m_NextCheckTime = 0;
    u32 m_Donation = 0; // kept here while there is no message
};
