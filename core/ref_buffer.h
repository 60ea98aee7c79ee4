#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "core/nod_link.h"

// A node that a list holds, or only points at.
struct SMwRefBufferItem {
    SMwRefBufferItem(CMwNod* nod = nullptr, bool isHeld = true) : Nod(nod), SameNodIfHeld(isHeld ? nod : nullptr) {}
    CMwNodLink<CMwNod> Nod;
    CMwNodRef<CMwNod> SameNodIfHeld;
};
template <> inline constexpr EMwParam ParamKind<SMwRefBufferItem> = EMwParam::Class;
template <>
inline constexpr SMwNodSlot NodSlot<SMwRefBufferItem> = {
    ClassIdOf<CMwNod>,
    [](void* slot) { return static_cast<SMwRefBufferItem*>(slot)->Nod.Get(); },
    [](void* slot, CMwNod* nod) {
        SMwRefBufferItem& item = *static_cast<SMwRefBufferItem*>(slot);
        item = { nod, bool(item.SameNodIfHeld) };
    },
};

// A list of nodes that files can hold, such as the styles of a sheet. It may be limited to one class.
class CMwRefBuffer : public CMwNod {
    MW_CLASS(CMwRefBuffer, CMwNod)

    explicit CMwRefBuffer(u32 nodClassId = ClassIdOf<CMwNod>) : NodClassId(nodClassId) {}
    CMwId* GetIdPtr() override { return &Id; }

    // does nothing if `nod` is of another class
    void Add(CMwNod* nod);
    void SetAt(CMwNod* nod, u32 index);
    void RemoveAt(u32 index);
    CMwNod* GetAt(u32 index) const { return index < Nods.size() ? Nods[index].Nod.Get() : nullptr; }
    u32 GetCount() const { return u32(Nods.size()); }
    CMwNod* FindById(CMwId id) const;
    bool RemoveMismatching(); // removes nodes of another class and empty places; returns true if there were any

    // Sets whether the list keeps its nodes alive. When this is switched off, the list still keeps those alive that
    // nothing else holds at that moment.
    void SetUseAddRefRelease(bool use);

    CMwId Id;
    u32 NodClassId; // the class of the nodes; 0: any class

private:
    bool Accepts(const CMwNod* nod) const { return nod && (NodClassId == 0 || nod->IsKindOf(NodClassId)); }

    CFastBuffer<SMwRefBufferItem> Nods;
    bool UseAddRefRelease = true;
};

// A list of objects, one of which is selected.
class CMwRefBufferSelect : public CMwNod {
    MW_CLASS(CMwRefBufferSelect, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }

    void Select(const CFastString& name);
    void Add(CMwNod* nod);
    void RemoveAt(u32 index);
    CMwNod* GetCur() const { return m_Cur < Nods.size() ? Nods[m_Cur].Get() : nullptr; }
    CFastString GetCrc() const { return {}; } // old scripts ask for it

    CFastBuffer<CMwNodRef<CMwNod>> Nods;
    CMwId Id;
    u32 NodClassId = ClassIdOf<CMwNod>;
    bool Dirty = false;

private:
    u32 m_Cur = 0;
};
