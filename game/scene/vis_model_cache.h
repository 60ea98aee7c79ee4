#pragma once

#include "core/nod_link.h"
#include "system/crypto/digest.h"

class CSceneObjectVisModelHandle;
class CSystemPackDesc;

// Whose look is wanted, with which skins, and how fine.
struct SGameVisModelKey {
    CMwNodRef<CMwNod> Owner = {};
    std::vector<CMwNodRef<CSystemPackDesc>> Skins = {};
    u32 Quality = 2; // only vehicles have several

    bool operator==(const SGameVisModelKey&) const = default;
};

// The looks that objects wear, or wore lately. Each is made once for all of them, and ready in all registered scenes.
class CGameSkinnedVisModelCache {
public:
    CGameSkinnedVisModelCache() = default;
    CGameSkinnedVisModelCache(const CGameSkinnedVisModelCache&) = delete;
    ~CGameSkinnedVisModelCache();

    void AddScene(CScene3d& scene);
    void RemoveScene(CScene3d& scene);

    // Null for none.
    CSceneObjectVisModelHandle* FindByKey(const SGameVisModelKey& key) const;
    CSceneObjectVisModelHandle* FindByModel(const CMwNod& model) const;
    // Null for what is no solid, character or vehicle. Nobody wears a new one yet.
    CSceneObjectVisModelHandle* Add(SGameVisModelKey key, CMwNod& model);

    void AddUse(const CSceneObjectVisModelHandle& handle);
    void ReleaseUse(const CSceneObjectVisModelHandle& handle); // of one that has left the cache: nothing
    void RemoveUnused();
    size_t GetCount() const { return m_Entries.size(); }

private:
    struct SEntry {
        SGameVisModelKey Key;
        std::vector<SSha256> Checksums; // of the skins: a file may give way to a newer one
        CMwNodRef<CSceneObjectVisModelHandle> Handle;
        u32 UseCount = 0;
    };
    SEntry* FindEntry(const CSceneObjectVisModelHandle& handle);

    std::vector<SEntry> m_Entries;
    std::vector<CMwNodLink<CScene3d>> m_Scenes;
};
