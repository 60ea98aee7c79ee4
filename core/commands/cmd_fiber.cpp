/*
 * Drives a routine from NotStarted through Waiting to Finished: Run resumes it once per call, and
 * whether it ends, throws or is aborted, Finish drops it.
 */
#include "core/commands/cmd_fiber.h"

MW_CLASS_TABLE(CMwCmdFiber) = { .ClassId = 0x0101E000 };

void CMwCmdFiber::Start()
{
    if (m_State == Finished) m_State = NotStarted;
    CMwCmd::Start();
}

void CMwCmdFiber::Run()
{
    if (m_State == Finished) return;
    // A fiber made from a routine has no method and keeps the routine it holds; once that is
    // dropped, a restart finishes at once.
    if (m_State == NotStarted && m_Method.Function) m_Routine = m_Method();
    m_State = Waiting;
    m_IsRunning = true;
    bool isWaiting = false;
    try {
        isWaiting = m_Routine.Resume();
    } catch (...) {
        m_IsRunning = false;
        Finish();
        throw;
    }
    m_IsRunning = false;
    if (!isWaiting || m_IsAbortWanted) Finish();
}

void CMwCmdFiber::AbortRun()
{
    if (m_IsRunning)
        m_IsAbortWanted = true; // the routine cannot be destroyed while it runs
    else if (m_State == Waiting)
        Finish();
    else if (AutoStop)
        Stop();
}

void CMwCmdFiber::Finish()
{
    m_Routine = {};
    m_State = Finished;
    m_IsAbortWanted = false;
    if (AutoStop) Stop();
}
