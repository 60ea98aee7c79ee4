// The motions and lights that a mobil's solid asks for. They live while the mobil is in a scene.
#include "core/gm/gm_random.h"
#include "function/light.h"
#include "gx/light.h"
#include "hms/item.h"
#include "hms/light.h"
#include "motion/player.h"
#include "motion/tracks/light.h"
#include "motion/tracks/tree.h"
#include "plug/geometry/tree_light.h"
#include "plug/geometry/visuals/visual.h"
#include "scene/objects/link.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/light.h"
#include "scene/scene.h"

#include <algorithm>

using Tracks = std::vector<CMwNodRef<CMotionTrack>>;

// All given tracks run on the one time base of this player, so they share period and phase. The
// phase is a separate argument because the caller may have drawn it at random.
static CMwNodRef<CMotionPlayer> CreatePlayer(CSceneMobil& mobil, const CFuncPlug& func, float phase,
                                             const Tracks& tracks)
{
    const CMwNodRef<CMotionPlayer> player = new CMotionPlayer;
    player->SetSceneObject(&mobil);
    CMotionCmdBase& timeBase = *player->GetTimeBase();
    timeBase.SetPeriodSeconds(func.Period);
    timeBase.IsAbsolutePhase = true;
    timeBase.SetPhase(phase);
    for (const CMwNodRef<CMotionTrack>& track : tracks) player->AddTrack(*track);
    return player;
}

// MotionSolid holds a single motion directly and becomes a CMotions only when a second one
// arrives. Adding A, B and C gives A, then a CMotions with A and B, then the same one with A, B
// and C.
void CSceneMobil::AddMotionSolid(CMotion* motion)
{
    if (!MotionSolid) {
        MotionSolid = motion;
        return;
    }
    CMwNodRef<CMotions> all = NodAs<CMotions>(MotionSolid.Get());
    if (!all) {
        all = new CMotions;
        all->SetSceneObject(this);
        // The first motion must be in the group before MotionSolid is overwritten, or it would be
        // lost.
        all->AddMotion(MotionSolid.Get());
        MotionSolid = all.Get();
    }
    all->AddMotion(motion);
}

// Walks the tree once to collect what has a function with AutoCreateMotion, then makes the
// players: first for lights, then for trees, then for visuals. It only adds to MotionSolid;
// BuildSolidObjects starts the result.
void CSceneMobil::BuildSolidMotions()
{
    if (!GetTree()) return;
    struct SLit {
        CFuncLight* Func;
        std::vector<GxLight*> Lights;
    };
    std::vector<CPlugTree*> trees;
    std::vector<CPlugVisual*> visuals;
    std::vector<SLit> lit; // the lights that each CFuncLight changes, in the order of the tree
    for (CPlugTree* tree : GetTree()->GetHierarchy()) {
        if (tree->FuncTree && tree->FuncTree->AutoCreateMotion) trees.push_back(tree);
        if (tree->Visual && tree->Visual->FuncVisual && tree->Visual->FuncVisual->AutoCreateMotion)
            visuals.push_back(tree->Visual.Get());
        const auto* const lamp = NodAs<CPlugTreeLight>(tree);
        CFuncLight* const func = lamp && lamp->PlugLight ? lamp->PlugLight->FuncLight.Get() : nullptr;
        if (!func || !func->AutoCreateMotion || !lamp->Light) continue;
        // Lights with the same CFuncLight are gathered under one entry and later get one player.
        // If lamps 1 and 3 use F and lamp 2 uses G, the list is F with 1 and 3, then G with 2. A
        // new entry goes to the end, as found is the end then.
        auto found = std::ranges::find(lit, func, &SLit::Func);
        if (found == lit.end()) found = lit.insert(found, { func, {} });
        found->Lights.push_back(lamp->Light.Get());
    }

    for (const SLit& each : lit) {
        Tracks tracks;
        for (GxLight* light : each.Lights) {
            auto* const track = new CMotionLight;
            tracks.emplace_back(track);
            track->SetLight(light);
            track->FuncLight = each.Func;
        }
        // Drawn once for each function, not for each light, so that lights which share a function
        // stay in step even with a random phase.
        const float phase = each.Func->RandomizePhase ? GmRandReal(0, 1) : each.Func->Phase;
        AddMotionSolid(CreatePlayer(*this, *each.Func, phase, tracks).Get());
    }
    // Trees are not grouped as lights are: each one gets a player of its own, even if several
    // share a function.
    for (CPlugTree* tree : trees) {
        auto* const track = new CMotionTrackTree;
        const Tracks tracks = { track };
        track->SetTree(tree);
        track->FuncTree = tree->FuncTree;
        AddMotionSolid(CreatePlayer(*this, *tree->FuncTree, tree->FuncTree->Phase, tracks).Get());
    }
    for (CPlugVisual* visual : visuals) {
        auto* const track = new CMotionTrackVisual;
        const Tracks tracks = { track };
        track->SetVisual(visual);
        track->FuncVisual = visual->FuncVisual;
        AddMotionSolid(CreatePlayer(*this, *visual->FuncVisual, visual->FuncVisual->Phase, tracks).Get());
    }
}

// Returns the plane that mirrors a lamp, in the lamp's space: that of the tree "PlaneReflect", or else the ground below
// the lamp.
static GmPlane GetMirrorPlane(const CPlugTree& lamp, const std::optional<GmPlane>& given)
{
    const GmIso4 place = lamp.GetLocationToAncestor();
    // The given plane is in the space of the solid, and place leads from the lamp to that space,
    // so the inverse brings the plane to the lamp.
    if (given) return GmPlane(*given).Transform(GmIso4(place).Invert());
    // The transposed matrix of a rotation is its inverse, so this turns the up direction of the
    // solid into the space of the lamp.
    const GmVec3 normal = GmVec3{ 0, 1, 0 }.MultMat3Transposed(place);
    return { normal, lamp.Location.Transl.y };
}

