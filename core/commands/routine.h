#pragma once

#include <coroutine>
#include <exception>
#include <utility>

// A long operation that goes on from frame to frame: a dialog, a download, the loading of a map. It waits with
// co_await NextFrame(), runs another one with co_await, and is aborted by destroying it: whatever it holds is
// released, the innermost routine first. Take parameters by value: references may not live as long.
class CMwRoutine {
public:
    struct promise_type {
        promise_type* Root = this;
        std::coroutine_handle<promise_type> Current; // of the root: the innermost routine, the one to resume
        std::coroutine_handle<promise_type> Parent;
        std::exception_ptr Error;

        struct SReturnToParent {
            bool await_ready() noexcept { return false; }
            void await_suspend(std::coroutine_handle<promise_type> self) noexcept
            {
                promise_type& routine = self.promise();
                if (routine.Parent) routine.Root->Current = routine.Parent;
            }
            void await_resume() noexcept {}
        };
        promise_type() : Current(std::coroutine_handle<promise_type>::from_promise(*this)) {}
        CMwRoutine get_return_object() { return CMwRoutine(Current); }
        std::suspend_always initial_suspend() noexcept { return {}; }
        SReturnToParent final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() { Error = std::current_exception(); }
    };

    CMwRoutine() = default;
    CMwRoutine(CMwRoutine&& other) noexcept : m_Handle(std::exchange(other.m_Handle, {})) {}
    CMwRoutine& operator=(CMwRoutine other) noexcept
    {
        std::swap(m_Handle, other.m_Handle);
        return *this;
    }
    ~CMwRoutine()
    {
        if (m_Handle) m_Handle.destroy();
    }

    explicit operator bool() const { return bool(m_Handle); }

    // Runs to the next wait. False when the routine has finished; its error is thrown here.
    bool Resume()
    {
        if (!m_Handle || m_Handle.done()) return false;
        // Each comes back here before the next one runs: they do not stand on each other's stack frames.
        std::coroutine_handle<promise_type>& current = m_Handle.promise().Current;
        for (std::coroutine_handle<promise_type> last; last != current;) {
            last = current;
            last.resume();
        }
        if (!m_Handle.done()) return true;
        await_resume();
        return false;
    }

    // One that has begun already goes on from where it is.
    bool await_ready() const { return m_Handle.done(); }
    void await_suspend(std::coroutine_handle<promise_type> parent)
    {
        promise_type* const root = parent.promise().Root;
        m_Handle.promise().Parent = parent;
        root->Current = m_Handle.promise().Current;
        for (auto each = root->Current; each != parent; each = each.promise().Parent) each.promise().Root = root;
    }
    void await_resume() const
    {
        if (m_Handle.promise().Error) std::rethrow_exception(m_Handle.promise().Error);
    }

private:
    explicit CMwRoutine(std::coroutine_handle<promise_type> handle) : m_Handle(handle) {}
    std::coroutine_handle<promise_type> m_Handle;
};

inline std::suspend_always NextFrame() { return {}; }
