#pragma once

class CGameCtnApp;

// Returns true if what is being shown, such as a slide, should be skipped: the player has pressed Escape, Return or the
// left mouse button in this frame, or the program runs with "/silent".
bool IsSkipRequested(const CGameCtnApp& app);
