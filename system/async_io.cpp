/*
 * Does reads and writes of files one after another on a single background thread, in the order in
 * which they were started. Starting one puts a job into the waiting queue of CWorker; the thread
 * carries it out and moves it to the finished queue; Pump, on the engine's thread, then delivers
 * the bytes and the Status. A mutex guards both queues and the running job, but is released while
 * the file is in use. Jobs hold a plain reference to their file, so CancelPendingIO must run
 * before the file goes away.
 */
#include "system/async_io.h"

#include "core/commands/cmd_buffer_core.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <deque>
#include <mutex>
#include <thread>

using namespace std::chrono;
using AsyncIOData = CSystemFile::AsyncIOData;

// One read or write. It has its own buffer, because the caller's memory may be gone before the operation ends.
struct SAsyncJob {
    CHostFile& File;
    std::vector<u8> Data;
    u32 Offset;
    void* ReadInto; // null for a write
    u32 DoneSize = 0;
    // The members below are used only by the engine's thread.
    bool IsCancelled = false;
    AsyncIOData* Owner = nullptr;
};
using CAsyncJobRef = std::shared_ptr<SAsyncJob>;

namespace {

class CWorker {
public:
    // Lets callers leave out Pump and Cancel without creating the worker through Get, both when
    // nothing was ever started and when the worker is already destroyed at program exit.
    static inline bool s_IsStarted = false;
    static CWorker& Get()
    {
        static CWorker s_Worker;
        return s_Worker;
    }
    CWorker() { s_IsStarted = true; }
    ~CWorker() { s_IsStarted = false; }

    void Start(CAsyncJobRef job)
    {
        const std::scoped_lock lock(m_Mutex);
        m_Waiting.push_back(std::move(job));
        m_Changed.notify_all();
    }

    // Cancels all operations of a file, and waits for the one that is running. Afterwards, no operation uses the file.
    void Cancel(CHostFile& file)
    {
        const auto isOfFile = [&file](const CAsyncJobRef& job) { return job && &job->File == &file; };
        std::unique_lock lock(m_Mutex);
        bool isCut = false;
        for (const CAsyncJobRef& job : m_Waiting) {
            if (!isOfFile(job)) continue;
            // A null ReadInto means a write, so cancelled reads alone do not make Close fail.
            isCut |= !job->ReadInto;
            m_Finished.push_back(job);
        }
        std::erase_if(m_Waiting, isOfFile);
        m_Changed.wait(lock, [&] { return !isOfFile(m_Running); });
        // The cancelled writes are lost, so DiscardWrites makes Close fail. It must not be called while a write of the
        // file is running.
        if (isCut) file.DiscardWrites();
        // This also marks jobs that finished earlier but were not pumped yet. They end as
        // Cancelled even if all their bytes were transferred.
        for (const CAsyncJobRef& job : m_Finished) job->IsCancelled |= isOfFile(job);
    }

    void Pump(milliseconds patience)
    {
        std::deque<CAsyncJobRef> finished;
        {
            std::unique_lock lock(m_Mutex);
            m_Changed.wait_for(lock, patience, [this] { return !m_Finished.empty(); });
            finished.swap(m_Finished);
        }
        for (const CAsyncJobRef& job : finished) {
            if (!job->Owner) continue;
            // A short read still delivers the bytes it got, though its Status becomes Failed.
            if (job->ReadInto && !job->IsCancelled) std::memcpy(job->ReadInto, job->Data.data(), job->DoneSize);
            job->Owner->Status = job->IsCancelled                    ? AsyncIOData::Cancelled
                                 : job->DoneSize == job->Data.size() ? AsyncIOData::Done
                                                                     : AsyncIOData::Failed;
        }
    }

private:
    void Run(const std::stop_token& stop)
    {
        std::unique_lock lock(m_Mutex);
        // After a stop request, the wait returns whether jobs are left, so the thread empties the
        // queue before it ends.
        while (m_Changed.wait(lock, stop, [this] { return !m_Waiting.empty(); })) {
            m_Running = std::move(m_Waiting.front());
            m_Waiting.pop_front();
            SAsyncJob& job = *m_Running;
            lock.unlock();
            const u32 size = u32(job.Data.size());
            job.DoneSize = job.ReadInto ? job.File.Read(job.Data.data(), size, job.Offset)
                                        : job.File.Write(job.Data.data(), size, job.Offset);
            lock.lock();
            // The move leaves m_Running null, which is what Cancel waits for. The notification
            // wakes Cancel as well as Pump.
            m_Finished.push_back(std::move(m_Running));
            m_Changed.notify_all();
        }
    }

    std::mutex m_Mutex;
    std::condition_variable_any m_Changed;
    std::deque<CAsyncJobRef> m_Waiting, m_Finished;
    CAsyncJobRef m_Running;
    // The last member, so that the thread ends before the others are destroyed.
    std::jthread m_Thread{ [this](const std::stop_token& stop) { Run(stop); } };
};

} // namespace

AsyncIOData::AsyncIOData(CAsyncJobRef jobToStart) : m_Job(std::move(jobToStart))
{
    // The job keeps a plain pointer, so this object must stay at its address until its destructor
    // clears the pointer.
    m_Job->Owner = this;
    CWorker::Get().Start(m_Job);
}

AsyncIOData::~AsyncIOData() { m_Job->Owner = nullptr; }

// `data` must not be null, since a null ReadInto marks a job as a write.
std::unique_ptr<AsyncIOData> CSystemFile::StartAsyncRead(void* data, u32 size, u32 offset)
{
    if (!IsOpen()) return nullptr;
    s_HasRead = true;
    return std::make_unique<AsyncIOData>(CAsyncJobRef(new SAsyncJob{ m_File, std::vector<u8>(size), offset, data }));
}

std::unique_ptr<AsyncIOData> CSystemFile::StartAsyncWrite(const void* data, u32 size, u32 offset)
{
    if (!IsOpen()) return nullptr;
    s_HasWritten = true;
    const u8* bytes = static_cast<const u8*>(data);
    return std::make_unique<AsyncIOData>(
        CAsyncJobRef(new SAsyncJob{ m_File, std::vector<u8>(bytes, bytes + size), offset, nullptr }));
}

void CSystemFile::CancelPendingIO()
{
    if (CWorker::s_IsStarted) CWorker::Get().Cancel(m_File);
}

void PumpAsyncIOCompletions()
{
    if (CWorker::s_IsStarted) CWorker::Get().Pump({});
}

void SleepAlertable(u32 minMilliseconds)
{
    const auto end = steady_clock::now() + milliseconds(minMilliseconds);
    for (;;) {
        const auto left = std::max(ceil<milliseconds>(end - steady_clock::now()), 0ms);
        // A slice is a tenth of the time left plus 1 ms, so that MwHighFreqTick runs often: with
        // 100 ms left it is 11 ms. Even a call with 0 ms pumps once.
        const auto slice = std::min(left, left / 10 + 1ms);
        if (CWorker::s_IsStarted)
            CWorker::Get().Pump(slice);
        else
            std::this_thread::sleep_for(slice);
        if (left == 0ms) return;
        MwHighFreqTick(0);
    }
}
