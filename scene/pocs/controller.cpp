/*
 * Registers the controller base class, whose own methods do nothing.
 */
#include "scene/pocs/controller.h"

MW_CLASS_TABLE(CSceneController) = { .ClassId = 0x0A00C000, .Factory = MwNew<CSceneController> };
