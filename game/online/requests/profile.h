#pragma once

#include "game/profile/chunk.h"

// Notes that the master server has stored this part of a profile as it was sent. What the player has changed since then
// goes with the next upload.
void NoteChunkStored(CGamePlayerProfileChunk& chunk, const std::vector<u8>& sent, const CFastString& sentChecksum,
                     u32 timeStamp);
