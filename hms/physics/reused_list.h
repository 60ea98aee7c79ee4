#pragma once

#include <vector>

// A list that lasts for one call. Its memory goes on to later calls of the same thread, because bodies need such lists
// in every sub-step.
template <class T> class SHmsReusedList : public std::vector<T> {
public:
    SHmsReusedList() : std::vector<T>(std::move(s_Spare)) { this->clear(); }
    SHmsReusedList(const SHmsReusedList&) = delete;
    ~SHmsReusedList() { s_Spare = std::move(*this); }

private:
    static inline thread_local std::vector<T> s_Spare;
};
