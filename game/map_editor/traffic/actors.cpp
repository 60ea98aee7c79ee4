/*
 * Keeps the objects that act in a scene, each with attributes and a mobil of its own, and notes
 * the moves that are asked of them. An actor builds its mobil when it is constructed, but the
 * mobil enters the scene only when the manager adds the actor. The manager changes its list and
 * the scene together, and drops an actor's moves when it removes the actor. Setting an actor's
 * coordinates changes only its fields, not the location of its mobil.
 */
#include "game/map_editor/traffic/actors.h"

#include "game/map/attributes.h"
#include "game/map/document/challenge.h"
#include "game/map/object_info.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/item_look.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameActor) = {
    .ClassId = 0x030FC000,
    .Members = {
        NODE(ActorInfo, CGameCtnObjectInfo),
        NODE(Attributes, CGameAttributes),
        NODE(Mobil, CGameMobil, .Access = kRead),
        FIELD_AS(CoordX, Coord.x),
        FIELD_AS(CoordY, Coord.y),
        FIELD_AS(CoordZ, Coord.z),
        FIELD(Dir),
    },
};

MW_CLASS_TABLE(CGameActorList) = {
    .ClassId = 0x0310B000,
    .Factory = MwNew<CGameActorList>,
    .Members = {
        NODE(Actors, CGameActor, .Access = kReadWrite | kAdd | kRemove, .ElementName = "Actor"),
    },
};

MW_CLASS_TABLE(CGameActorsManager) = {
    .ClassId = 0x03102000,
    .Members = {
        NODE(Scene, CGameScene, .Access = kRead),
        NODE(ActorList, CGameActorList, .Access = kRead),
    },
};
// clang-format on

static CMwNodRef<CGameAttributes> CopyAttributes(const CGameCtnObjectInfo& info)
{
    // The description is cloned, not shared, so that a change to one actor's attributes reaches
    // neither the description nor other actors made from it.
    return info.BaseAttributes ? CloneNodViaArchive(*info.BaseAttributes) : new CGameAttributes;
}

CGameActor::CGameActor(CGameCtnObjectInfo& info, CMwNod* owner, CGameAttributes* attributes)
    : ActorInfo(&info), Owner(owner), Attributes(attributes ? attributes : CopyAttributes(info)), Mobil(new CGameMobil)
{
    Mobil->SceneMobil = BuildObjectInfoMobil(info);
}

void CGameActor::SetCoord(const GmNat3& coord, u32 dir)
{
    // x alone tells whether an initial place is set. After calls with { 1, 2, 3 } and { 4, 5, 6 },
    // InitialCoord is still { 1, 2, 3 }.
    if (InitialCoord.x == kNoCoord) {
        InitialCoord = coord;
        InitialDir = dir;
    }
    Coord = coord;
    Dir = dir;
}

void CGameActor::SetInitialCoord(const GmNat3& coord, u32 dir)
{
    InitialCoord = coord;
    InitialDir = dir;
    SetCoord(coord, dir);
}

u32 CGameActorList::IndexOf(const CGameActor* actor) const
{
    const auto found = std::ranges::find(Actors, actor, &CMwNodRef<CGameActor>::Get);
    return found == Actors.end() ? kNone : u32(found - Actors.begin());
}

void CGameActorList::RemoveAt(u32 index)
{
    // This also covers kNone from IndexOf, which is larger than a valid index.
    if (index < Actors.size()) Actors.erase(Actors.begin() + index);
}

CGameActorsManager::CGameActorsManager(CGameScene* scene) : Scene(scene), ActorList(new CGameActorList) {}

CMwNodRef<CGameActor> CGameActorsManager::CreateActor(CGameCtnObjectInfo& info, CMwNod* owner) const
{
    return new CGameActor(info, owner);
}

bool CGameActorsManager::AddActor(CGameActor* actor)
{
    // Add does not look for duplicates itself, so this test keeps an actor's mobil from entering
    // the scene twice.
    if (!actor || ActorList->IndexOf(actor) != CGameActorList::kNone) return false;
    ActorList->Add(*actor);
    if (Scene) Scene->AddGameMobil(*actor->Mobil, {});
    return true;
}

bool CGameActorsManager::RemoveActor(CGameActor* actor)
{
    const u32 index = actor ? ActorList->IndexOf(actor) : CGameActorList::kNone;
    if (index == CGameActorList::kNone) return false;
    // The list entry goes last, because its reference may be the one that keeps the actor alive
    // while its mobil is still needed.
    RemoveMoves(actor);
    if (Scene) Scene->RemoveGameMobil(*actor->Mobil);
    ActorList->RemoveAt(index);
    return true;
}

bool CGameActorsManager::QueueMove(CGameActor* actor, const GmIso4& target, u32 callerValue, CMwNod* callerNod)
{
    if (!actor) return false;
    const CSceneMobil* const mobil = actor->Mobil->SceneMobil.Get();
    // The start is the location at the time of this call. The entry also holds a reference to the
    // actor until RemoveMoves drops it.
    m_Moves.push_back({ actor, { mobil ? mobil->GetLocation() : GmIso4(), target, callerValue, callerNod } });
    return true;
}

void CGameActorsManager::RemoveMoves(const CGameActor* actor)
{
    std::erase_if(m_Moves, [actor](const auto& each) { return each.first.Get() == actor; });
}

std::vector<CGameActorsManager::SMove> CGameActorsManager::GetQueuedMoves(const CGameActor& actor) const
{
    std::vector<SMove> moves;
    for (const auto& [each, move] : m_Moves)
        if (each.Get() == &actor) moves.push_back(move);
    return moves;
}
