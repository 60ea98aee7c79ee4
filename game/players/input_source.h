#pragma once

#include "core/gm/gm.h"

#include <span>
#include <vector>

// What moves the object of a player. Here it tells what he does, as short records of one length; on the other machines
// it does the same by them.
class CGameInputSource {
public:
    virtual bool IsActive() const = 0; // he plays on this machine
    virtual bool HasNewInput() const = 0;
    virtual u32 GetTime() const = 0; // of his simulation, ms
    virtual std::vector<u8> WriteRecord(u32 maxSize) = 0;

    virtual void ApplyRecord(u32 time, std::span<const u8> record) = 0;  // just received
    virtual void ReplayRecord(u32 time, std::span<const u8> record) = 0; // its time has come
    virtual GmVec3 GetPosition() const = 0;

protected:
    ~CGameInputSource() = default;
};
