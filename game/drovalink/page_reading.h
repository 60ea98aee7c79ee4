#pragma once

#include "core/nod.h"

#include <memory>
#include <vector>

class CPageShare;
class CXmlTree;
class TiXmlElement;

// What of a page's document is still to come: it may take several frames. Until then the former page stays on the
// screen.
class CPageReading {
public:
    void Begin(const TiXmlElement* root, std::shared_ptr<const CXmlTree> document,
               CMwNodRef<CGameDrovalinkPage> former);
    void ReadLater(CGameDrovalinkFrame& frame, const TiXmlElement* first); // what it holds
    bool ReadOn(CPageShare& share);                                        // false: there is no time left in this frame
    void End();
    void DropFormer();

    bool IsOver() const { return m_Unread.empty(); }
    const TiXmlElement* GetRoot() const { return m_Root; } // until the end
    CGameDrovalinkPage* GetFormer() const;

private:
    struct SUnread {
        CMwNodRef<CGameDrovalinkFrame> Frame;
        const TiXmlElement* Next;
    };
    std::vector<SUnread> m_Unread; // frames, each in the one before
    const TiXmlElement* m_Root = nullptr;
    std::shared_ptr<const CXmlTree> m_Document; // null: it is read at once
    CMwNodRef<CGameDrovalinkPage> m_Former;
};
