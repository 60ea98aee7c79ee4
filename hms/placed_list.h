#pragma once

#include "platform/types.h"

#include <utility>

inline constexpr u32 kNoPlace = 0xFFFFFFFF;

// Adds an element to a list if `isListed` is true, otherwise removes it from there. Does nothing if that has been done
// already. The element knows its place in the list, so that a whole map can be cleared without searching. A new element
// goes to the end; the last element fills the gap of a removed one.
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
    list.pop_back(); // comes last, because it may destroy `element`
}
