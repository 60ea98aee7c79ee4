/*
 * Reads or writes the math types as plain sequences of floats, in one function for both
 * directions.
 */
#include "core/gm.h"

#include "core/archive.h"
#include "core/gm_box.h"

// The order of the pointers is the order in the file, so changing a list changes the format.
static void DoReals(CClassicArchive& archive, std::initializer_list<float*> values)
{
    for (float* value : values) archive.DoReal(value);
}

void GmVec2::Archive(CClassicArchive& archive) { DoReals(archive, { &x, &y }); }
void GmVec3::Archive(CClassicArchive& archive) { DoReals(archive, { &x, &y, &z }); }
void GmVec4::Archive(CClassicArchive& archive) { DoReals(archive, { &x, &y, &z, &w }); }
void GmColor::Archive(CClassicArchive& archive) { DoReals(archive, { &r, &g, &b }); }
// Here w goes last, although it is the first member.
void GmQuat::Archive(CClassicArchive& archive) { DoReals(archive, { &x, &y, &z, &w }); }

void GmMat3::Archive(CClassicArchive& archive)
{
    DoReals(archive, { &RotL1C1, &RotL2C1, &RotL3C1, &RotL1C2, &RotL2C2, &RotL3C2, &RotL1C3, &RotL2C3, &RotL3C3 });
}

void GmIso4::Archive(CClassicArchive& archive)
{
    GmMat3::Archive(archive);
    // The three floats of the move follow the nine of the turn.
    DoReals(archive, { &TranslX, &TranslY, &TranslZ });
}

void GmBoxAligned::ArchiveRaw(CClassicArchive& archive)
{
    Center.Archive(archive);
    HalfDiag.Archive(archive);
}

void GmBoxAligned::ArchiveMinMax(CClassicArchive& archive)
{
    GmVec3 min = Min(), max = Max();
    min.Archive(archive);
    max.Archive(archive);
    // When reading, the values computed above have been replaced by those of the file. When
    // writing, the box stays untouched.
    if (!archive.IsWriting) SetMinMax(min, max);
}
