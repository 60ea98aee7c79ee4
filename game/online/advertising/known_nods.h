#pragma once

#include "core/nod_link.h"

#include <unordered_map>

// Notes a value for each object, without keeping the object alive. The value of a destroyed object is not found any
// more, even if a new object gets its address.
template <class T, class V> class CNodValues {
public:
    V* Find(const T* nod)
    {
        const auto found = m_Known.find(nod);
        return found != m_Known.end() && found->second.Nod ? &found->second.Value : nullptr;
    }
    V& Set(T* nod, V value)
    {
        SKnown& known = m_Known[nod];
        known = { nod, std::move(value) };
        return known.Value;
    }
    void ForEach(auto take)
    {
        for (auto& [address, known] : m_Known)
            if (known.Nod) take(*known.Nod, known.Value);
    }
    void Clear() { m_Known.clear(); }

private:
    struct SKnown {
        CMwNodLink<T> Nod;
        V Value;
    };
    std::unordered_map<const T*, SKnown> m_Known;
};
