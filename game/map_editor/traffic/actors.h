#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "core/nod_link.h"

// An object of a scene, made from its description ActorInfo, with attributes of its own and a place on the map.
class CGameActor : public CMwNod {
    MW_CLASS(CGameActor, CMwNod)

    static constexpr u32 kNoCoord = 0xFFFFFFFF, kNoDirection = 9;

    // `attributes` are those of the new actor. If null, the actor gets a copy of the attributes of its description.
    CGameActor(CGameCtnObjectInfo& info, CMwNod* owner, CGameAttributes* attributes = nullptr);

    void SetCoord(const GmNat3& coord, u32 dir); // the first call also sets the initial place
    void SetInitialCoord(const GmNat3& coord, u32 dir);

    CMwNodLink<CGameCtnObjectInfo> ActorInfo;
    CMwNodLink<CMwNod> Owner;
    CMwNodRef<CGameAttributes> Attributes;
    CMwNodRef<CGameMobil> Mobil;
    GmNat3 InitialCoord{ kNoCoord, kNoCoord, kNoCoord }, Coord = InitialCoord;
    u32 InitialDir = kNoDirection, Dir = kNoDirection;
};

class CGameActorList : public CMwNod {
    MW_CLASS(CGameActorList, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }

    static constexpr u32 kNone = 0xFFFFFFFF;
    u32 IndexOf(const CGameActor* actor) const;
    void Add(CGameActor& actor) { Actors.emplace_back(&actor); }
    void RemoveAt(u32 index); // does nothing if there is no such actor

    CMwId Id;
    CFastBuffer<CMwNodRef<CGameActor>> Actors;
};

// The actors of a scene, and the moves that they are to make. Only tests create such an object.
class CGameActorsManager : public CMwNod {
    MW_CLASS(CGameActorsManager, CMwNod)

    explicit CGameActorsManager(CGameScene* scene);

    CMwNodRef<CGameActor> CreateActor(CGameCtnObjectInfo& info, CMwNod* owner) const;
    bool AddActor(CGameActor* actor);    // false if the actor is there already
    bool RemoveActor(CGameActor* actor); // also removes the actor's moves; returns false if the actor is not there

    struct SMove {
        GmIso4 From, To;
        u32 CallerValue; // `CallerValue` and `CallerNod` are as they were given to QueueMove
        CMwNodRef<CMwNod> CallerNod;
    };
    // Notes a move from the actor's present place to `target`. It is not carried out here: GetQueuedMoves returns it.
    bool QueueMove(CGameActor* actor, const GmIso4& target, u32 callerValue, CMwNod* callerNod);
    void RemoveMoves(const CGameActor* actor);
    std::vector<SMove> GetQueuedMoves(const CGameActor& actor) const;

    CMwNodLink<CGameScene> Scene;
    CMwNodRef<CGameActorList> ActorList;

private:
    std::vector<std::pair<CMwNodRef<CGameActor>, SMove>> m_Moves;
};
