#pragma once

#include "core/nod.h"

#include <memory>
#include <vector>

class CPageBudget;
class CXmlTree;
class TiXmlElement;

// Reads the document of a page, which may take several frames. Until the end the former page stays on the screen.
class CPageReading {
public:
    void Begin(const TiXmlElement* root, std::shared_ptr<const CXmlTree> documentToReadInSteps,
               CMwNodRef<CGameDrovalinkPage> former);
    // Reads the content of `frame` in a later step, beginning with the element `first`.
    void ReadLater(CGameDrovalinkFrame& frame, const TiXmlElement* first);
    bool ReadOn(CPageBudget& budget); // false: there is no time left in this frame
    void End();
    void DropFormer();

    bool IsOver() const { return m_OpenFrames.empty(); }
    const TiXmlElement* GetRoot() const { return m_Root; } // null after End
    CGameDrovalinkPage* GetFormer() const;

private:
    struct SOpenFrame {
        CMwNodRef<CGameDrovalinkFrame> Frame;
        const TiXmlElement* Next;
    };
    std::vector<SOpenFrame> m_OpenFrames; // frames that are not complete, each inside the one before
    const TiXmlElement* m_Root = nullptr;
    // null: the page is read at once
    std::shared_ptr<const CXmlTree> m_DocumentToReadInSteps;
    CMwNodRef<CGameDrovalinkPage> m_Former;
};
