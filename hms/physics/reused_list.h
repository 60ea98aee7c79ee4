#pragma once

#include <vector>

// A list for the length of a call, in memory that the calls of a thread pass on: bodies ask for some in every sub-step.
template <class T> class SHmsReusedList : public std::vector<T> {
public:
    SHmsReusedList() : std::vector<T>(std::move(s_Spare)) { this->clear(); }
    SHmsReusedList(const SHmsReusedList&) = delete;
    ~SHmsReusedList() { s_Spare = std::move(*this); }

private:
    static inline thread_local std::vector<T> s_Spare;
};
