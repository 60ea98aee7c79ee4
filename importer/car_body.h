#pragma once

#include "platform/result.h"

class CClassicBuffer;
class CPlugSolid;

// Warns the artist of parts in a skin's solid that cars will not show, move or light as they should. Fails if the solid
// is to be the body of a car, and shows nothing.
SResult CheckCarBody(const CPlugSolid& solid);
// Warns the artist of what cars will not read in the skin's Desc.xml, which says how far doors, hood and trunk open.
void CheckCarDescription(CClassicBuffer& file);
