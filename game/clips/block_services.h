#pragma once

#include "core/nod.h"
#include "core/text/text.h"

#include <functional>
#include <memory>

// What the application and the network game do for the blocks of clips. What is null is not there yet: its blocks then
// show and play nothing.
struct SMediaBlockServices {
    // Loads a page, and shows it for as long as the result is held.
    std::function<std::shared_ptr<void>(const CFastStringInt& url)> ShowPage;

    // What blocks look and sound like without a file of their own; with one, copies of these take it.
    std::function<CPlugFont*()> GetFont;
    std::function<CPlugBitmap*()> GetPicture;
    std::function<CPlugSound*()> GetSound;
    std::function<bool(const CSystemPackDesc& file)> IsRestricted; // the user does not want to see or hear it
};
inline SMediaBlockServices MediaBlockServices;

CMwNodRef<CPlugFileImg> LoadMediaImage(CSystemPackDesc* file); // null for none that may be shown
// Null where there is nothing to copy.
CMwNodRef<CPlugBitmap> MakeMediaPicture(CSystemPackDesc* file);
CMwNodRef<CPlugSound> MakeMediaSound(CSystemPackDesc* file);
