#pragma once

#include "system/archive_nod.h"

// A file and the object in it, which is loaded when it is first needed. A file that is there but does not load is not
// tried again, unless it failed while another file was being loaded.
template <class T> class FidNodRef {
public:
    FidNodRef() = default;
    FidNodRef(CSystemFid* fid) : Fid(fid) {}

    T* GetOrLoad() { return static_cast<T*>(GetOrLoadNod()); } // null when the file does not give a T
    CMwNod* GetOrLoadNod()
    {
        if (!Nod && Fid && Fid != m_Failed) {
            const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromFid(*Fid);
            if (nod && nod->IsKindOf(ClassIdOf<T>)) Nod.SetNod(nod.Get());
            // A missing file is tried again, because it may be there later. A file that fails while another one is
            // being loaded is tried again, too: it may need that other file, which is not complete yet.
            else if (Fid->Exists() && CSystemArchiveNod::GetLoadingFiles().empty())
                m_Failed = Fid;
        }
        return Nod.Nod();
    }
    void Set(CMwNod* nod) // leaves the reference empty if `nod` has no file
    {
        Fid = nod ? nod->Fid : nullptr;
        Nod.SetNod(Fid ? nod : nullptr);
    }
    void Archive(CClassicArchive& archive) // stores only the file, not the object
    {
        archive.DoFid(&Fid);
        if (Nod && Nod.Nod()->Fid != Fid.Get()) Nod.SetNod(nullptr);
    }
    void ArchiveNod(CClassicArchive& archive) // for older files, which store the object and not its file
    {
        archive.DoNodRef(&Nod);
        Fid = Nod ? Nod.Nod()->Fid : nullptr;
    }
    explicit operator bool() const { return Fid || Nod; }

    CMwNodRef<T> Nod;
    CMwNodRef<CSystemFid> Fid;

private:
    CMwNodRef<CSystemFid> m_Failed;
};
template <class T> inline constexpr EMwParam ParamKind<FidNodRef<T>> = EMwParam::Class;
template <class T>
inline constexpr SMwNodSlot NodSlot<FidNodRef<T>> = {
    ClassIdOf<T>,
    [](void* slot) -> CMwNod* { return static_cast<FidNodRef<T>*>(slot)->GetOrLoadNod(); },
    [](void* slot, CMwNod* nod) { static_cast<FidNodRef<T>*>(slot)->Set(nod); },
};
