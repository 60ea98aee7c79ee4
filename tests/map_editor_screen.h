#pragma once

#include "control/frame.h"
#include "control/lists/list_card.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

#include <sstream>
#include <stdexcept>

// Adds controls to `frame`, as the file with an editor's screen would do. `words` lists their types and names. Controls
// in braces go into the frame before them:
//   Button ButtonSave Frame FrameEditSnapCamera { Button ButtonOk }
inline void AddControls(CControlFrame& frame, std::istream& words)
{
    CMwNodRef<CControlBase> last;
    for (std::string type, name; words >> type && type != "}";) {
        if (type == "{") {
            AddControls(static_cast<CControlFrame&>(*last), words);
            continue;
        }
        words >> name;
        last = type == "Frame"      ? CreateControl(ClassIdOf<CControlFrame>)
               : type == "ListCard" ? CreateControl(ClassIdOf<CControlListCard>)
                                    : frame.CreateControlByTypeName(type);
        if (!last) throw std::invalid_argument("no such control: " + type);
        last->Id = CMwId(name);
        if (!last->IsContainer()) last->SetSize({ 0.2f, 0.1f });
        frame.AddControl(*last);
    }
}

inline CMwNodRef<CScene2d> NewEditorScreen(const std::string& controls)
{
    const CMwNodRef<CScene2d> scene = new CScene2d;
    scene->OnCreate();
    const CMwNodRef<CControlFrame> root = CreateControl<CControlFrame>();
    root->Id = CMwId("InterfaceRoot");
    std::istringstream words(controls);
    AddControls(*root, words);
    scene->AddObject(*root);
    return scene;
}
