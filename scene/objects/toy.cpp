/*
 * Switches the commands on after the base class has entered the scene and off before it leaves,
 * and updates the bounding box of the tree once the mobil has been read.
 */
#include "scene/objects/toy.h"

#include "plug/geometry/tree.h"

MW_CLASS_TABLE(CSceneToy) = { .ClassId = 0x0A012000, .Factory = MwNew<CSceneToy> };

void CSceneToy::OnArchiveRead()
{
    CSceneMobil::OnArchiveRead();
    if (CPlugTree* tree = GetTree()) tree->UpdateBBox();
}

void CSceneToy::OnAddedToScene()
{
    CSceneMobil::OnAddedToScene();
    Commands->EnableCommands();
}

void CSceneToy::OnRemovedFromScene()
{
    Commands->DisableCommands();
    CSceneMobil::OnRemovedFromScene();
}