// The lamp must have a Light, which BuildSolidLights checks before. A lamp without a PlugLight
// gets a plain light, with no flare, mirror or projector.
static CMwNodRef<CSceneLight> CreateLight(const CPlugTreeLight& lamp, CHmsItem& item,
                                          const std::optional<GmPlane>& mirror)
{
    const CMwNodRef<CSceneLight> light = new CSceneLight;
    light->IsSavedWithScene = false;
    // RemoveAutoLinks finds the lights to remove by this flag. Without it, a rebuild would leave
    // the old lights and put new ones beside them.
    light->IsFromSolid = true;
    CHmsLight& hmsLight = light->GetHmsLight();
    hmsLight.SetMainGxLight(lamp.Light.Get());
    const CPlugLight* const resource = lamp.PlugLight.Get();
    if (!resource) return light;
    hmsLight.BitmapFlare = resource->BitmapFlare;
    hmsLight.ItemContainer = item.Flags.IsStatic ? nullptr : &item;
    hmsLight.HasMirrorCompanion = resource->ResourceFlags.ReflectByGround;
    if (hmsLight.HasMirrorCompanion) hmsLight.MirrorPlane = GetMirrorPlane(lamp, mirror);
    if (lamp.Light->GetLightKind() == GxLight::Frustum) hmsLight.BitmapProjector = resource->BitmapProjector;
    return light;
}

void CSceneMobil::BuildSolidLights()
{
    CPlugTree* const root = GetTree();
    if (!IsInScene || !root) return;
    std::optional<GmPlane> mirror;
    // Only direct children of the root are searched, and the first match wins. The plane y = 0 of
    // that tree is brought to the space of the solid, as GetMirrorPlane expects.
    for (const CMwNodRef<CPlugTree>& child : root->GetChilds())
        if (!mirror && child->Name.GetText() == "PlaneReflect")
            mirror = GmPlane{ { 0, 1, 0 } }.Transform(child->GetLocationToAncestor());

    for (CPlugTree* tree : root->GetHierarchy()) {
        auto* const lamp = NodAs<CPlugTreeLight>(tree);
        if (!lamp || !lamp->Light) continue;
        const CPlugLight::SResourceFlags flags =
            lamp->PlugLight ? lamp->PlugLight->ResourceFlags : CPlugLight::SResourceFlags();
        bool isVisible = true, isPartOfLamp = false;
        // The walk starts at the parent, so the visibility flag of the lamp itself plays no part.
        // One hidden tree above is enough to make isVisible false.
        for (const CPlugTree* above = tree->GetParent(); above; above = above->GetParent()) {
            isVisible = isVisible && above->Flags.IsVisible;
            isPartOfLamp = isPartOfLamp || above->IsKindOf(ClassIdOf<CPlugTreeLight>);
        }
        // A lamp below another lamp gets no scene light. One below a hidden tree is left out only
        // if its flags ask for that; otherwise the light is made, and the link gets to know
        // through UseTreeVisibilityForPoc whether visibility matters.
        if (isPartOfLamp || (!isVisible && flags.SceneLightOnlyWhenTreeVisible)) continue;

        const CMwNodRef<CSceneLight> light = CreateLight(*lamp, *Item, mirror);
        const CMwNodRef<CSceneObjectLink> link = new CSceneObjectLink;
        link->SetIsToSave(false);
        if (!AttachLinkedObject(*light, link.Get())) continue;
        link->SetTree(lamp);
        link->UseTreeVisibilityForPoc = !flags.SceneLightAlwaysActive;
        link->SetIsActive2(true);
        // Links of moving items or trees stay active. For the rest, one Update while the link is
        // active puts the light in place; after that the link is switched off and the light
        // becomes static.
        if (!Item->Flags.IsStatic || link->IsTreeMoving()) continue;
        link->Update();
        link->SetIsActive2(false);
        light->GetHmsLight().SetUpdateType(CHmsLight::Static);
    }
}

void CSceneMobil::BuildSolidObjects()
{
    BuildSolidMotions();
    // MotionSolid is null if nothing in the solid asks for a motion.
    if (MotionSolid) {
        MotionSolid->OnAddedToScene(*Scene);
        MotionSolid->Play();
    }
    BuildSolidLights();
}

// The old objects must go first, because AddMotionSolid would add the new motions to the old ones.
// Outside a scene there is nothing to replace.
void CSceneMobil::RebuildSolidObjects()
{
    if (!IsInScene) return;
    RemoveAutoLinks();
    BuildSolidObjects();
}

void CSceneMobil::RemoveAutoLinks()
{
    // The local reference keeps the motion alive for both calls, while MotionSolid is given up so
    // that a rebuild starts with none.
    if (const CMwNodRef<CMotion> motion = std::move(MotionSolid)) {
        motion->OnRemovedFromScene();
        motion->Stop();
    }
    // After a removal another link may stand at i, so i moves on only past a link that stays.
    // Links without an object, or with one that is not from the solid, are kept. The cast to void
    // gives both branches the same type.
    for (u32 i = 0; i < Links.size();) Links[i]->Object&& Links[i]->Object->IsFromSolid ? RemoveLink(i) : void(++i);
}
