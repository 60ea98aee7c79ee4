#pragma once

#include "control/frame.h"
#include "control/label.h"
#include "control/quad.h"

class CGamePlayerInfo;

// A card for each of a few players, in columns. Cards that are not selected are shifted a little to the side.
class CGamePlaygroundControlBoPlayers : public CControlFrame {
    MW_CLASS(CGamePlaygroundControlBoPlayers, CControlFrame)

    ~CGamePlaygroundControlBoPlayers() override { RemoveSlots(); }

    struct SEntry {
        CMwNodRef<CGamePlayerInfo> Player = {};
        bool IsSelected = false;
        GmVec4 Color{ 1, 1, 1, 1 };
        bool operator==(const SEntry&) const = default;
    };
    void SetPlayers(std::vector<SEntry> entries); // players beyond the last card are not shown

    void Draw() override;
    void Clean() override;

private:
    struct SSlot {
        CMwNodRef<CControlBase> Card;
        CMwNodLink<CControlLabel> Avatar, Name;
        CMwNodLink<CControlQuad> Background;
        GmVec3 Position;
    };
    void MakeSlots();
    void RemoveSlots();
    void ShowSlot(const SSlot& slot, const SEntry& entry, bool isNew) const;
    void EdClean() { Clean(); }

    u32 ListLineCount = 3, ListColumnCount = 2;
    CMwNodRef<CControlBase> CardModelPlayer;
    GmVec2 m_CellSize{ 0.1f, 0.1f };
    std::vector<SSlot> m_Slots;
    std::vector<SEntry> m_Entries;
};
