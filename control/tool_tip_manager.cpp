/*
 * Registers the class by its id alone, without factory or members.
 */
#include "control/tool_tip_manager.h"

MW_CLASS_TABLE(CControlToolTipManager) = { .ClassId = 0x07033000 };
