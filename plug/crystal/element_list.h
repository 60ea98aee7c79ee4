#pragma once

#include "core/text/text.h"

#include <memory>

// A named set of a crystal's elements, such as the editor's selection. The elements of a group have its `Bit` set in
// their GroupBits.
struct SCrystalGroup {
    u32 GetMask() const { return 1u << Bit % 32; }

    CFastString Name;
    u32 Bit = 0;
};

// What vertices, edges and faces have in common. A deleted element stays in memory until its crystal is cleared or
// destroyed, because the editor may still have a pointer to it.
struct SCrystalElement {
    SCrystalElement() = default;
    SCrystalElement(const SCrystalElement&) = delete;

    bool IsInGroup(const SCrystalGroup& group) const { return GroupBits & group.GetMask(); }
    void SetInGroup(const SCrystalGroup& group, bool isMember)
    {
        GroupBits = isMember ? GroupBits | group.GetMask() : GroupBits & ~group.GetMask();
    }

    u32 Id = 0; // rises along the list, with gaps where elements were deleted
    u32 GroupBits = 0;
    u32 Errors = 0; // what the editor has found wrong with the element; not saved
    bool IsAlive = true;
};

// The vertices, edges or faces of a crystal, in the order of their creation. A loop over the list may add and delete
// elements: the loop meets neither the added nor the deleted ones.
template <class T> class CCrystalList {
public:
    struct SIterator {
        T* operator*() const { return List->m_Elements[Id].get(); }
        bool operator!=(const SIterator& other) const { return Id != other.Id; }
        SIterator& operator++()
        {
            constexpr u32 kAhead = 12; // a large mesh does not fit into the cache: fetch the next elements early
            if (Id + kAhead < End) {
                const char* const next = reinterpret_cast<const char*>(List->m_Elements[Id + kAhead].get());
                for (size_t line = 0; line < sizeof(T); line += 64) __builtin_prefetch(next + line);
            }
            return ++Id, SkipDead();
        }
        SIterator& SkipDead()
        {
            while (Id < End && !(**this)->IsAlive) ++Id;
            return *this;
        }

        const CCrystalList* List;
        u32 Id, End;
    };
    SIterator begin() const { return SIterator{ this, 0, GetNextId() }.SkipDead(); }
    SIterator end() const { return { this, GetNextId(), GetNextId() }; }

    u32 GetCount() const { return m_Count; }
    u32 GetNextId() const { return u32(m_Elements.size()); }
    T* GetById(u32 validId) const { return m_Elements[validId].get(); }

    template <class Test> T* FindFirst(Test test) const
    {
        for (T* element : *this)
            if (test(*element)) return element;
        return nullptr;
    }
    template <class Test> std::vector<T*> Select(Test test) const
    {
        std::vector<T*> selected;
        for (T* element : *this)
            if (test(*element)) selected.push_back(element);
        return selected;
    }
    std::vector<T*> GetAll() const
    {
        return Select([](const T&) { return true; });
    }

    std::vector<T*> GetGroup(const SCrystalGroup& group) const
    {
        return Select([&](const T& element) { return element.IsInGroup(group); });
    }
    bool HasMemberOf(const SCrystalGroup& group) const
    {
        return FindFirst([&](const T& element) { return element.IsInGroup(group); });
    }
    static void AddToGroup(const SCrystalGroup& group, std::span<T* const> elements)
    {
        for (T* element : elements) element->SetInGroup(group, true);
    }
    void ClearGroup(const SCrystalGroup& group)
    {
        for (T* element : *this) element->SetInGroup(group, false);
    }
    void InvertGroup(const SCrystalGroup& group)
    {
        for (T* element : *this) element->GroupBits ^= group.GetMask();
    }

private:
    friend class CCrystal;
    friend class CCrystalState;

    T* Add()
    {
        m_Elements.push_back(std::make_unique<T>());
        m_Elements.back()->Id = GetNextId() - 1;
        ++m_Count;
        return m_Elements.back().get();
    }
    void Kill(T& element)
    {
        element.IsAlive = false;
        --m_Count;
    }
    void TakeAll(CCrystalList& other)
    {
        for (std::unique_ptr<T>& element : std::exchange(other.m_Elements, {})) {
            element->Id = GetNextId();
            m_Elements.push_back(std::move(element));
        }
        m_Count += std::exchange(other.m_Count, 0);
    }
    // Frees the dead elements at the end of the list, but none with an id below `firstId`.
    void FreeDeadAtEnd(u32 firstId)
    {
        while (GetNextId() > firstId && !m_Elements.back()->IsAlive) m_Elements.pop_back();
    }

    std::vector<std::unique_ptr<T>> m_Elements; // the place of each element is its id
    u32 m_Count = 0;                            // the number of elements that are alive
};
