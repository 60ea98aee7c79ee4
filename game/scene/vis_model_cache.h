#pragma once

#include "core/nod_link.h"
#include "system/crypto/digest.h"

class CSceneObjectVisModelHandle;
class CSystemPackDesc;

// Names a look: the object info that it belongs to, its skins, and how fine it is.
struct SGameVisModelKey {
    CMwNodRef<CMwNod> Owner = {};
    std::vector<CMwNodRef<CSystemPackDesc>> Skins = {};
    u32 Quality = 2; // only vehicles have several qualities

    bool operator==(const SGameVisModelKey&) const = default;
};

// The looks that objects wear, and unused ones until RemoveUnused is called. Each look is made once, is shared by all
// objects that wear it, and is ready in all registered scenes.
class CGameSkinnedVisModelCache {
public:
    CGameSkinnedVisModelCache() = default;
    CGameSkinnedVisModelCache(const CGameSkinnedVisModelCache&) = delete;
    ~CGameSkinnedVisModelCache();

    void AddScene(CScene3d& scene);
    void RemoveScene(CScene3d& scene);

    // FindByKey and FindByModel return null if the cache has no such model.
    CSceneObjectVisModelHandle* FindByKey(const SGameVisModelKey& key) const;
    CSceneObjectVisModelHandle* FindByModel(const CMwNod& model) const;
    // Returns null if `model` is no solid, character or vehicle. A new look counts as unused until `AddUse`.
    CSceneObjectVisModelHandle* Add(SGameVisModelKey key, CMwNod& model);

    void AddUse(const CSceneObjectVisModelHandle& handle);
    void ReleaseUse(const CSceneObjectVisModelHandle& handle); // does nothing if the look has left the cache
    void RemoveUnused();
    size_t GetCount() const { return m_Entries.size(); }

private:
    struct SEntry {
        SGameVisModelKey Key;
        // the checksums that the skins' files had when the look was made: newer files may have replaced them since
        std::vector<SSha256> Checksums;
        CMwNodRef<CSceneObjectVisModelHandle> Handle;
        u32 UseCount = 0;
    };
    SEntry* FindEntry(const CSceneObjectVisModelHandle& handle);

    std::vector<SEntry> m_Entries;
    std::vector<CMwNodLink<CScene3d>> m_Scenes;
};
