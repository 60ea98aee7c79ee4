/*
 * Makes small objects for scene tests. A mobil gets its solid from NewSolid, so its tree is empty,
 * and a scene has had its OnCreate when NewScene returns it.
 */
#pragma once

#include "plug/geometry/solid.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"
#include "tests/scenery.h"

inline CMwNodRef<CPlugSolid> NewSolid()
{
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(new CPlugTree);
    return solid;
}

inline CMwNodRef<CSceneMobil> NewMobil()
{
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetSolid(NewSolid().Get());
    return mobil;
}

template <class T> CMwNodRef<T> NewScene()
{
    const CMwNodRef<T> scene = new T;
    scene->OnCreate();
    return scene;
}
