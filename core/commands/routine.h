#pragma once

#include <coroutine>
#include <exception>
#include <optional>
#include <utility>

// What routines of all results share: who waits for whom.
struct SMwRoutineState {
    SMwRoutineState* Root = this;
    SMwRoutineState* Current = this; // of the root: the innermost routine, the one to resume
    SMwRoutineState* Parent = nullptr;
    std::coroutine_handle<> Handle;
    std::exception_ptr Error;

    struct SReturnToParent {
        bool await_ready() noexcept { return false; }
        template <class P> void await_suspend(std::coroutine_handle<P> self) noexcept
        {
            SMwRoutineState& routine = self.promise();
            if (routine.Parent) routine.Root->Current = routine.Parent;
        }
        void await_resume() noexcept {}
    };
    std::suspend_always initial_suspend() noexcept { return {}; }
    SReturnToParent final_suspend() noexcept { return {}; }
    void unhandled_exception() { Error = std::current_exception(); }
};
template <class T> struct SMwRoutineResult : SMwRoutineState {
    std::optional<T> Result;
    void return_value(T result) { Result = std::move(result); }
    T Take() { return std::move(*Result); }
};
template <> struct SMwRoutineResult<void> : SMwRoutineState {
    void return_void() {}
    void Take() {}
};

// A long operation that goes on from frame to frame: a dialog, a download, the loading of a map. It waits with
// co_await NextFrame(), runs another one with co_await, which gives its result, and is aborted by destroying it:
// whatever it holds is released, the innermost routine first. Take parameters by value: references may not live as
// long.
template <class T> class CMwRoutineOf {
public:
    struct promise_type : SMwRoutineResult<T> {
        promise_type() { this->Handle = std::coroutine_handle<promise_type>::from_promise(*this); }
        CMwRoutineOf get_return_object() { return CMwRoutineOf(this); }
    };

    CMwRoutineOf() = default;
    CMwRoutineOf(CMwRoutineOf&& other) noexcept : m_State(std::exchange(other.m_State, nullptr)) {}
    CMwRoutineOf& operator=(CMwRoutineOf other) noexcept
    {
        std::swap(m_State, other.m_State);
        return *this;
    }
    ~CMwRoutineOf()
    {
        if (m_State) m_State->Handle.destroy();
    }

    explicit operator bool() const { return m_State; }

    // Runs to the next wait. False when the routine has finished; its error is thrown here.
    bool Resume()
    {
        if (!m_State || m_State->Handle.done()) return false;
        // Each comes back here before the next one runs: they do not stand on each other's stack frames.
        for (SMwRoutineState* last = nullptr; last != m_State->Current;) {
            last = m_State->Current;
            last->Handle.resume();
        }
        if (!m_State->Handle.done()) return true;
        if (m_State->Error) std::rethrow_exception(m_State->Error);
        return false;
    }

    // One that has begun already goes on from where it is.
    bool await_ready() const { return m_State->Handle.done(); }
    template <class P> void await_suspend(std::coroutine_handle<P> waiting)
    {
        SMwRoutineState& parent = waiting.promise();
        m_State->Parent = &parent;
        parent.Root->Current = m_State->Current;
        for (auto each = parent.Root->Current; each != &parent; each = each->Parent) each->Root = parent.Root;
    }
    T await_resume() const
    {
        if (m_State->Error) std::rethrow_exception(m_State->Error);
        return m_State->Take();
    }

private:
    explicit CMwRoutineOf(promise_type* state) : m_State(state) {}
    promise_type* m_State = nullptr;
};
using CMwRoutine = CMwRoutineOf<void>;

inline std::suspend_always NextFrame() { return {}; }
