#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CPlugFileImg;
class CSystemData;

// A picture that is known by its address, such as that of a zone, a group or an entry of a ranking.
CMwNodRef<CSystemData> MakeLogo(const CFastString& url); // returns null if `url` is empty
CPlugFileImg* GetLogoImage(CSystemData* logo);           // null while there is no picture to show
