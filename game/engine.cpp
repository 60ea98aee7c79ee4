#include "game/engine.h"

#include "system/file_kinds.h"
#include "system/text_form.h"

#include <algorithm>

MW_CLASS_TABLE(CGameEngine) = {
    .ClassId = 0x03000000,
    .Factory = MwNew<CGameEngine>,
};

CGameEngine::CGameEngine() : CMwEngine(0x03)
{
    constexpr u32 kTeam = ClassIdOf<CGameTeamProfile>;
    if (std::ranges::find(TextFormClasses, kTeam) == TextFormClasses.end()) TextFormClasses.push_back(kTeam);
}

static const CSystemFileKind s_FileKinds[] = {
    { ".Dudavuvud3uVozuv.xml", 0x0317F000 },
    { ".Drovalink3dMood.xml", 0x0317E000 },
    { ".Drovalink3dStyle.xml", 0x03181000 },
};
