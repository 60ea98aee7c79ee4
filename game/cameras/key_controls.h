#pragma once

#include "core/nod.h"
#include "game/cameras/camera_track_keys.h"
#include "input/held_inputs.h"

// The players to whom an edited key can be tied, in the order in which the user steps through them. The step after the
// last player leads to none.
struct SCameraKeyPlayers {
    virtual ~SCameraKeyPlayers() = default;
    virtual s32 GetNextPlayer(s32 index) const = 0;
    virtual s32 GetPreviousPlayer(s32 index) const = 0;
    virtual bool GetMobilLocation(s32 index, GmIso4* location) const = 0; // false if there is no such player
};

// Lets the user move a key of a cut scene's camera by flying around, as if the key were the camera.
class CGameCtnEdControlCam : public CMwNod {
    MW_CLASS(CGameCtnEdControlCam, CMwNod)

    void SetOwner(const SCameraKeyPlayers* owner) { m_Owner = owner; } // `owner` must outlive this object
    virtual void SetIsActive(bool isActive);
    virtual bool GetIsActive() const { return m_IsActive; }
    virtual bool OnInputEvent(const SInputValue& event);
    virtual void Update(u32 elapsedMs);
    virtual void ResetRoll();
    virtual void ResetPitch();
    virtual void SpeedUp() { SetSpeedStep(m_SpeedCoef + 1); }
    virtual void SpeedDown() { SetSpeedStep(m_SpeedCoef - 1); }
    virtual void NextTarget();
    virtual void PreviousTarget();
    virtual void NextAnchor();
    virtual void PreviousAnchor();

protected:
    explicit CGameCtnEdControlCam(u32 maxSpeedCoef) : m_MaxSpeedCoef(maxSpeedCoef) {}

    static constexpr float kMoveSpeed = 200, kTargetPosSpeed = 20, kRotateSpeed = 1.5707964f;

    struct SPlayer {
        const GmIso4* Get() const { return IsThere ? &Location : nullptr; }
        GmIso4 Location;
        bool IsThere = false;
    };
    SPlayer FindPlayer(s32 index) const;
    GmIso4 GetAnchorFrame() const { return m_Key->GetAnchorFrame(FindPlayer(m_Key->Anchor).Get()); }
    virtual GmIso4 GetView() const = 0; // the view that `m_Key` gives
    // Called when the key loses its target. Sets the angles of `m_Key`, so that the camera still shows `view`.
    virtual void SetAnglesFromView(const GmIso4& view) = 0;
    virtual void OnAnglesChanged() {}

    // What the user does in this frame.
    struct SFlight {
        GmVec3 Way = {};  // what the held keys ask for, from -1 to 1: x is to the left, y up, z ahead
        GmVec2 Turn = {}; // how far the pointer has moved with the right button down
        bool IsCtrlHeld = false;
        float Speed = 1;             // 1 is the default speed
        float SecondsTimesSpeed = 0; // the length of the frame, times `Speed`
    };
    virtual void MoveAroundTarget(const SFlight& flight, const GmIso4& target);
    void MoveInView(const GmVec3& way);

    SCameraTrackKey* m_Key = nullptr;

private:
    void SetSpeedStep(u32 coef);
    void SetTarget(s32 index);
    void SetAnchor(s32 index);
    void TurnByMouse(const SFlight& flight);

    const SCameraKeyPlayers* m_Owner = nullptr;
    bool m_IsActive = false;
    CHeldInputs m_Held;
    u32 m_SpeedCoef = 9;
    const u32 m_MaxSpeedCoef;
};

class CGameCtnEdControlCamPath : public CGameCtnEdControlCam {
    MW_CLASS(CGameCtnEdControlCamPath, CGameCtnEdControlCam)

    CGameCtnEdControlCamPath() : CGameCtnEdControlCam(14) {}
    // `key` must stay valid, because each move of the user changes it in place.
    void SetEditedKey(SCameraPathKey* key) { m_Key = key; }
    bool OnInputEvent(const SInputValue& event) override;

private:
    SCameraPathKey& GetKey() const { return static_cast<SCameraPathKey&>(*m_Key); }
    GmIso4 GetView() const override;
    void SetAnglesFromView(const GmIso4& view) override;
    void OnAnglesChanged() override { GetKey().UpdateOrientation(); }
    void SnapToGrid();
};

// Moves a key of a custom camera. If the key has a target, the user circles it.
class CGameCtnEdControlCamCustom : public CGameCtnEdControlCam {
    MW_CLASS(CGameCtnEdControlCamCustom, CGameCtnEdControlCam)

    CGameCtnEdControlCamCustom() : CGameCtnEdControlCam(13) {}
    void SetEditedKey(SCameraCustomKey* key) { m_Key = key; }

private:
    GmIso4 GetView() const override;
    void SetAnglesFromView(const GmIso4& view) override;
    void MoveAroundTarget(const SFlight& flight, const GmIso4& target) override;
};
