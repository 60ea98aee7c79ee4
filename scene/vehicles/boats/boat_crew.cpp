/*
 * Puts a crew on the boat and moves it about. Build makes one tree per team mate inside the boat's
 * solid and prepares the deck mesh for finding paths, so it has to come before any action. Follow
 * picks actions by the course, the winch and the head sail change, and Trigger hands their parts
 * to the mates and plans their walks. Update then advances the time of each mate's action, from
 * which its place and animation follow.
 */
#include "scene/vehicles/boats/boat_crew.h"

#include "core/gm/gm_real.h"
#include "core/key_times.h"
#include "function/path_mesh.h"
#include "function/tree.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/visuals/visual_3d.h"

// The boat's solid also holds the trees, so they have to be taken out of it; dropping the
// references alone would leave the mates on board.
void CBoatCrew::Clear()
{
    for (const SMate& mate : m_Mates)
        if (CPlugTree* parent = mate.Tree->GetParent()) parent->DeleteChild(mate.Tree.Get());
    m_Mates.clear();
}

// Starts with Clear, so building again replaces the crew instead of doubling it. A mate has no
// action yet and is not moved by Update until Trigger gives it one.
void CBoatCrew::Build(const CBoatTeamDesc& team, const CPlugTree& mate, const CPlugSolid& boat)
{
    Clear();
    for (const CMwId id : team.TeamMateIds) {
        const CMwNodRef<CPlugTree> tree = mate.DeepCopy();
        tree->Flags.IsCollidable = false;
        tree->Flags.IsRooted = false; // DeepCopy leaves the mate out of copies of the boat
        tree->Name = id;
        boat.GetTree()->AddChild(tree.Get());
        m_Mates.emplace_back().Id = id;
        m_Mates.back().Tree = tree;
    }
    m_Deck = new CFuncPathMesh;
    if (const CPlugTree* path = boat.FindTreeById(CMwId("Path")))
        m_Deck->SetVisual(dynamic_cast<CPlugVisual3D*>(path->Visual.Get()));
}

// Parts that are null, or that name a mate or a place that is not found, are skipped; the other
// parts still take effect.
void CBoatCrew::Trigger(const CBoatTeamDesc& team, CMwId actionId)
{
    const CBoatTeamActionDesc* const action = team.FindAction(actionId);
    if (!action) return;
    for (const CMwNodRef<CBoatTeamMateActionDesc>& part : action->TeamMateActionDescs) {
        const CBoatTeamMateLocationDesc* const place = part ? team.FindDeckLocation(part->DestLocationId) : nullptr;
        const auto mate = std::ranges::find(m_Mates, part ? part->TeamMateId : CMwId(), &SMate::Id);
        if (!place || mate == m_Mates.end()) continue;
        // The local reference keeps the former action alive for the comparison below.
        const CMwNodRef<CBoatTeamMateActionDesc> former = std::exchange(mate->Action, part.Get());
        mate->Destination = place->GetLocation();
        // A mate that already stands at the right place with the same animation goes on without a
        // restart. It still gets the new action, whose other settings apply from now on.
        if (mate->HasArrived && former && former->DestLocationId == part->DestLocationId &&
            former->AnimAfterId == part->AnimAfterId)
            continue;
        StartWalking(*mate);
    }
}

// Plans the way from the mate's present location to its destination. An empty way means that it
// takes no time. The mate must have an action.
void CBoatCrew::StartWalking(SMate& mate) const
{
    mate.Time = 0;
    mate.HasArrived = false;
    mate.Way.clear();
    const GmIso4& start = mate.Tree->Location;
    const GmVec3& end = mate.Destination.Transl;
    const float speed = mate.Action->WalkSpeed;
    if (!(speed > 0)) return; // without a speed, the mate appears at its destination without walking

    std::vector<CPfmMesh::SPathPoint> path;
    // If the mate stands off the deck mesh, or the mesh has no path, it walks in a straight line.
    if (const s32 cell = m_Deck->FindCell(start.Transl);
        cell < 0 || !m_Deck->FindPath(u32(cell), start.Transl, end, &path))
        path = { { start.Transl }, { end } };
    if (path.size() < 2) return;
    for (const CPfmMesh::SPathPoint& point : path) {
        // Times add up along the way: at speed 2, points that lie 3 and then 1 apart get the times
        // 0, 1.5 and 2.
        const float time =
            mate.Way.empty() ? 0 : mate.Way.back().Time + Length(point.Pos - mate.Way.back().Location.Transl) / speed;
        mate.Way.push_back({ time, { start, point.Pos } });
    }
    // Each mate looks where it goes.
    for (size_t i = 0; i < path.size(); ++i) {
        // The direction at a point runs from the point before it to the one after it, which
        // spreads the turn at a corner. The first and the last point have one neighbour and use
        // themselves as the other.
        GmVec3 ahead = path[std::min(i + 1, path.size() - 1)].Pos - path[i ? i - 1 : 0].Pos;
        ahead.y = 0;
        if (ahead.Normalize())
            static_cast<GmMat3&>(mate.Way[i].Location).SetFromDirUp(ahead, { 0, 1, 0 });
        else if (i)
            static_cast<GmMat3&>(mate.Way[i].Location) = mate.Way[i - 1].Location;
    }
}

