#pragma once

#include "core/buffer.h"

// Items in categories. Tools and scripts see one list that they can only read: the categories one after the other.
template <class T> class CFastBufferCat {
public:
    explicit CFastBufferCat(u32 categories = 1) : m_Categories(categories) {}

    u32 GetCategoryCount() const { return u32(m_Categories.size()); }
    void SetCategoryCount(u32 count) // `count` is 1 or more; items of removed categories move to the last one kept
    {
        for (; m_Categories.size() > count; m_Categories.pop_back()) {
            std::vector<T>& kept = m_Categories[count - 1];
            for (T& item : m_Categories.back()) kept.push_back(std::move(item));
        }
        m_Categories.resize(count);
    }
    std::vector<T>& operator[](u32 category) { return m_Categories[category]; }

    u32 size() const
    {
        size_t count = 0;
        for (const std::vector<T>& category : m_Categories) count += category.size();
        return u32(count);
    }
    T* At(u32 index)
    {
        for (std::vector<T>& category : m_Categories) {
            if (index < category.size()) return &category[index];
            index -= u32(category.size());
        }
        return nullptr;
    }

private:
    std::vector<std::vector<T>> m_Categories;
};

template <class V>
inline constexpr SMwArrayOps CategoryOps = {
    [](const void* array) { return static_cast<const V*>(array)->size(); },
    [](void* array, u32 index) -> void* { return static_cast<V*>(array)->At(index); },
    [](void*, const void*) { return false; },
    [](void*, u32) { return false; },
};
template <class T> inline constexpr const SMwArrayOps* ArrayOps<CFastBufferCat<T>> = &CategoryOps<CFastBufferCat<T>>;
