#pragma once

class CGameNetwork;

// The methods by which tools beside the game control its session: one table for all sessions of the program. Calls go
// to the newest one; without any they fail.
void OpenToTools(CGameNetwork& session);
