#pragma once

class CPlugSolid;

// Tells what no car will show, move or light of a skin's solid.
void CheckCarBody(const CPlugSolid& solid);
