/*
 * Divides a screen that runs from -1 to 1 on both axes; the first rectangle takes the positive
 * side.
 */
#include "game/players/play_screens.h"

#include "hms/view/view_rect.h"

std::vector<GmRect> GetScreenRects(const SPlayScreens& layout)
{
    if (layout.Count <= 1) return { kWholeScreen };
    if (layout.Count > 2) return { { 0, 0, 1, 1 }, { 0, -1, 1, 0 }, { -1, 0, 0, 1 }, { -1, -1, 0, 0 } };
    if (layout.AreStacked) return { { -1, 0, 1, 1 }, { -1, -1, 1, 0 } };
    return { { 0, -1, 1, 1 }, { -1, -1, 0, 1 } };
}
