#pragma once

#include "platform/types.h"

#include <string>
#include <string_view>

// What the machine and its operating system say of themselves. A value is empty or 0 if they do not tell it.

std::string GetHostSystemName();
// Returns the hardware address of a network adapter, in hexadecimal digits. If several adapters have an address, the
// first one by name counts.
std::string GetHostHardwareAddress();
u32 GetHostVolumeSerial();

u64 GetFreeBytes(std::u16string_view folder); // how much a normal user may still write to the disk of the folder

struct SHostMemory { // in bytes
    u64 Total, Available;
    u64 SwapTotal, SwapAvailable;
    u64 AddressTotal, AddressAvailable; // the address space of this program, and what is left of it
};
SHostMemory GetHostMemory();

struct SHostProcessor {
    std::string Vendor, Name;
    u32 MHz;
    u32 Count, UsableCount;
};
SHostProcessor GetHostProcessor();
