#include "function/manager_character.h"

#include "core/archive.h"

// clang-format off
MW_CLASS_TABLE(CFuncManagerCharacter) = {
    .ClassId = 0x0502C000,
    .Factory = MwNew<CFuncManagerCharacter>,
    .Members = {NODE(Groups, CMwNod, .ElementName = "Group")},
    .Chunks = {{0x000, kSaved, [](Self& manager, CClassicArchive& archive) { archive.DoNodList(&manager.Groups); }}},
};
// clang-format on

MW_CLASS_TABLE(CFuncManagerCharacterAdv) = { .ClassId = 0x0502D000, .Factory = MwNew<CFuncManagerCharacterAdv> };
