#pragma once
// Worker threads for drawing.

#include "Base/KvTypes.h"
#include <atomic>
#include <csignal>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

// Blocks signals for its lifetime. Threads that are started meanwhile keep them blocked, so only the main
// thread receives signals.
class FBlockedSignals
{
public:
    FBlockedSignals();
    ~FBlockedSignals() { pthread_sigmask(SIG_SETMASK, &Before, nullptr); }

private:
    sigset_t Before;
};

// Distributes the pieces of a job over several threads. The caller also works, and returns when all pieces
// are done. The job must not use the engine: no objects, memory stacks, logs or guards. A hardware fault in
// it ends the program.
class FWorkers
{
public:
    // Does one piece of the job. Thread is the index of the thread that runs it, 0 for the caller's.
    using FTask = std::function<void(INT Piece, INT Thread)>;

    explicit FWorkers(INT NumThreads);
    ~FWorkers();
    FWorkers(const FWorkers&) = delete;
    FWorkers& operator=(const FWorkers&) = delete;

    void Run(INT Count, const FTask& Task);
    INT GetNumThreads() const { return INT(Threads.size()) + 1; }

private:
    void TakePieces(INT Thread);
    void Work(INT Thread);

    std::vector<std::thread> Threads;
    std::mutex Mutex;
    std::condition_variable Wake, Done;
    const FTask* Job = nullptr;
    std::atomic<INT> NextPiece{0};
    INT NumPieces = 0, NumBusy = 0;
    DWORD JobNumber = 0;
    bool MustStop = false;
};
