#pragma once

#include "platform/types.h"

#include <string>

// A torus of about that many triangles, with normals and texture coordinates, in four materials.
std::string MakeColladaTorus(u32 triangleCount);
