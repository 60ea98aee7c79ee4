#pragma once

#include "core/nod.h"

// An engine owns what a group of classes shares, such as the files, the resources or the scenes. The engine's id is the
// top byte of the ids of these classes.
class CMwEngine : public CMwNod {
    MW_CLASS(CMwEngine, CMwNod)

    explicit CMwEngine(u8 id = 0) : EngineId(u32(id) << 24) {}

    virtual void OnRegistered() {}
    virtual void Shutdown() {}
    // always returns null: no engine overrides it, and nothing calls it
    virtual CMwNod* LoadEngineResource() { return nullptr; }
    virtual CMwNod* CreateByClassId(u32 classId) const; // null for classes of other engines or without a factory

    const u32 EngineId;
};

// The engines of the program. They shut down in the reverse of the order in which they were registered.
class CMwEngineMain : public CMwEngine {
public:
    CMwEngineMain();
    ~CMwEngineMain() override;

    template <class T> T& RegisterEngine(std::unique_ptr<T> engine)
    {
        T& registered = *engine;
        Register(std::move(engine));
        return registered;
    }
    CMwEngine* GetEngine(u8 id) const;
    void Shutdown() override;

    static inline CMwEngineMain* s_Instance = nullptr;

private:
    void Register(std::unique_ptr<CMwEngine> engine);

    std::vector<std::unique_ptr<CMwEngine>> m_Engines;
};
