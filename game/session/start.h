#pragma once

class CGameCtnApp;

// StartNetwork and EndNetwork start and end all that needs the network: games with others, and downloads. In between,
// the application runs CGameNetwork::MainLoop whenever the player wants to play with others. That loop has to end
// before EndNetwork.
void StartNetwork(CGameCtnApp& app); // after SetConfig, and once `app.Menus` is set (if it has menus)
void EndNetwork(CGameCtnApp& app);
