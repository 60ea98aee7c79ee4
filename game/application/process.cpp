/*
 * Registers `CGameProcess` with its class id and a factory.
 */
#include "game/application/process.h"

MW_CLASS_TABLE(CGameProcess) = {
    .ClassId = 0x03004000,
    .Factory = MwNew<CGameProcess>,
};
