#pragma once

class CClassicBuffer;
class CPlugSolid;

// Tells what no car will show, move or light of a skin's solid.
void CheckCarBody(const CPlugSolid& solid);
// The same of its Desc.xml, which says how far doors, hood and trunk open.
void CheckCarDescription(CClassicBuffer& file);
