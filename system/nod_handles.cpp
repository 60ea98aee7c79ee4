#include "system/nod_handles.h"

#include <unordered_map>

namespace {

class CHandleTable : public CMwNod {
public:
    ~CHandleTable() override
    {
        for (const auto& [nod, handle] : Handles) nod->RemoveDependant(this);
    }

    void OnDependencyReleased(CMwNod& released) override
    {
        OnDependencyDestroyed(released);
        released.DropDependant(this);
    }

    void OnDependencyDestroyed(CMwNod& nod) override
    {
        Nods.erase(Handles.at(&nod));
        Handles.erase(&nod);
    }

    std::unordered_map<CMwNod*, u32> Handles;
    std::unordered_map<u64, CMwNod*> Nods;
    u32 Next = 0x10000000;
};

CHandleTable s_Table;

} // namespace

u32 GetNodHandle(CMwNod& nod)
{
    const auto [entry, isNew] = s_Table.Handles.try_emplace(&nod, s_Table.Next);
    if (isNew) {
        s_Table.Nods[s_Table.Next++] = &nod;
        nod.AddDependant(&s_Table);
    }
    return entry->second;
}

CMwNod* FindNodByHandle(u64 handle)
{
    const auto found = s_Table.Nods.find(handle);
    return found == s_Table.Nods.end() ? nullptr : found->second;
}
