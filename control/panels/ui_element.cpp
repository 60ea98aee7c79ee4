/*
 * Prepares a form's resources: creates the list with the form and, on entry to a scene, looks up
 * each listed style or CFuncEnum by id in the style sheet.
 */
#include "control/panels/ui_element.h"

#include "control/style/style.h"
#include "core/chunk_rows.h"

MW_CLASS_TABLE(CControlUiElement) = {
    .ClassId = 0x07004000,
    .Factory = MwNew<CControlUiElement>,
    .Members = { NODE(Resources, CMwRefBuffer, .Access = kRead) },
    .Chunks = { { 0x000, kSaved, STORES(it.Resources) } },
};

void CControlUiElement::OnCreate()
{
    Resources = new CMwRefBuffer;
    CControlForm::OnCreate();
}

void CControlUiElement::OnAddedToScene()
{
    for (u32 i = 0; Resources && i < Resources->GetCount(); ++i) {
        CMwNod* const nod = Resources->GetAt(i);
        if (!nod || !(nod->IsKindOf(ClassIdOf<CControlStyle>) || nod->IsKindOf(ClassIdOf<CFuncEnum>))) continue;
        const CMwId* const id = nod->GetIdPtr();
        // An entry without an assigned id, or without a match in the sheet, stays as it is.
        if (CControlStyle* style = id && id->IsAssigned() ? FindStyleInSheet(*id) : nullptr) Resources->SetAt(style, i);
    }
    CControlForm::OnAddedToScene();
}
