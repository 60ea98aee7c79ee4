#pragma once

#include "game/drovalink/page_budget.h"
#include "game/session/play/pages.h"
#include "game/session/play/script_variables.h"

#include <unordered_map>

class CGameNetFormPlayground;
class CGameNetwork;

// What the players of this session see: pages, notices and what scripts show. On a server, CGamePlayersUI sends the
// players the interfaces that scripts have made for them.
class CGamePlayersUI final : public SGameUISession {
public:
    explicit CGamePlayersUI(CGameNetwork& session) : Variables(session), Pages(session), m_Session(session) {}

    bool IsOnline() const override;
    void SendUI(u8 playerId, const SGameUIDifference& difference) override;
    void SendServerChat(u8 playerId, const CFastStringInt& text) override;
    void SendNotice(u8 playerId, const SGameUINotice& notice) override;
    void ShowServerChat(const CFastStringInt& text) override;
    std::shared_ptr<SGameUIVariables> GetScriptVariables(u8 playerId) override;
    void Update(u32 now) override;
    void AnnounceOnlineFriend(const CFastString& login);
    CGameNetPlayerInfo* GetFirstPlayerAtScreen() const; // the player who sees pages here

    CGameNetScriptVarSync Variables;
    CGameShownPages Pages;
    // limits the time, memory and downloads that `Pages` and the pages of the mode take together
    const std::shared_ptr<CPageBudget> PageBudget = std::make_shared<CPageBudget>(true);
    u8 PageCount = 0; // the serial number of the pages that were sent last, from 1 to 255

private:
    CGameNetwork& m_Session;
    std::unordered_map<CFastString, u32> m_FriendAnnounceTimes; // when each friend was last announced, in ms, by login
};

// To be called when the script of a mode begins to rule what players see here, or ends.
void LetModeScriptRuleUI(CGameNetwork& session, bool on);
void OnPlaygroundForm(CGameNetwork& session, CGameNetFormPlayground& form);
