// Sends command lines to the running instance of a program. Uses an abstract socket, which leaves no file
// behind and disappears with its process.

#include <QSocketNotifier>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>
#include <cerrno>
#include <memory>
#include "KvInstance.h"
#include "KvNative.h"

static constexpr INT MaxText = 0x8000; // maximum length of a command line, in characters
static constexpr INT SecondsToWait = 30;

class FSocket
{
public:
    explicit FSocket(INT InFile) : File(InFile) {}
    ~FSocket()
    {
        if (File >= 0)
            close(File);
    }
    FSocket(const FSocket&) = delete;
    FSocket& operator=(const FSocket&) = delete;

    explicit operator bool() const { return File >= 0; }

    // Returns whether the process at the other end of the socket belongs to the same user
    UBOOL IsSameUser() const
    {
        ucred Peer = {};
        socklen_t Size = sizeof(Peer);
        return getsockopt(File, SOL_SOCKET, SO_PEERCRED, &Peer, &Size) == 0 && Peer.uid == getuid();
    }
    void SetTimeout(INT Seconds) const
    {
        const timeval Time = {Seconds, 0};
        setsockopt(File, SOL_SOCKET, SO_RCVTIMEO, &Time, sizeof(Time));
        setsockopt(File, SOL_SOCKET, SO_SNDTIMEO, &Time, sizeof(Time));
    }

    const INT File;
};

static FSocket MakeSocket(INT Flags = 0)
{
    return FSocket(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | Flags, 0));
}

// The address of a program's socket. Contains a hash of the user's folder, so that only instances with the
// same folder connect.
struct FSocketAddress
{
    explicit FSocketAddress(const TCHAR* Program)
    {
        const size_t Folder = std::hash<std::u16string>()(appUserDir());
        const INT Length = std::snprintf(Address.sun_path + 1, sizeof(Address.sun_path) - 1,
                                         "Kalvex-%s-%u-%zx", appToUtf8(Program).c_str(), getuid(), Folder);
        Size = socklen_t(offsetof(sockaddr_un, sun_path) + 1 + Length);
    }
    const sockaddr* Get() const { return reinterpret_cast<const sockaddr*>(&Address); }

    sockaddr_un Address = {AF_UNIX, {}};
    socklen_t Size;
};

EInstanceAnswer SendToRunningInstance(const TCHAR* Program, const TCHAR* Text)
{
    const FSocket Socket = MakeSocket();
    const FSocketAddress SocketAddress(Program);
    Socket.SetTimeout(SecondsToWait);
    if (connect(Socket.File, SocketAddress.Get(), SocketAddress.Size) != 0 || !Socket.IsSameUser())
        return INSTANCE_NotRunning;
    BYTE Answer;
    const size_t Size = Min(appStrlen(Text), MaxText) * sizeof(TCHAR);
    errno = 0;
    if (send(Socket.File, Text, Size, MSG_NOSIGNAL) == ssize_t(Size) &&
        recv(Socket.File, &Answer, sizeof(Answer), 0) == sizeof(Answer))
        return INSTANCE_Accepted;
    // Any result but a time-out means that the other process was just ending, and has closed the connection.
    return errno == EAGAIN ? INSTANCE_NoAnswer : INSTANCE_NotRunning;
}

// Receives the command lines of later starts. The first process of a program has this listener. If the
// program is started again, the new process sends its command line to the first one.

struct FListener
{
    FListener(const TCHAR* Program, std::function<void(const TCHAR*)> InOnText)
        : Socket(MakeSocket(SOCK_NONBLOCK))
        , OnText(std::move(InOnText))
    {
        const FSocketAddress SocketAddress(Program);
        if (bind(Socket.File, SocketAddress.Get(), SocketAddress.Size) != 0 || listen(Socket.File, 8) != 0)
            return;
        Notifier = std::make_unique<QSocketNotifier>(Socket.File, QSocketNotifier::Read);
        QObject::connect(Notifier.get(), &QSocketNotifier::activated, [this] { ReceiveCommandLine(); });
    }
    void ReceiveCommandLine()
    {
        const FSocket Caller(accept4(Socket.File, nullptr, nullptr, SOCK_CLOEXEC));
        if (!Caller || !Caller.IsSameUser())
            return;
        Caller.SetTimeout(1); // waits only briefly, as a correct sender has already sent its text
        std::u16string Text(MaxText, 0);
        const ssize_t Size = recv(Caller.File, Text.data(), Text.size() * sizeof(TCHAR), 0);
        const BYTE Answer = 1;
        if (Size < 0 || send(Caller.File, &Answer, sizeof(Answer), MSG_NOSIGNAL) != sizeof(Answer))
            return;
        Text.resize(Size / sizeof(TCHAR));
        const auto Handler = OnText; // copies the handler, which can delete this listener
        FNative::CatchErrors([&] { Handler(Text.c_str()); });
    }

    const FSocket Socket;
    const std::function<void(const TCHAR*)> OnText;
    std::unique_ptr<QSocketNotifier> Notifier;
};
static FListener* Listener = nullptr;

UBOOL StartListening(const TCHAR* Program, std::function<void(const TCHAR* Text)> OnText)
{
    guard(StartListening);
    StopListening();
    Listener = new FListener(Program, std::move(OnText));
    if (Listener->Notifier)
        return 1;
    StopListening();
    return 0;
    unguard;
}

void StopListening()
{
    delete std::exchange(Listener, nullptr);
}
