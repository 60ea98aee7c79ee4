/*
 * Gives CPlugTreeViewDep a class id, but no factory, members or chunks.
 */
#include "plug/geometry/tree_view_dep.h"

MW_CLASS_TABLE(CPlugTreeViewDep) = { .ClassId = 0x090A1000 };
