#include "game/engine.h"

#include "system/file_kinds.h"

MW_CLASS_TABLE(CGameEngine) = {
    .ClassId = 0x03000000,
    .Factory = MwNew<CGameEngine>,
};

static const CSystemFileKind s_FileKinds[] = {
    { ".Dudavuvud3uVozuv.xml", 0x0317F000 },
    { ".Drovalink3dMood.xml", 0x0317E000 },
    { ".Drovalink3dStyle.xml", 0x03181000 },
};
