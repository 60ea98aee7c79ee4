/*
 * Sets the class id of the list of environment map places.
 */
#include "hms/mgr_vis_env_map.h"

MW_CLASS_TABLE(CHmsMgrVisEnvMap) = { .ClassId = 0x0602F000 };
