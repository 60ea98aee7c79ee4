#pragma once

#include "plug/model/tree_generator.h"

// How many nodes the generator makes, with all that it shows in turn; infinite when it shows itself.
double CountGeneratedNodes(const CPlugTreeGenerator& generator);
