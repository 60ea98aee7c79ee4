#pragma once

#include "game/scores/high_score.h"

class CClassicArchive;

// A score that grows here and that the master server has the last word on. It changes when it is committed.
struct SGameScoreValue {
    void Set(u32 value);
    void Adopt(); // the server's, if it told one
    void Add(u32 amount);
    void Subtract(u32 amount); // down to 0
    void Commit();
    void Archive(CClassicArchive& archive);

    u32 Previous = kNoScore, Current = kNoScore, New = kNoScore, Server = kNoScore;
    bool IsChanged = false, IsPending = false;

private:
    u32 GetNewest() const;
};
