/*
 * Numbers objects through two maps, one from object to handle and one from number to object, that
 * gain and lose entries together. The handle is a link on its object, so OnNodEnds clears both
 * maps when the object ends.
 */
#include "system/nod_handles.h"

#include "core/nod_link.h"

#include <unordered_map>

namespace {

struct SHandle : CMwNodLinkBase {
    void OnNodEnds(CMwNod*) override;
    u32 Number = 0;
};

struct SHandles {
    std::unordered_map<const CMwNod*, SHandle> ByNod;
    std::unordered_map<u64, CMwNod*> Nods;
    u32 Next = 0x10000000;
} s_Handles;

void SHandle::OnNodEnds(CMwNod*)
{
    const auto entry = s_Handles.Nods.find(Number);
    const CMwNod* const nod = entry->second;
    s_Handles.Nods.erase(entry);
    s_Handles.ByNod.erase(nod); // also destroys this handle, which is an element of ByNod
}

} // namespace

u32 GetNodHandle(CMwNod& nod)
{
    SHandle& handle = s_Handles.ByNod[&nod];
    // operator[] makes an unlinked handle for a new object, and only that draws a number.
    if (!handle) {
        handle.SetNod(&nod);
        handle.Number = s_Handles.Next++;
        s_Handles.Nods[handle.Number] = &nod;
    }
    return handle.Number;
}

CMwNod* FindNodByHandle(u64 handle)
{
    // Looked up in full 64 bits, so a number beyond u32 finds nothing instead of wrapping onto a
    // living object's.
    const auto found = s_Handles.Nods.find(handle);
    return found == s_Handles.Nods.end() ? nullptr : found->second;
}
