#pragma once

#include "core/commands/clock.h"
#include "game/cards/card.h"
#include "game/online/online_message.h"

// A message between players. Whoever writes one types it into this card, and may ask whether the receiver is known.
class CGameControlCardMessage : public CGameCardOf<CGameNetOnlineMessage> {
    MW_CLASS(CGameControlCardMessage, CGameControlCard)

    CGameControlCardMessage();
    void PreUpdateFromBoundValue() override { UpdateStates(); } // the login may be asked about again
    void SetDisplayedNod(CMwNod* nod) override;
    void SetEditMode(bool isEdited);

    CMwNodCall<> CheckLoginCallback;

private:
    static const SChild kChilds[];
    void OnCheckLogin();
    bool IsEdited() const { return m_IsEdited; }
    bool IsLocked() const { return !m_IsEdited; }
    bool IsNeverEdited() const { return true; }
    bool IsCheckTooEarly() const { return !IsTimeReached(GetTime(), m_NextCheckTime); }
    template <auto Field> void SetOf(const TFieldType<Field>& value)
    {
        if (GetDisplayed()) GetDisplayed()->*Field = value;
    }
    CFastString GetSendDate() const; // by the player's clock
    u32 GetDonation() const { return GetDisplayed() ? GetDisplayed()->Donation : m_Donation; }
    void SetDonation(u32 amount);

    bool m_IsEdited = false;
    u32 m_NextCheckTime = 0;
    u32 m_Donation = 0; // while there is no message
};
