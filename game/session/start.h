#pragma once

class CGameCtnApp;

// Games over the network, and all that comes from the web, from the application's start to its end. In between its main
// loop runs CGameNetwork::MainLoop whenever the player wants to play with others; that has ended before this does.
void StartNetwork(CGameCtnApp& app); // after SetConfig, with the menus
void EndNetwork(CGameCtnApp& app);
