#pragma once

class CGameCtnApp;

// Returns true if the player has pressed Escape, Return or the left mouse button in this frame.
bool IsSkipKeyPressed(const CGameCtnApp& app);
// Returns true if a slide should be skipped: IsSkipKeyPressed returns true, or the program runs with "/silent", because
// there may then be nobody who could press a key.
bool IsSkipRequested(const CGameCtnApp& app);
