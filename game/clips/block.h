#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

#include <vector>

class CFastBufferKeyBase;
struct SMediaBlockContext;

// A moment of a clip. Times are in seconds.
struct SMediaBlockTime {
    float Time = 0;
    float Speed = 0;       // 0 while the clip is paused
    float ScaledDelta = 0; // `Speed` times the seconds since the last frame
};

// A turn and a move for the content of a clip. The angles are about x, y and z.
struct SMediaPlacement {
    GmIso4 GetLocation() const;

    GmVec3 Position, Angles;
    // true: the content is turned about the origin, then moved; false: it is moved first
    bool RotatesFirst = true;
};

// One timed element of a cut scene: a camera move, an effect, a text, a ghost. The clip player installs it in the
// scene, switches it on and off, and lets it apply itself in each frame.
class CGameCtnMediaBlock : public CMwNod {
    MW_CLASS(CGameCtnMediaBlock, CMwNod)

    // Connects the block with a clip player, whose scene the block then uses. Detaches the block from its former clip
    // player.
    void AttachContext(SMediaBlockContext& context);
    void DetachContext();
    SMediaBlockContext* GetContext() const { return m_Context; }

    // Install, Uninstall, SwitchOn and SwitchOff do nothing if the block is in the wanted state already. Uninstall also
    // switches the block off.
    void Install();
    void Uninstall();
    void SwitchOn();
    void SwitchOff();
    bool GetIsInstalled() const { return IsInstalled; }
    bool GetIsActive() const { return IsActive; }
    virtual void Apply(const SMediaBlockTime&) {}

    virtual float GetStart() const { return 0; }
    virtual void SetStart(float) {}
    virtual float GetEnd() const { return 1; }
    virtual void SetEnd(float) {}
    virtual void MoveTo(float) {}
    virtual void ShiftBy(float) {} // does nothing in some kinds, which only have MoveTo
    virtual void ExtendTo(float) {}
    virtual bool CropToRange(float /*min*/, float /*max*/) { return false; } // false if the block cannot be cut

    // A block without keys of its own counts as having two: its start and its end. GetKeys also returns null for some
    // blocks that have keys.
    virtual CFastBufferKeyBase* GetKeys() { return nullptr; }
    virtual u32 GetKeyCount() const { return 2; }
    virtual float GetKeyTime(u32 index) const { return index == 0 ? GetStart() : index == 1 ? GetEnd() : 0; }
    virtual void SetKeyTime(u32 index, float time);
    virtual s32 InsertKeyAt(float) { return -1; } // adds a key with the value that the block has at that time
    virtual void CopyKeyValue(u32 /*from*/, u32 /*to*/) {}
    virtual void RemoveKey(u32) {}
    virtual void OnKeysChanged() {}

    virtual void TransformPositions(const SMediaPlacement&) {}
    // Blocks refer to players by numbers: see SMediaBlockContext::GetPlayerLocation. `numbers` holds the new number for
    // each old one, or -1 if that ghost is gone.
    virtual void RenumberGhosts(std::span<const s32> /*numbers*/) {}
    virtual void CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>&) const {}

    // If true, the block stays on after its end. The clip player sets KeepPlaying for the last block of a track with
    // `IsKeepPlaying`.
    bool KeepPlaying = false;
    float TimeOffset = 0; // delay with which the clip player shows the block, in seconds; only tests set it

protected:
    template <class T> static void RenumberGhost(std::span<const s32> numbers, T& ghost)
    {
        if (u32(ghost) < numbers.size()) ghost = T(numbers[u32(ghost)]);
    }

    virtual void OnAttach() {}
    virtual void OnDetach() {}
    virtual void OnInstall() {}
    virtual void OnUninstall() {}
    virtual void OnSwitchOn() {}
    virtual void OnSwitchOff() {}

private:
    bool IsInstalled = false, IsActive = false;
    SMediaBlockContext* m_Context = nullptr;
};

// A block that lasts from one time to another.
template <class Base = CGameCtnMediaBlock> class CGameCtnMediaBlockRange : public Base {
public:
    float GetStart() const override { return StartTime; }
    void SetStart(float time) override { StartTime = time; }
    float GetEnd() const override { return EndTime; }
    void SetEnd(float time) override { EndTime = time; }
    void MoveTo(float time) override
    {
        SetEnd(EndTime + (time - StartTime));
        SetStart(time);
    }
    void ShiftBy(float delta) override
    {
        SetEnd(EndTime + delta);
        SetStart(StartTime + delta);
    }
    void ExtendTo(float time) override
    {
        if (EndTime < time) SetEnd(time);
    }
    bool CropToRange(float min, float max) override
    {
        if (StartTime <= min) SetStart(min);
        if (EndTime >= max) SetEnd(max);
        return true;
    }

    float StartTime = 0, EndTime = 1;
};
