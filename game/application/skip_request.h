#pragma once

class CGameCtnApp;

// Returns true if something that is only shown should end: the player has pressed Escape, Return or the left mouse
// button in this frame, or the program runs with "/silent".
bool IsSkipRequested(const CGameCtnApp& app);
