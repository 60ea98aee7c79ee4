/*
 * Sets up the game's engine class and lets team profiles be loaded from XML.
 */
#include "game/engine.h"

#include "system/text_form.h"

#include <algorithm>

MW_CLASS_TABLE(CGameEngine) = {
    .ClassId = 0x03000000,
    .Factory = MwNew<CGameEngine>,
};

CGameEngine::CGameEngine() : CMwEngine(0x03)
{
    constexpr u32 kTeam = ClassIdOf<CGameTeamProfile>;
    // The search keeps the list free of duplicates.
    if (std::ranges::find(g_ClassesLoadableFromXml, kTeam) == g_ClassesLoadableFromXml.end())
        g_ClassesLoadableFromXml.push_back(kTeam);
}
