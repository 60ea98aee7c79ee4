#include "plug/file/file.h"

MW_CLASS_TABLE(CPlugFile) = {
    .ClassId = 0x09020000,
};
