#pragma once

#include "platform/types.h"

#include <memory>
#include <string>

// The router that leads from the local network to all others.
class CHostGateway {
public:
    virtual ~CHostGateway() = default;
    virtual bool AddPortMapping(const char* protocol, u16 port, const std::string& client, u16 clientPort,
                                const std::string& description) = 0;
    virtual bool RemovePortMapping(const char* protocol, u16 port) = 0;
};

// The library behind these functions is loaded by the first call.
bool HasGatewayLibrary();
std::unique_ptr<CHostGateway> FindGateway(); // may take some seconds; returns null if no connected gateway is found
std::unique_ptr<CHostGateway> OpenGateway(const std::string& descriptionUrl);
