/*
 * Registers CPlug under its class id, with the factory that creates it.
 */
#include "plug/plug.h"

MW_CLASS_TABLE(CPlug) = {
    .ClassId = 0x0902B000,
    .Factory = MwNew<CPlug>,
};
