#pragma once

class CGameApp;

// The player is in a hurry: he has pressed a key in this frame that ends what is only shown.
bool IsSkipRequested(const CGameApp& app);
