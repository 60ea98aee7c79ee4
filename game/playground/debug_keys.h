#pragma once

class CGamePlayground;
struct SInputValue;

// For those who make the game: with LControl held, keys show what it does inside. True: it was one of them.
bool OnDebugKey(CGamePlayground& playground, const SInputValue& event);
