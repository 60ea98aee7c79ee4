#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "core/text/text.h"

enum class EMapKind : u32;
enum class EMapTypeCode : u32;

// Which maps the map browser offers, and how the player chooses them. An empty list excludes no maps.
struct SMenuChooseChallengeParams {
    std::vector<EMapKind> KindList = {};
    std::vector<EMapTypeCode> CategoryList = {};
    std::vector<CFastStringInt> MapTypeNames = {};
    CFastString RequiredName = {}; // the name of the maps' collection; empty: any
    bool StoredOnlyFilter = false; // offers no maps from packs
    bool LapRaceOnly = false;
    bool NoSecondFlag = false;
    bool MultiSelect = false;
    bool AutoValidate = false; // picking a map also confirms the choice, unless MultiSelect is set
    bool ShowHierarchy = false, FlatOnly = false;
    bool UseExtraList = false;
    // The maps are for a server. The player cannot pick a map that is too large for it, but can still select such a map
    // together with all others. Until the game of the server begins, the server takes over each change of the selection
    // at once.
    bool CheckPlayable = false;
    bool EditMode = false;
    // Gets the map that the player has chosen. Without it, the game plays or edits the chosen maps.
    CMwNodCall<CGameCtnChallengeInfo&> OnChosen = {};
};
