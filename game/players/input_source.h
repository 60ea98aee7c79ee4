#pragma once

#include "core/gm/gm.h"

#include <span>
#include <vector>

// Moves the object of a player. On the player's machine, the input source describes what the player does, in short
// records. On the other machines, it repeats the player's actions by these records.
class CGameInputSource {
public:
    virtual bool IsActive() const = 0; // whether this machine moves the object, and so writes the records
    virtual bool HasNewInput() const = 0;
    virtual u32 GetTime() const = 0; // the game time in ms for which WriteRecord describes the player
    virtual std::vector<u8> WriteRecord(u32 maxSize) = 0;

    virtual void OnRecordArrived(u32 time, std::span<const u8> record) = 0;
    virtual void ReplayRecord(u32 time, std::span<const u8> record) = 0; // called when the time of the record has come
    virtual GmVec3 GetPosition() const = 0;

protected:
    ~CGameInputSource() = default;
};
