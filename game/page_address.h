#pragma once

#include "core/text/text.h"

#include <optional>

// Where a page is, and who says so: what strangers name may lead to fewer places than what the player has chosen.
struct SPageAddress {
    SPageAddress(CFastStringInt url = {}, std::optional<CFastString> author = {})
        : Url(std::move(url)), Author(std::move(author))
    {
    }
    SPageAddress(const char16_t* url) : Url(url) {}

    CFastStringInt Url;
    // The host of the page that names it, or nothing for a file. None: the player has typed or clicked it, or his own
    // program knows it.
    std::optional<CFastString> Author;
};
