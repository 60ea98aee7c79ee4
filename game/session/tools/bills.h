#pragma once

#include "core/archive_fields.h"
#include "core/commands/routine.h"
#include "game/online/master_server_request.h"
#include "game/session/tools/method.h"

#include <deque>

class CGameNetFormAdmin;
class CGameNetPlayerInfo;

std::span<const SToolMethod> GetBillMethods();

// An order to move Quenzars from one account to another. A player who is to pay is asked first.
struct SGameNetBill {
    enum EState : u32 { New, CreatingTransaction, Issued, ValidatingPayment, Payed, Refused, Error };
    using CRequest = CGameMasterServerRequestFor<u32>;

    void Archive(CClassicArchive& archive) // reads or writes what the payer's machine gets of the bill
    {
        DoFields(archive, Id, TransactionId, Cost, Payer, Payee, Label);
    }

    u32 Id = 0; // counted from 1
    CFastString Payer, Payee;
    CFastStringInt Label;
    s32 Cost = 0;
    EState State = New;
    CFastString StateName = {};
    u32 TransactionId = 0;            // given by the master server; 0 until then
    CMwNodRef<CRequest> Request = {}; // the request that the master server has not answered yet, or null
    u32 LastCheck = 0;                // when the master server was last asked whether the bill is paid, in ms
};

// The bills of a server, and on every machine the bills that the local player is asked to pay, one after the other.
class CGameBills {
public:
    explicit CGameBills(CGameNetwork& session) : m_Session(session) {}

    // Returns why the bill could not be created, or an empty text if the master server is being asked to create it.
    CFastString Create(SGameNetBill bill, u32* id);
    const SGameNetBill* Find(u32 id) const { return 0 < id && id <= m_Bills.size() ? &m_Bills[id - 1] : nullptr; }
    void Update(); // called each frame

    void OnPayerLeft(const CGameNetPlayerInfo& player);
    void OnServerLost();
    void Clear(); // cancels requests to the master server, so call this before that server is shut down

    // The server sends bills to the payers' machines, which send back answers.
    void OnBill(CClassicArchive& archive);
    void TakeAnswer(CClassicArchive& archive, const CFastString& payer);

private:
    void SetState(SGameNetBill& bill, SGameNetBill::EState state, const CFastString& error = {});
    bool SendRequest(SGameNetBill& bill, const CMwNodRef<SGameNetBill::CRequest>& request);
    void OnAnswer(SGameNetBill& bill, const SGameNetBill::CRequest& request);
    void Issue(SGameNetBill& bill);
    void CheckPayment(SGameNetBill& bill);
    CMwRoutine AskToPay(SGameNetBill bill);
    void Answer(const SGameNetBill& bill, bool isAccepted);

    CGameNetwork& m_Session;
    // m_Bills is a deque, because more bills may come while the listener is told of one
    std::deque<SGameNetBill> m_Bills, m_Incoming;
    CMwRoutine m_Question; // asks the local player to pay a bill
    // Bills that the local player has refused in a row on this server, and when the player has last answered one, in
    // ms.
    u32 m_RefusalCount = 0, m_LastAnswerTime = 0;
};
