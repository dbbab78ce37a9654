/*
 * Runs the pieces of a job on a fixed set of threads. Run publishes the job under the mutex, wakes
 * the workers and takes pieces too, as thread 0. It returns only after each worker has reported
 * that it's finished.
 */
#include "KvWorkers.h"

FBlockedSignals::FBlockedSignals()
{
    sigset_t All;
    sigfillset(&All);
    for (const int Fault : {SIGSEGV, SIGFPE, SIGILL, SIGBUS, SIGABRT})
        sigdelset(&All, Fault);
    pthread_sigmask(SIG_BLOCK, &All, &Before);
}

FWorkers::FWorkers(INT NumThreads)
{
    const FBlockedSignals Blocked;
    for (INT i = 1; i < NumThreads; i++)
        Threads.emplace_back([this, i] { Work(i); });
}

FWorkers::~FWorkers()
{
    {
        const std::lock_guard Lock(Mutex);
        MustStop = true;
    }
    Wake.notify_all();
    for (std::thread& Thread : Threads)
        Thread.join();
}

void FWorkers::Run(INT Count, const FTask& Task)
{
    if (Threads.empty() || Count < 2)
    {
        for (INT i = 0; i < Count; i++)
            Task(i, 0);
        return;
    }
    {
        const std::lock_guard Lock(Mutex);
        Job = &Task;
        NumPieces = Count;
        NextPiece = 0;
        // Counts even workers that will get no piece: each may still read Job, so Run must wait
        // for them all.
        NumBusy = INT(Threads.size());
        JobNumber++;
    }
    Wake.notify_all();
    TakePieces(0);
    std::unique_lock Lock(Mutex);
    Done.wait(Lock, [this] { return NumBusy == 0; });
}

void FWorkers::TakePieces(INT Thread)
{
    for (INT i; (i = NextPiece.fetch_add(1)) < NumPieces;)
        (*Job)(i, Thread);
}

void FWorkers::Work(INT Thread)
{
    for (DWORD LastJobNumber = 0;;)
    {
        {
            std::unique_lock Lock(Mutex);
            // Comparing the numbers ignores spurious wake-ups, and finds a job that was published
            // before this thread began to wait.
            Wake.wait(Lock, [&] { return MustStop || JobNumber != LastJobNumber; });
            if (MustStop)
                return;
            LastJobNumber = JobNumber;
        }
        TakePieces(Thread);
        const std::lock_guard Lock(Mutex);
        if (--NumBusy == 0)
            Done.notify_one();
    }
}
