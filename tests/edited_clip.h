/*
 * Builds an animation file in memory, with one skeleton and a first clip, and evaluates its clips
 * to poses. A clip refers by index to an edition clip, and Sample evaluates the same edition clip
 * that Clip hands out for changes.
 */
#pragma once

#include "tests/animated_character.h"

#include <random>

// An animation file with the clip "Walk", in the form that editors of animations can change.
struct SEditedClip {
    SEditedClip()
    {
        File->AppendSkel(MakeHumanoidOfFile());
        Skel = File->Skels[0];
        Skel->Setup->BuildStdJointMap(*Skel);
        Skel->Setup->BuildMirrorJoints(*Skel);
        AddClip("Walk");
    }
    void AddClip(const char* name, float duration = 1)
    {
        const u32 edition = File->AddEditionClip(0);
        File->EditionClips[edition].Duration = duration;
        File->AddClip(CMwId(name), kNoAnimIndex, edition);
    }
    SPlugAnimEditionClip& Clip(u32 clip = 0) { return File->EditionClips[File->Clips[clip].EditionClip]; }
    SPlugAnimPose Sample(float time, u32 clip = 0)
    {
        SPlugAnimPose pose;
        Clip(clip).EvalPose(*Skel, time, &pose);
        return pose;
    }
    // Returns a random pose, always the same for the same seed.
    SPlugAnimPose MakePose(u32 seed, float largestAngle = 0.4f) const
    {
        std::mt19937 random(seed);
        std::uniform_real_distribution<float> angle(-largestAngle, largestAngle);
        SPlugAnimPose pose;
        pose.InitFromSkel(*Skel);
        for (GmTransQuat& joint : pose.Locals) {
            // The declarators draw from left to right. As arguments of SetFromEuler, the draws
            // could happen in any order, so that one seed could give different poses with
            // different compilers.
            const float a = angle(random), b = angle(random), c = angle(random);
            joint.Rot = joint.Rot * GmQuat().SetFromEuler(a, b, c);
        }
        // The loop turned only the local rotations, so the globals have to follow.
        pose.UpdateGlobals(*Skel);
        return pose;
    }
    u16 Joint(u32 stdJoint) const { return Skel->Setup->StdJoints[stdJoint]; }

    const CMwNodRef<CPlugAnimFile> File = new CPlugAnimFile;
    CMwNodRef<CPlugSkel> Skel;
};
