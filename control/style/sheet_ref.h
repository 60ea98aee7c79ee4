#pragma once

#include "core/id.h"
#include "core/nod.h"

class CControlBase;
class CControlStyleSheet;

// A style or a set of icons that a control uses, `m_Nod`. If `m_Id` is set, `m_Nod` is looked up by this id in the
// control's style sheet, if there is one.
class SControlSheetRefBase {
public:
    CMwNod* GetNod() const { return m_Nod.Nod(); }
    CMwId GetId() const { return m_Id; }
    void ReleaseIfById();
    // If `sheet` has the style or icons with the id, the control uses these from now on, and the id is forgotten.
    void ApplySheet(CControlStyleSheet& sheet, u32 classId);

protected:
    void Archive(CClassicArchive& archive, u32 classId);
    void SetNod(CControlBase& control, CMwNod* nod, bool keepOldId);
    CMwNod* ResolveNod(const CControlBase& control, u32 classId);
    void SetId(CMwId id) { m_Id = id; }

private:
    CMwNodRef<CMwNod> m_Nod;
    CMwId m_Id;
};

template <class T> class SControlSheetRef : public SControlSheetRefBase {
public:
    using SControlSheetRefBase::SetId;
    void Set(CControlBase& control, T* nod, bool keepOldId = false) { SetNod(control, nod, keepOldId); }
    T* Resolve(const CControlBase& control) { return static_cast<T*>(ResolveNod(control, ClassIdOf<T>)); }
    void ApplySheet(CControlStyleSheet& sheet) { SControlSheetRefBase::ApplySheet(sheet, ClassIdOf<T>); }
    void Archive(CClassicArchive& archive) { SControlSheetRefBase::Archive(archive, ClassIdOf<T>); }
};
using SControlStyleRef = SControlSheetRef<CControlStyle>;
using SControlIconRef = SControlSheetRef<CFuncEnum>;
