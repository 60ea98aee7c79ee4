#include "game/engine.h"

MW_CLASS_TABLE(CGameEngine) = {
    .ClassId = 0x03000000,
    .Factory = MwNew<CGameEngine>,
};
