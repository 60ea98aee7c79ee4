#pragma once

class CGameCtnApp;
class CGameCtnChallenge;
class CScene3d;

// Who plays, and where: what the application tells its advertising. Without one nothing happens.
void StartAdvertising(CGameCtnApp& app); // once the player has logged in
void SetAdvertisingContext(CGameCtnApp& app, const CGameCtnChallenge* map, bool isInMenus = false);
void RegisterAdvertisingOfScene(CGameCtnApp& app, CScene3d& scene);
