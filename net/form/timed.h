#pragma once

#include "net/form/nod.h"

// A message by which a client compares its clock with the server's. The server sends back the time that the client has
// sent, with the times of its own clock.
class CNetFormTimed : public CNetNod {
    MW_CLASS(CNetFormTimed, CNetNod)

    void ArchiveFields(SNetFormCursor& fields) override;

    u32 OriginTime = 0, OriginValue = 0;       // the client's game time and real time when it sent its message
    u32 PeerReceiveTime = 0, PeerSendTime = 0; // game time of the server, less its NetTimeOffset
    float ClockRate = 0;                       // speed of the server's game clock
};

class CNetFormPing : public CNetFormTimed {
    MW_CLASS(CNetFormPing, CNetFormTimed)

    explicit CNetFormPing(bool isAnswer = false, bool viaTcp = false) : IsAnswer(isAnswer), ViaTcp(viaTcp) {}
    void ArchiveFields(SNetFormCursor& fields) override;
    bool IsReliable() const override { return ViaTcp; }
    bool IsHandledAtOnce() const override { return true; }

    bool IsAnswer;
    bool ViaTcp; // whether the ping must go by TCP; also set on arrival, so that the answer goes back the same way
};
