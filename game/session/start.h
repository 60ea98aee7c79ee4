#pragma once

class CGameCtnApp;

// StartNetwork creates the session, which downloads and games with others need, and EndNetwork shuts it down. In
// between, the application runs CGameNetwork::MainLoop whenever the player wants to play with others. That loop has to
// end before EndNetwork.
void StartNetwork(CGameCtnApp& app); // called after SetConfig, and once `app.Menus` is set (if `app` has menus)
void EndNetwork(CGameCtnApp& app);
