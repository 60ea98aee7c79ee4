#pragma once

#include "core/nod_link.h"
#include "hms/view/picker.h"

// What a mobil learns when the pointer comes, stays or goes.
struct SScenePickInfo {
    CHmsPicker::SPick Pick;
    CMwNodLink<CSceneSector> Sector;
    std::array<u32, 3> Extras = {}; // passed on from SInput; the game does not use them
    bool HasPointerMoved = false;   // true only if the player has moved the pointer
};

// Tells mobils when the pointer comes, stays and goes. `Picker` holds what lies under the pointer: the viewport finds
// this out while it draws a frame.
class CScenePickerManager : public CMwNod {
    MW_CLASS(CScenePickerManager, CMwNod)

    CScenePickerManager();
    ~CScenePickerManager() override;

    struct SInput {
        GmVec2 Position = {}; // the screen reaches from -1 to 1; at its edges and beyond, nothing is picked
        bool IsEnabled = true;
        bool HasPointerMoved = true;
        std::array<u32, 3> Extras = {};
    };
    // Must be called once a frame.
    void SetInput(const SInput& input);
    void ProcessHover(); // must be called after the frame has been drawn

    void Reset(bool isSilent); // forgets the mobil under the pointer, and tells it so unless `isSilent`
    CSceneMobil* GetHoveredMobil() const;
    CPlugTree* GetHoveredTree() const;

    CMwNodRef<CHmsPicker> Picker = new CHmsPicker;

private:
    void OnMobilEnds(CMwNod* released);
    void RepeatLeaveAfterMove();
    void EndHover(CSceneMobil* mobil, bool hasMoved = false);

    CMwNodWatch<CSceneMobil> m_Mobil; // the mobil under the pointer, also after its trees were replaced
    // The mobil that the pointer has left without being moved, for example because a dialog has covered the mobil. The
    // mobil gets OnPickLeave at once, but a control only gives up the focus when the pointer moves. So the mobil gets
    // OnPickLeave again at the next move, unless the pointer is back on the mobil by then.
    CMwNodLink<CSceneMobil> m_LeftWithoutMove;
    SScenePickInfo m_Info; // what the mobil was told last
    std::array<u32, 3> m_Extras = {};
    bool m_HasPointerMoved = false;
};
