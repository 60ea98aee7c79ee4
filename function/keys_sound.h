/*
 * Declares a track of sound keys whose durations and names come from their files.
 */
#pragma once

#include "curve/keys.h"

// Sounds at given times.
class CFuncKeysSound : public CFuncKeysOf<SFastKey<CMwNodRef<CPlugSound>>> {
    MW_CLASS(CFuncKeysSound, CFuncKeys)

    bool HasKeyDurations() const override { return true; }
    float GetKeyDuration(u32 index) const override; // in seconds
    bool GetKeyName(u32 index, CFastString* name) const override;

private:
    // Null if any link is missing.
    CPlugFileSnd* GetFile(u32 index) const;
};
