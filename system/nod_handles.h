#pragma once

#include "core/nod.h"

// Numbers that stand for objects in texts and tools. A number is never used twice, and keeps no object alive.
u32 GetNodHandle(CMwNod& nod);
CMwNod* FindNodByHandle(u64 handle); // null for any number but that of a living object
