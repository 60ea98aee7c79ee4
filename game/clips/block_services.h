#pragma once

#include "core/nod.h"
#include "core/text/text.h"

#include <functional>
#include <memory>

// What the application does for the blocks of clips. Without ShowPage, blocks show no pages.
struct SMediaBlockServices {
    // Loads a page, and shows it for as long as the result is held.
    std::function<std::shared_ptr<void>(const CFastStringInt& url, CScene2d& scene)> ShowPage;
};
inline SMediaBlockServices g_MediaBlockServices;

CMwNodRef<CPlugFileImg> LoadMediaImage(CSystemPackDesc* file); // null if there is no picture that may be shown
// MakeMediaPictureOrDefault and MakeMediaSoundOrDefault return copies of the default picture and the default sound in
// the game's resources. In the copy, the content of `file` takes the place of the default content if `file` may be
// shown. Both functions return null if the resources have no such default.
CMwNodRef<CPlugBitmap> MakeMediaPictureOrDefault(CSystemPackDesc* file);
CMwNodRef<CPlugSound> MakeMediaSoundOrDefault(CSystemPackDesc* file);
