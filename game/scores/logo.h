#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CPlugFileImg;
class CSystemData;

// The picture of a zone, a group or a ranking, named by its address.
CMwNodRef<CSystemData> MakeLogo(const CFastString& url); // null without one
CPlugFileImg* GetLogoImage(CSystemData* logo);           // null while it is on its way
