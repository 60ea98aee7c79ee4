/*
 * Builds the session on the game's own master server, or a new one if there is none, and hands it
 * to the application and its menus before it initializes and opens ports.
 */
#include "game/session/start.h"

#include "game/application/ctn_app.h"
#include "game/menus/ctn_menus.h"
#include "game/online/ctn_master_server.h"
#include "game/session/drova_sphere_network.h"
#include "game/session/role.h"

void StartNetwork(CGameCtnApp& app)
{
    CMwNodRef<CGameMasterServer> masterServer = app.Game.MasterServer.Get();
    if (!masterServer) masterServer = new CGameCtnMasterServer;
    const CMwNodRef<CGameDrovaSphereNetwork> network(new CGameDrovaSphereNetwork(masterServer.Get(), &app));
    app.Network = network.Get();
    if (app.Menus) app.Menus->Network = network.Get();
    network->Initialize();
    EnableNetwork(*network, true, EPorts::Any); // downloads need the network even when the player plays alone
}

void EndNetwork(CGameCtnApp& app)
{
    // Empties app.Network first; the local reference keeps the session alive until its shutdown
    // returns.
    const CMwNodRef<CGameNetwork> network = std::exchange(app.Network, {});
    if (network) network->ShutdownNetwork();
}
