#pragma once

#include "core/members/member_path.h"
#include "motion/tracks/track.h"

// Drives a member of its owner by a function: the track's value goes into the function's member InputPathInFunc, and
// the result comes from its member OutputPathInFunc.
class CMotionFunc : public CMotionTrack {
    MW_CLASS(CMotionFunc, CMotionTrack)

    CMotionFunc() { AddFastCall(MwBind<&CMotionFunc::Run>(*this), kMomentFunctions); }

    void SetFunc(CMwNod* func); // also clears InputPathInFunc and OutputPathInFunc

    SMwMemberPath TargetPathInOwner;
    SMwMemberPath InputPathInFunc, OutputPathInFunc;

private:
    void Run();
    void ArchivePaths(CClassicArchive& archive);

    CMwNodRef<CMwNod> Func;
};
