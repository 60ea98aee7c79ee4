#pragma once

#include "game/scores/high_score.h"

class CClassicArchive;

// A score that is counted here, and can be replaced by the master server's. Changes take effect with `Commit`.
struct SGameScoreValue {
    void SetNew(u32 value);
    void SetNewFromServer(); // sets the score to the master server's, if that is known
    void AddToNewest(u32 amount);
    void SubtractFromNewest(u32 amount); // the score does not go below 0
    void Commit();
    void Archive(CClassicArchive& archive);

    u32 Previous = kNoScore, Current = kNoScore, New = kNoScore, Server = kNoScore;
    bool IsChanged = false, HasNew = false;

private:
    u32 GetNewest() const;
};
