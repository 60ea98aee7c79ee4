/*
 * Keeps a control's reference to a style or icons in step with the control's style sheet. An
 * assigned id leads to a lookup in the sheet; without an id or a sheet, the stored node is used
 * directly.
 */
#include "control/style/sheet_ref.h"

#include "control/base.h"
#include "control/style/style.h"
#include "control/style/style_sheet.h"
#include "core/archive_fields.h"

void SControlSheetRefBase::SetNod(CControlBase& control, CMwNod* nod, bool keepOldId)
{
    if (nod == m_Nod.Nod()) return;
    m_Nod.SetNod(nod);
    if (keepOldId) return;
    m_Id = nod ? nod->GetId() : CMwId();
    CControlStyleSheet* const sheet = m_Id.IsAssigned() ? control.GetStyleSheet() : nullptr;
    if (sheet) sheet->FindById(m_Id); // sets the style's `PaletteSheet` if the sheet has the style
}

CMwNod* SControlSheetRefBase::ResolveNod(const CControlBase& control, u32 classId)
{
    CControlStyleSheet* const sheet = m_Id.IsAssigned() ? control.GetStyleSheet() : nullptr;
    if (!sheet) return m_Nod.Nod();
    if (CMwNod* nod = m_Nod.Nod()) {
        const auto* const style = NodAs<CControlStyle>(nod);
        // A style found in another sheet has to be looked up again, while icons are kept once
        // found.
        if (!style || style->PaletteSheet.Get() == sheet) return nod;
    }
    CMwNod* const found = sheet->FindById(m_Id);
    m_Nod.SetNod(found && found->IsKindOf(classId) ? found : nullptr);
    return m_Nod.Nod();
}

void SControlSheetRefBase::ReleaseIfById()
{
    // Without an id, the node could not be found again, so it is kept.
    if (m_Id.IsAssigned()) m_Nod.SetNod(nullptr);
}

void SControlSheetRefBase::ApplySheet(CControlStyleSheet& sheet, u32 classId)
{
    CMwNod* const found = m_Id.IsAssigned() ? sheet.FindById(m_Id) : nullptr;
    if (!found || !found->IsKindOf(classId)) return;
    m_Nod.SetNod(found);
    m_Id = {};
}

void SControlSheetRefBase::Archive(CClassicArchive& archive, u32 classId)
{
    DoFields(archive, m_Id);
    if (m_Id.IsAssigned()) {
        // The file holds just the id here, so a node from before is dropped until the next
        // `ResolveNod`.
        if (!archive.IsWriting) m_Nod.SetNod(nullptr);
        return;
    }
    CMwNod* nod = m_Nod.Nod();
    archive.DoNodPtr(&nod, classId);
    m_Nod.SetNod(nod);
}
