#pragma once

class CGameCtnApp;
class CGameCtnChallenge;
class CScene3d;

// Tells the advertising where the player is: in the environment of `map`, or in the menus. If neither is given, no
// advertising is chosen. Does nothing if the application has no advertising.
void SetAdvertisingContext(CGameCtnApp& app, const CGameCtnChallenge* map, bool isInMenus = false);
void RegisterAdvertisingOfScene(CGameCtnApp& app, CScene3d& scene);
