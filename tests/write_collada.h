#pragma once

#include "platform/types.h"

#include <string>

// Makes a file with a torus of about `triangleCount` triangles, with normals and texture coordinates, in four
// materials.
std::string MakeColladaTorus(u32 triangleCount);
