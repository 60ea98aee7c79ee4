/*
 * Holds three mobils and a list of properties; one template sets whichever mobil member it is
 * given.
 */
#pragma once

#include "game/map/collector.h"

// An item of the sailing game.
class CGameQorObjectInfo : public CGameCtnCollector {
    MW_CLASS(CGameQorObjectInfo, CGameCtnCollector)

    CMwNodRef<CSceneMobil> Helper, Mobil, AltMobil;
    CFastBuffer<CMwNodRef<CMwNod>> Properties;

private:
    template <auto field> void SetMobil(CMwNod* mobilOrSolid);
};
