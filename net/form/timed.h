#pragma once

#include "net/form/nod.h"

// Carries the clocks of both ends. What a client puts in as origin comes back with the server's times.
class CNetFormTimed : public CNetNod {
    MW_CLASS(CNetFormTimed, CNetNod)

    void ArchiveFields(SNetFormCursor& fields) override;

    u32 OriginTime = 0, OriginValue = 0;       // the game's time and real time where the exchange began
    u32 PeerReceiveTime = 0, PeerSendTime = 0; // game time of the one who answers
    float ClockRate = 0;                       // of its game clock
};

class CNetFormPing : public CNetFormTimed {
    MW_CLASS(CNetFormPing, CNetFormTimed)

    explicit CNetFormPing(bool isAnswer = false, bool viaTcp = false) : IsAnswer(isAnswer), ViaTcp(viaTcp) {}
    void ArchiveFields(SNetFormCursor& fields) override;
    bool IsReliable() const override { return ViaTcp; }
    bool IsHandledAtOnce() const override { return true; }

    bool IsAnswer;
    bool ViaTcp; // how it came: an answer goes back the same way
};
