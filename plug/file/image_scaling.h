#pragma once

#include "plug/file/file_img.h"

// Gives a Bgra picture another size, and drops its smaller versions. Each new pixel is the mean of the old ones that it
// covers.
void ScaleImage(CPlugFileImg& image, u32 width, u32 height);
