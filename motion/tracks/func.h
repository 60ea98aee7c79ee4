#pragma once

#include "core/members/member_path.h"
#include "motion/tracks/track.h"

// Drives a member of its owner by a function: the track's value goes into the function's member InputPath, and the
// result comes from its member OutputPath.
class CMotionFunc : public CMotionTrack {
    MW_CLASS(CMotionFunc, CMotionTrack)

    CMotionFunc() { AddFastCall(MwBind<&CMotionFunc::Run>(*this), kMomentFunctions); }

    void SetFunc(CMwNod* func); // also clears InputPath and OutputPath

    SMwMemberPath TargetPath;            // a member of the owner
    SMwMemberPath InputPath, OutputPath; // members of the function

private:
    void Run();
    void ArchivePaths(CClassicArchive& archive);

    CMwNodRef<CMwNod> Func;
};
