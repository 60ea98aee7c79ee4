#pragma once

class CGameCtnApp;

// The player is in a hurry: he has pressed a key in this frame that ends what is only shown. Or nobody is there.
bool IsSkipRequested(const CGameCtnApp& app);
