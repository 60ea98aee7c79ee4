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
    // The host of the page that names the address; empty if that page is a file, or was sent by another host than its
    // own address names. Not set if the player has typed or clicked the address, or if the program itself knows it.
    std::optional<CFastString> OpenerWebHost;
};
