#pragma once

#include "core/commands/routine.h"
#include "game/online/master_server_request.h"
#include "game/session/tools/method.h"

#include <deque>

class CGameNetFormAdmin;
class CGameNetPlayerInfo;

std::span<const SToolMethod> GetBillMethods();

// Moves Quenzars from one account to another, if its payer agrees.
struct SGameNetBill {
    enum EState : u32 { New, CreatingTransaction, Issued, ValidatingPayment, Payed, Refused, Error };
    using CRequest = CGameMasterServerRequestFor<u32>;

    u32 Id = 0; // from 1
    CFastString Payer, Payee;
    CFastStringInt Label;
    s32 Cost = 0;
    EState State = New;
    CFastString StateName = {};
    u32 TransactionId = 0;            // of the master server, once it has one
    CMwNodRef<CRequest> Request = {}; // on its way
};

// On a server its bills, one after the other; on all machines those that the local player is asked to pay.
class CGameBills {
public:
    explicit CGameBills(CGameNetwork& session) : m_Session(session) {}

    CFastString Create(SGameNetBill bill, u32* id); // why not; empty: it is on its way
    const SGameNetBill* Find(u32 id) const { return 0 < id && id <= m_Bills.size() ? &m_Bills[id - 1] : nullptr; }
    void Update(); // each frame

    void OnPayerLeft(const CGameNetPlayerInfo& player);
    void OnServerLost();
    void Clear(); // while the master server can still be told

    // Bills come from the server, and answers to it.
    void TakeBill(CClassicArchive& archive);
    void TakeAnswer(CClassicArchive& archive, const CFastString& payer);

private:
    void SetState(SGameNetBill& bill, SGameNetBill::EState state, const CFastString& error = {});
    bool Ask(SGameNetBill& bill, const CMwNodRef<SGameNetBill::CRequest>& request);
    void OnAnswer(SGameNetBill& bill, const SGameNetBill::CRequest& request);
    void Issue(SGameNetBill& bill);
    void CheckPayment(SGameNetBill& bill);
    CMwRoutine AskToPay(SGameNetBill bill);
    void Answer(const SGameNetBill& bill, bool isAccepted);

    CGameNetwork& m_Session;
    std::deque<SGameNetBill> m_Bills, m_Incoming; // more may come while the listener hears of one
    CMwRoutine m_Question;                        // about the first incoming one
    u32 m_RefusalCount = 0, m_RefusalTime = 0;    // ms, of the last one; in a row, on this server
};
