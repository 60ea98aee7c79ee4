#include "tests/controls.h"

#include "core/archive_fields.h"

MW_CLASS_TABLE(CTestControl) = { .ClassId = ClassIdOf<CTestControl>, .Factory = MwNew<CTestControl> };

void CTestControl::ArchiveControlState(CClassicArchive& archive, bool* hasState)
{
    if (archive.IsWriting && State == 0) return;
    DoFields(archive, State);
    *hasState = true;
}
