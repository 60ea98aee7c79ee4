/*
 * Turns a byte count into short text with a translated unit.
 */
#pragma once

#include "core/text/text.h"

CFastStringInt FormatByteSize(u64 bytes); // "52.4MB"
