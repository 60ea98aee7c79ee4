#pragma once

#include "core/text/text.h"

#include <memory>

class CScene2d;

// Lays a page from the net over what a clip shows, for as long as the result is held. It runs no scripts: the clip may
// be anybody's.
std::shared_ptr<void> ShowClipPage(const CFastStringInt& url, CScene2d& scene);
