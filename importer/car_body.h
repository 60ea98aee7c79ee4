#pragma once

class CClassicBuffer;
class CPlugSolid;

// Tells which parts of a skin's solid no car will show, move or light.
void CheckCarBody(const CPlugSolid& solid);
// Tells what no car will read in the skin's Desc.xml, which says how far doors, hood and trunk open.
void CheckCarDescription(CClassicBuffer& file);
