/*
 * Lists the picker's members by name, with no chunks to save them.
 */
#include "hms/view/picker.h"

// clang-format off
#define RESULT(name) FIELD_AS(name, Result.name, .Access = kRead)

// IsEnable is listed without RESULT because that macro limits a member to kRead. It is the one
// entry here without this limit.
MW_CLASS_TABLE(CHmsPicker) = {
    .ClassId = 0x06018000,
    .Factory = MwNew<CHmsPicker>,
    .Members = {
        FIELD_AS(IsEnable, Result.IsEnable),
        RESULT(InputPos),
        RESULT(Camera),
        RESULT(Overlay),
        RESULT(PosRect),
        RESULT(RayDir),
        RESULT(RayPos),
        FIELD(In3dQuadIndex, .Access = kRead),
        RESULT(Corpus),
        RESULT(Tree),
        FIELD(VisDynaHandle, .Access = kRead),
        RESULT(PickPosV),
        RESULT(PickPosZ),
        RESULT(PickNormalV),
        RESULT(PickNormalZ),
        RESULT(PickZ),
        RESULT(PickZNoBiasZ),
        RESULT(Depth),
    },
};
// clang-format on
