#pragma once

#include <coroutine>
#include <exception>
#include <utility>

// The part of a routine that does not depend on the type of its result. It tells which routine waits for which.
struct SMwRoutineState {
    SMwRoutineState* Root = this;    // the outermost routine
    SMwRoutineState* Current = this; // the innermost routine, which Resume continues; only used in `Root`
    SMwRoutineState* Parent = nullptr;
    std::coroutine_handle<> Handle;
    std::exception_ptr Error;
    bool IsRunning = false, IsReleased = false; // only used in `Root`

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

    // Called when the holder of a routine drops it. If the routine is running, it is destroyed when it comes back to
    // Resume.
    void Release() { IsRunning ? void(IsReleased = true) : Handle.destroy(); }
};
template <class T> struct SMwRoutineResult : SMwRoutineState {
    T Result{};
    void return_value(T result) { Result = std::move(result); }
};
template <> struct SMwRoutineResult<void> : SMwRoutineState {
    void return_void() {}
};

// A long operation that goes on from frame to frame: a dialog, a download, the loading of a map. A routine waits with
// co_await NextFrame(). With co_await, it can also run another routine and get its result. Destroying a routine aborts
// it: whatever it holds is released, the innermost routine first. Take parameters by value, because references may not
// live as long. Hold objects by CMwNodRef or CMwNodLink across a wait. An empty routine is an operation that has
// nothing to do.
template <class T> class CMwRoutineOf {
public:
    struct promise_type : SMwRoutineResult<T> {
        promise_type() { this->Handle = std::coroutine_handle<promise_type>::from_promise(*this); }
        CMwRoutineOf get_return_object() { return CMwRoutineOf(this); }
    };

    CMwRoutineOf() = default;
    CMwRoutineOf(CMwRoutineOf&& other) noexcept : m_State(std::exchange(other.m_State, nullptr)) {}
    CMwRoutineOf& operator=(CMwRoutineOf&& other) noexcept
    {
        const CMwRoutineOf old(std::exchange(m_State, std::exchange(other.m_State, nullptr)));
        return *this;
    }
    ~CMwRoutineOf()
    {
        if (m_State) m_State->Release();
    }

    explicit operator bool() const { return m_State; }

    // Runs the routine to its next wait. Returns false when the routine has finished. If it ended with an exception,
    // throws this exception.
    bool Resume()
    {
        SMwRoutineState* const root = m_State; // a copy, because the routine may destroy this object
        if (!root || root->IsRunning || root->Handle.done()) return false;
        root->IsRunning = true;
        // Each routine returns to this loop before the next one runs, so that routines do not pile up on the stack.
        for (SMwRoutineState* last = nullptr; last != root->Current && !root->IsReleased;) {
            last = root->Current;
            last->Handle.resume();
        }
        root->IsRunning = false;
        const bool isWaiting = !root->Handle.done() && !root->IsReleased;
        const std::exception_ptr error = root->Handle.done() ? root->Error : nullptr;
        if (root->IsReleased) root->Handle.destroy();
        if (error) std::rethrow_exception(error);
        return isWaiting;
    }

    // A routine that waits for another one takes it over. If the other one has already begun, it goes on from where it
    // is.
    auto operator co_await() && { return SAwaiter{ std::move(*this) }; }

private:
    struct SAwaiter;
    explicit CMwRoutineOf(promise_type* state) : m_State(state) {}
    promise_type* m_State = nullptr;
};

template <class T> struct CMwRoutineOf<T>::SAwaiter {
    CMwRoutineOf Awaited;

    bool await_ready() const { return !Awaited.m_State || Awaited.m_State->Handle.done(); }
    template <class P> void await_suspend(std::coroutine_handle<P> waiting)
    {
        SMwRoutineState& parent = waiting.promise();
        Awaited.m_State->Parent = &parent;
        parent.Root->Current = Awaited.m_State->Current;
        for (auto each = parent.Root->Current; each != &parent; each = each->Parent) each->Root = parent.Root;
    }
    T await_resume() const
    {
        if (Awaited.m_State && Awaited.m_State->Error) std::rethrow_exception(Awaited.m_State->Error);
        if constexpr (!std::is_void_v<T>) return Awaited.m_State ? std::move(Awaited.m_State->Result) : T{};
    }
};
using CMwRoutine = CMwRoutineOf<void>;

inline std::suspend_always NextFrame() { return {}; }
