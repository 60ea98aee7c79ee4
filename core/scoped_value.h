#pragma once

#include <type_traits>
#include <utility>

// Gives a variable another value for as long as this object lives.
template <class T> class CScopedValue {
public:
    CScopedValue(T& place, std::type_identity_t<T> value)
        : m_Place(place), m_Former(std::exchange(place, std::move(value)))
    {
    }
    CScopedValue(const CScopedValue&) = delete;
    ~CScopedValue() { m_Place = std::move(m_Former); }

private:
    T& m_Place;
    T m_Former;
};
