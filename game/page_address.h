#pragma once

#include "core/text/text.h"

#include <optional>

// The address of a page, and who has named it. An address that a stranger's page names may lead to fewer places than
// one that the player has chosen.
struct SPageAddress {
    SPageAddress(CFastStringInt url = {}, std::optional<CFastString> openerWebHost = {})
        : Url(std::move(url)), OpenerWebHost(std::move(openerWebHost))
    {
    }
    SPageAddress(const char16_t* url) : Url(url) {}

    CFastStringInt Url;
    // The web host of the page that names the address. Empty if that page is not from the web, or if a redirect has led
    // to another host. Not set if the player has typed or clicked the address, or if the program itself knows it.
    std::optional<CFastString> OpenerWebHost;
};