void CBoatCrew::TriggerIfNew(const CBoatTeamDesc& team, EAction action, EAction* latest)
{
    // Indexed by EAction, so the order must be that of the enum. None has no name here and must
    // not be passed as the action.
    constexpr std::string_view kNames[] = { "PresBabord",     "PresTribord", "PortantBabord",
                                            "PortantTribord", "UseWinch",    "StopUseWinch" };
    if (std::exchange(*latest, action) != action) Trigger(team, CMwId(kNames[action]));
}

void CBoatCrew::Follow(const CBoatTeamDesc& team, const CBoatMotion& motion, const CHeadSailChange& headSailChange,
                       const CBoatSailState* mainSail)
{
    if (headSailChange.IsRunning()) {
        // Forgetting the latest actions makes the crew return to its normal places once the change
        // is over, even if the course is the same as before.
        m_PointOfSail = m_AtWinch = None;
        const CHeadSailChange::SStep step = headSailChange.GetStep();
        if (const CManoeuvre* manoeuvre = headSailChange.GetManoeuvre(); manoeuvre && step != m_Step)
            Trigger(team, manoeuvre->TeamActionId);
        m_Step = step;
        return;
    }
    m_Step = {};
    if (motion.IsUpwind())
        TriggerIfNew(team, motion.IsOnStarboardTack() ? PresTribord : PresBabord, &m_PointOfSail);
    else
        TriggerIfNew(team, motion.IsOnStarboardTack() ? PortantTribord : PortantBabord, &m_PointOfSail);
    if (mainSail) TriggerIfNew(team, mainSail->SheetSound ? UseWinch : StopUseWinch, &m_AtWinch);
}

// Also forgets the latest actions, so that the next Follow triggers them anew and the mates get a
// destination that fits.
void CBoatCrew::SkipWalksInNextUpdate()
{
    m_PointOfSail = m_AtWinch = None;
    m_Step = {};
    m_SkipsWalksInNextUpdate = true;
}

void CBoatCrew::Update(const CBoatTeamDesc& team, float dt)
{
    constexpr float kLongAgo = 100;
    const bool areThere = std::exchange(m_SkipsWalksInNextUpdate, false);
    for (SMate& mate : m_Mates) {
        if (areThere) {
            mate.HasArrived = true;
            mate.Way.clear();
            // Puts the time behind an opening animation of less than 100 seconds. With the way
            // emptied, UpdateMate then goes straight to the destination.
            mate.Time = kLongAgo;
        }
        if (mate.Action) UpdateMate(mate, team, dt);
    }
}

// The time of the action selects one of three phases. With an opening animation of 2 s and a walk
// of 3 s, the mate stands until 2, walks until 5, and is at its destination from then on.
void CBoatCrew::UpdateMate(SMate& mate, const CBoatTeamDesc& team, float dt)
{
    const CBoatTeamMateActionDesc& action = *mate.Action;
    // Gives the position in an animation from 0 to 1. At time 2.5 with a period of 2, a looping
    // animation is at 0.25 and another one stays at 1. A period of 0 gives 0.
    const auto share = [](float time, float period, bool isLooping) {
        if (!(period > 0)) return 0.f;
        return isLooping ? WrapRealToRange(time / period, 0, 1) : ClampReal(time / period, 0, 1);
    };
    const float arrival = mate.Way.empty() ? 0 : mate.Way.back().Time;
    CFuncTreeSubVisualSequence* anim = team.FindAnim(action.AnimBeforeId);
    GmIso4 location = mate.Tree->Location;
    float at = 0;
    // The mate plays the animation AnimBeforeId first, and walks after it.
    const float before = anim ? anim->Period : 0, walked = mate.Time - before;
    if (walked < 0)
        at = share(mate.Time, before, false);
    else if (walked < arrival) {
        anim = team.FindAnim(team.AnimWalkId);
        at = anim ? share(walked, anim->Period, true) : 0;
        SKeySpan span;
        if (!FindKeyFactor({ &mate.Way[0].Time, sizeof(SWayPoint), u32(mate.Way.size()) }, walked, &span)) return;
        location.SetInterpolated(mate.Way[span.Prev].Location, mate.Way[span.Next].Location, span.Factor);
    } else {
        anim = team.FindAnim(action.AnimAfterId);
        at = anim ? share(walked - arrival, anim->Period, action.AnimAfterIsLooping) : 0;
        location = mate.Destination;
        mate.HasArrived = true;
        // Stops the clock of this action, so the animation stays at the moment of arrival.
        if (action.AnimAfterIsTimeStop) dt = 0;
    }
    mate.Time += dt;
    mate.Tree->SetLocation(location);
    mate.Tree->UpdateBBox();
    if (anim) anim->Apply(at, *mate.Tree, mate.AnimState);
}
