#pragma once

class CGameNetwork;

// Lets tools beside the game control `session`. All sessions of the program share one table of methods: calls go to the
// newest session, and fail if there is none.
void RegisterToolMethods(CGameNetwork& session);
