#pragma once

class CGamePlayground;
struct SInputValue;

// Keys for the developers of the game: while LControl is held, they show or change what the game does inside. Returns
// false if other code may use `event`, too.
bool OnDebugKey(CGamePlayground& playground, const SInputValue& event);
