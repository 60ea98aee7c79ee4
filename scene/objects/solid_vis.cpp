/*
 * Puts models into scenes: an instance gives its item a solid made from the model, adds the item
 * to the default zone, and creates the sounds and particle emitters that the model places. Handles
 * are shared through a map from model to handle, which OfModel looks up. Instances enter
 * themselves in the lists of their manager and leave them when destroyed. On UpdateSim the manager
 * goes through the dynamic ones, so that their sounds and emitters follow the item.
 */
#include "scene/objects/solid_vis.h"

#include "hms/item.h"
#include "hms/zone.h"
#include "motion/emitters/emitter_particles.h"
#include "plug/shading/effects/particle_emitter.h"
#include "plug/sound/sound.h"
#include "scene/pocs/sound_manager.h"
#include "scene/pocs/sound_source.h"
#include "scene/scene.h"

#include <algorithm>
#include <unordered_map>

// clang-format off
MW_CLASS_TABLE(CSceneObjectVisModelHandle) = { .ClassId = 0x0A059000 };
MW_CLASS_TABLE(CSceneSolidVisModelHandle) = { .ClassId = 0x0A091000 };

MW_CLASS_TABLE(CSceneMgrSolidVis) = {
    .ClassId = 0x0A05F000,
    .Factory = MwNew<CSceneMgrSolidVis>,
    .Members = {
        VALUE(u32, cSolidVis, .Access = kRead, GET(CountInstances)),
        VALUE(u32, cSolidVisDynamic, .Access = kRead, GET(CountDynamic)),
    },
};
// clang-format on

// Finds the handle that keeps a model alive. All objects that show the model share this handle, even in different
// scenes.
static std::unordered_map<const CPlugSolid*, CSceneSolidVisModelHandle*> s_Handles;

// The map holds a plain pointer, since a counted reference would keep the handle alive forever.
// The handle in turn holds the model, so the address that serves as key cannot pass to another
// model while the entry exists. A second handle for the same model would overwrite the entry, so
// handles are made only in OfModel.
CSceneSolidVisModelHandle::CSceneSolidVisModelHandle(CPlugSolid& model) : m_Model(&model) { s_Handles[&model] = this; }
// Members are destroyed after this body, so m_Model still gives the key.
CSceneSolidVisModelHandle::~CSceneSolidVisModelHandle() { s_Handles.erase(m_Model.Get()); }
CMwNod* CSceneSolidVisModelHandle::GetModel() const { return m_Model.Get(); }
CPlugSolid& CSceneSolidVisModelHandle::GetSolid() const { return *m_Model; }

CMwNodRef<CSceneSolidVisModelHandle> CSceneSolidVisModelHandle::OfModel(CPlugSolid& model)
{
    const auto found = s_Handles.find(&model);
    return found != s_Handles.end() ? found->second : new CSceneSolidVisModelHandle(model);
}

// Returns the parts of type T that a solid places, with their locations. Indices that lead nowhere are skipped, because
// files may have them.
template <class T> static std::vector<std::pair<T*, GmIso4>> GetPlaced(const CPlugSolid::SPlacements& placements)
{
    std::vector<std::pair<T*, GmIso4>> placed;
    // The two lists may differ in length, and only full pairs count: with 3 indices and 2
    // locations, the third part is left out. Parts that are not of type T are skipped too.
    for (size_t i = 0; i < std::min(placements.ModelIndexs.size(), placements.Locations.size()); ++i) {
        const u32 index = placements.ModelIndexs[i];
        if (index >= placements.Models.size()) continue;
        if (auto* const model = NodAs<T>(placements.Models[index].Get()))
            placed.emplace_back(model, placements.Locations[i]);
    }
    return placed;
}

CSceneSolidVisInstance::CSceneSolidVisInstance(CSceneMgrSolidVis& manager, const CSceneSolidVisModelHandle& handle,
                                               CHmsItem& item, const GmIso4& location, bool isStatic)
    : m_Manager(&manager), m_Model(&handle.GetSolid()), m_Item(item), m_Place(kNoPlace), m_PlaceInDynamic(kNoPlace)
{
    // Both places start as kNoPlace, which means not listed. A static instance keeps that value in
    // m_PlaceInDynamic.
    SetListed(manager.m_Instances, *this, &CSceneSolidVisInstance::m_Place, true);
    if (!isStatic) SetListed(manager.m_Dynamic, *this, &CSceneSolidVisInstance::m_PlaceInDynamic, true);
    const CMwNodRef<CPlugSolid> solid = CPlugSolid::CreateFromModel(m_Model.Get());
    item.SetSolid(solid.Get());
    CScene* const scene = manager.GetScene();
    // Without a scene the item still has its solid, but it enters no zone and gets no sounds or
    // emitters.
    if (!scene) return;
    if (CHmsZone* zone = scene->GetDefaultZone()) zone->AddItem(item, location);

    if (SMotionParticles* particles = scene->GetMotionParticles())
        for (const auto& [model, place] : GetPlaced<CPlugParticleEmitterModel>(m_Model->Particles))
            if (const auto emitter = particles->CreateEmitter(*model)) m_Emitters.push_back({ emitter, place });
    if (auto* sounds = scene->GetManager<CSceneSoundManager>())
        for (const auto& [model, place] : GetPlaced<CPlugSound>(m_Model->Sounds))
            m_Sources.push_back({ sounds->CreateSoundSource(model, EAudioBalanceGroup::Ambiance, CHmsSoundSource::kNone,
                                                            location, {}, true),
                                  place });
    // The sounds were created at the location of the item itself. This moves them, and the
    // emitters, to their own places on it.
    PlaceAt(location);
}

// The item must outlive the instance, because it is held by reference and is taken out of its
// zones here.
CSceneSolidVisInstance::~CSceneSolidVisInstance()
{
    if (!m_Manager) return;
    SetListed(m_Manager->m_Instances, *this, &CSceneSolidVisInstance::m_Place, false);
    SetListed(m_Manager->m_Dynamic, *this, &CSceneSolidVisInstance::m_PlaceInDynamic, false);
    for (const auto& [source, place] : m_Sources) source->RemoveFromScene();
    SMotionParticles* const particles = m_Manager->GetScene() ? m_Manager->GetScene()->GetMotionParticles() : nullptr;
    for (const auto& [emitter, place] : m_Emitters)
        if (particles) particles->DestroyEmitter(*emitter);
    while (!m_Item.GetCorpora().empty()) m_Item.GetCorpora()[0]->Zone->RemoveItem(m_Item);
}

void CSceneSolidVisInstance::PlaceAt(const GmIso4& location)
{
    // The stored place stays relative to the item, and a copy of it is combined with the location.
    // A place at x = 1 gives 11 for an item at 10, and 21 once the item is at 20; changing the
    // stored place would add the moves up.
    for (const auto& [emitter, place] : m_Emitters) emitter->Loc = GmIso4(place).MultLeft(location);
    for (const auto& [source, place] : m_Sources) source->SetLocation(GmIso4(place).MultLeft(location));
}

void CSceneSolidVisInstance::MoveSoundsAndEmitters()
{
    // An item may have no location. Its sounds and emitters then stay where they were.
    if (const GmIso4* location = m_Item.GetLocation()) PlaceAt(*location);
}

void CSceneMgrSolidVis::UpdateSim()
{
    // The pointers do not own the instances. They stay valid because each instance takes itself
    // off the list in its destructor.
    for (CSceneSolidVisInstance* instance : m_Dynamic) instance->MoveSoundsAndEmitters();
}
