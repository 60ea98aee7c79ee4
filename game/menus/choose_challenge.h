#pragma once

#include "core/buffer.h"
#include "core/text/text.h"

enum class EMapKind : u32;
enum class EMapTypeCode : u32;

// Which maps the map browser offers, and for what. Empty lists: all.
struct SMenuChooseChallengeParams {
    std::vector<EMapKind> KindList = {};
    std::vector<EMapTypeCode> CategoryList = {};
    std::vector<CFastStringInt> MapTypeNames = {};
    CFastString RequiredName = {}; // of the collection, for users
    bool StoredOnlyFilter = false; // no maps in packs
    bool LapRaceOnly = false;
    bool NoSecondFlag = false;
    bool MultiSelect = false;
    bool AutoValidate = false; // a map is taken as soon as it is chosen
    bool ShowHierarchy = false, FlatOnly = false;
    bool UseExtraList = false;
    bool CheckPlayable = false; // the network game is asked first
    bool EditMode = false;
};
