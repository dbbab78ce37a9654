#pragma once
// The threads that draw.

#include "KvTypes.h"
#include <atomic>
#include <csignal>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

// Signals are the main thread's business. New threads inherit what is blocked while this lives.
class FBlockedSignals
{
public:
    FBlockedSignals();
    ~FBlockedSignals() { pthread_sigmask(SIG_SETMASK, &Before, nullptr); }

private:
    sigset_t Before;
};

// Runs the pieces of one job on several threads; the caller takes pieces too, and returns when all are done. What runs
// here must touch nothing of the engine: no objects, no memory stack, no log, no guards. A fault ends the program.
class FWorkers
{
public:
    // Gets the number of a piece and that of the thread, which is 0 for the caller.
    using FPiece = std::function<void(INT Piece, INT Thread)>;

    explicit FWorkers(INT NumThreads);
    ~FWorkers();
    FWorkers(const FWorkers&) = delete;
    FWorkers& operator=(const FWorkers&) = delete;

    void Run(INT Count, const FPiece& Piece);
    INT GetNumThreads() const { return INT(Threads.size()) + 1; }

private:
    void TakePieces(INT Thread);
    void Work(INT Thread);

    std::vector<std::thread> Threads;
    std::mutex Mutex;
    std::condition_variable Wake, Done;
    const FPiece* Job = nullptr;
    std::atomic<INT> NextPiece{0};
    INT NumPieces = 0, NumBusy = 0;
    DWORD Round = 0;
    bool bStop = false;
};
