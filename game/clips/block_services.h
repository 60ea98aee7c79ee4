#pragma once

#include "core/nod.h"
#include "core/text/text.h"

#include <functional>
#include <memory>

// What the application does for the blocks of clips. Without it they show no pages.
struct SMediaBlockServices {
    // Loads a page, and shows it for as long as the result is held.
    std::function<std::shared_ptr<void>(const CFastStringInt& url, CScene2d& scene)> ShowPage;
};
inline SMediaBlockServices MediaBlockServices;

CMwNodRef<CPlugFileImg> LoadMediaImage(CSystemPackDesc* file); // null for none that may be shown
// Copies of those in the game's resources, with the file in place of their own content if it may be shown. Null where
// there is nothing to copy.
CMwNodRef<CPlugBitmap> MakeMediaPicture(CSystemPackDesc* file);
CMwNodRef<CPlugSound> MakeMediaSound(CSystemPackDesc* file);
