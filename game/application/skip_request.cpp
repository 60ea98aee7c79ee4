/*
 * Looks through the input events of the current frame for a key press that skips a slide.
 */
#include "game/application/skip_request.h"

#include "game/application/ctn_app.h"
#include "input/clicks.h"
#include "input/keys.h"
#include "input/port.h"

bool IsSkipKeyPressed(const CGameCtnApp& app)
{
    if (!app.InputPort) return false;
    SInputEvent event;
    // An event with value 0, such as a release, does not count, so one press does not skip twice.
    for (SInputEventIterator events = app.InputPort->GetFrameEvents(); events.Next(&event);)
        for (const SInputDesc* const key : { Input("_Escape"), Input("_Return"), Input("_MouseButLeft") })
            if (AsSingleClick(event).Input == key && event.Value != 0) return true;
    return false;
}

bool IsSkipRequested(const CGameCtnApp& app)
{
    return IsSkipKeyPressed(app) || app.CommandLine.GetOptionBool("/silent", false);
}
