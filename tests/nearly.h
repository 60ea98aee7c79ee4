#pragma once

#include "platform/types.h"

#include <gtest/gtest.h>

#include <array>
#include <bit>
#include <cmath>

// Returns how far two results lie apart: the sum of the differences of all their floats. The type of the results must
// hold only floats.
template <class T> float Distance(const T& a, const T& b)
{
    const auto x = std::bit_cast<std::array<float, sizeof(T) / 4>>(a);
    const auto y = std::bit_cast<std::array<float, sizeof(T) / 4>>(b);
    float distance = 0;
    for (size_t i = 0; i < x.size(); ++i) distance += std::fabs(x[i] - y[i]);
    return distance;
}
#define EXPECT_NEARLY(a, b) EXPECT_LT(Distance(a, b), 1e-5f)
