/*
 * Creates objects by class id and keeps the list of engines, from registration to shutdown in
 * reverse.
 */
#include "core/engine.h"

#include "core/class_registry.h"

MW_CLASS_TABLE(CMwEngine) = {
    .ClassId = 0x01003000,
    .Factory = MwNew<CMwEngine>,
};

CMwNod* CMwEngine::CreateByClassId(u32 classId) const
{
    const CMwClassInfo* info = GetClassInfoById(classId);
    // An id such as 0x01003000 belongs to engine 1, its top byte.
    return info && info->Factory && info->ClassId >> 24 == EngineId >> 24 ? info->Factory() : nullptr;
}

CMwEngineMain::CMwEngineMain() { s_Instance = this; }
CMwEngineMain::~CMwEngineMain() { CMwEngineMain::Shutdown(); }

void CMwEngineMain::Register(std::unique_ptr<CMwEngine> engine)
{
    m_Engines.push_back(std::move(engine));
    // Called once the engine is in the list, so GetEngine already finds it.
    m_Engines.back()->OnRegistered();
}

CMwEngine* CMwEngineMain::GetEngine(u8 id) const
{
    for (const auto& engine : m_Engines)
        if (engine->EngineId >> 24 == id) return engine.get();
    return nullptr;
}

void CMwEngineMain::Shutdown()
{
    // An engine that shuts down still finds the engines that were registered before it.
    for (; !m_Engines.empty(); m_Engines.pop_back()) m_Engines.back()->Shutdown();
    // A second Shutdown, as from the destructor, finds an empty list and does nothing.
    if (s_Instance == this) s_Instance = nullptr;
}
