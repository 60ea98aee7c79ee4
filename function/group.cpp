/*
 * Describes a group with an Id and a list of elements that have an Id each.
 */
#include "function/group.h"

#include "core/archive.h"

// Self is the class whose table uses the macro, so each class gets the offset of its own Id.
#define ID_NAME_FIELD ROW(IdName, EMwParam::MwId, .FixedId = 0x01001000, .Offset = offsetof(Self, Id))

// clang-format off
MW_CLASS_TABLE(CFuncGroupElem) = {
    .ClassId = 0x0502F000,
    .Factory = MwNew<CFuncGroupElem>,
    .Members = {ID_NAME_FIELD},
    .Chunks = {{0x000, kSaved, [](Self& elem, CClassicArchive& archive) { elem.Id.Archive(archive); }}},
};

MW_CLASS_TABLE(CFuncGroup) = {
    .ClassId = 0x0502E000,
    .Factory = MwNew<CFuncGroup>,
    .Members = {
        ID_NAME_FIELD,
        NODE(Elems, CFuncGroupElem, .Access = kReadWrite | kAdd | kRemove, .ElementName = "Elem"),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& group, CClassicArchive& archive) {
            group.Id.Archive(archive);
            // No member shows this value, but it must be archived here, since it lies between Id
            // and Elems.
            archive.DoNat32(&group.m_UnknownValue);
            archive.DoNodList(&group.Elems);
        }},
    },
};
// clang-format on
