#pragma once

class CGameCtnApp;
class CGameCtnChallenge;
class CScene3d;

// Where the player is: what the application tells its advertising. Without one nothing happens.
void SetAdvertisingContext(CGameCtnApp& app, const CGameCtnChallenge* map, bool isInMenus = false);
void RegisterAdvertisingOfScene(CGameCtnApp& app, CScene3d& scene);
