/*
 * Registers the class for script texts with its ID and factory.
 */
#include "plug/file/file_text_script.h"

MW_CLASS_TABLE(CPlugFileTextScript) = {
    .ClassId = 0x09054000,
    .Factory = MwNew<CPlugFileTextScript>,
};
