#pragma once

#include "core/id.h"
#include "motion/tracks/track.h"

// The crews of old boats: where each mate goes, and what is done there. Boats convert this data when they are loaded;
// these classes themselves do not move the mates.

// The names of mates, destinations and animations from which the actions of a team choose.
struct SMotionTeamNames {
    CFastArray<CFastString> Mates, Destinations, Anims;
};
using SMotionTeamNamesRef = std::shared_ptr<const SMotionTeamNames>;

inline constexpr float kMotionTeamPeriod = 10;

// What one member of the crew does in an action.
class CMotionTeamActionInfo : public CMotionTrack {
    MW_CLASS(CMotionTeamActionInfo, CMotionTrack)

    enum ENameIndex : u32 { kNoName = 0xFFFFFFFF }; // the index of a name in a list, see SChoice
    // A name from a list. Files hold the name itself, tools see its index in the list.
    struct SChoice {
        ENameIndex Index = {};
        CFastString Name = "None";

        bool TryToChoose(const CFastArray<CFastString>& names, ENameIndex index);
        void UpdateIndex(const CFastArray<CFastString>& names);
    };

    CMwId* GetIdPtr() override { return &Id; }
    std::optional<float> GetPeriod() const override { return kMotionTeamPeriod; }
    void SetNames(SMotionTeamNamesRef names);

    CMwId Id;
    SChoice Mate, Destination, Anim{ kNoName };
    float TeamMateSpeed = 1;
    float AnimAtDestDuration = -1; // in seconds; -1: for ever

private:
    void ChooseMate(ENameIndex index);
    void ChooseDestination(ENameIndex index);
    void ChooseAnim(ENameIndex index);

    SMotionTeamNamesRef m_Names;
};

class CMotionTeamAction : public CMotionTrack {
    MW_CLASS(CMotionTeamAction, CMotionTrack)

    CMwId* GetIdPtr() override { return &Id; }
    std::optional<float> GetPeriod() const override { return kMotionTeamPeriod; }
    void SetNames(SMotionTeamNamesRef names);
    void AddTeamMate();

    CMwId Id;
    CFastBuffer<CMwNodRef<CMotionTeamActionInfo>> TeamMates;

private:
    SMotionTeamNamesRef m_Names;
};

// The crew of a boat, and the actions that it knows. Each member of the crew is a tree of the owner's solid.
class CMotionTeamManager : public CMotionTrack {
    MW_CLASS(CMotionTeamManager, CMotionTrack)

    void OnArchiveRead() override { HandOutNames(); }
    void SetOwner(SMotionSceneObject* owner) override;
    std::optional<float> GetPeriod() const override { return kMotionTeamPeriod; }

    void AddTeamTree(CPlugTree* tree);
    void RemoveTeamTree(u32 index);
    void AddMateName(const CFastString& name);
    void SetFuncPathMesh(CFuncPathMesh* mesh); // the locations of the mesh are the destinations of the mates
    void SetAnimNames(std::span<const CMwNodRef<CMwNod>> anims);
    void AddAction();
    const SMotionTeamNames& GetNames() const { return *m_Names; }

    CFastBuffer<CMwNodRef<CMotionTeamAction>> Actions;
    CFastBuffer<CMwNodRef<CFuncTreeSubVisualSequence>> AnimList;
    u32 WalkAnimIndex = 0xFFFFFFFF;

private:
    void HandOutNames();

    CMwNodLink<CFuncPathMesh> FuncPathMesh;
    CFastBuffer<CMwNodLink<CPlugTree>> TeamTrees;
    const std::shared_ptr<SMotionTeamNames> m_Names = std::make_shared<SMotionTeamNames>();
};
