#pragma once

#include "platform/types.h"

#include <utility>

inline constexpr u32 kNoPlace = 0xFFFFFFFF;

// For lists whose elements know their place in them, so that a map is cleared without searching. An element joins at
// the end, and the last one fills the gap that another leaves. Nothing happens when it is as wanted already.
template <class List, class T, class Owner> void SetListed(List& list, T& element, u32 Owner::*place, bool isListed)
{
    const u32 at = element.*place;
    if (isListed == (at != kNoPlace)) return;
    if (isListed) {
        element.*place = u32(list.size());
        list.push_back(&element);
        return;
    }
    (*list.back()).*place = at;
    element.*place = kNoPlace;
    std::swap(list[at], list.back());
    list.pop_back(); // last, for it may be the element's end
}
