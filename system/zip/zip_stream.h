#pragma once

#include "core/stream.h"

#include <minizip/ioapi.h>

// Lets minizip work on a stream in place of a file. The stream must outlive the archive.
zlib_filefunc64_def ZipFunctionsOn(CClassicBuffer& stream);
