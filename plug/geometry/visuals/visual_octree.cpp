/*
 * Registers the class with an id but without a factory.
 */
#include "plug/geometry/visuals/visual_octree.h"

MW_CLASS_TABLE(CPlugVisualOctree) = { .ClassId = 0x0900A000 };
