// Finds the running instance of a program by an abstract socket, which leaves no file behind and disappears with its
// process. Only one process at a time can bind the socket's address, so even two starts at the same moment never both
// become the running instance.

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

// ---- Receiving command lines -------------------------------------------------------------------------------

struct FListener
{
    const FSocket Socket = MakeSocket(SOCK_NONBLOCK);
    std::function<void(const TCHAR*)> OnText;
    std::unique_ptr<QSocketNotifier> Notifier;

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
};
static FListener* Listener = nullptr; // not null if this process is the running instance

static UBOOL OpenListener(const FSocketAddress& Address)
{
    auto New = std::make_unique<FListener>();
    if (bind(New->Socket.File, Address.Get(), Address.Size) != 0 || listen(New->Socket.File, 8) != 0)
        return 0;
    Listener = New.release();
    return 1;
}

void StartListening(const TCHAR* Program, std::function<void(const TCHAR* Text)> OnText)
{
    guard(StartListening);
    if (!Listener && !OpenListener(FSocketAddress(Program)))
        return;
    Listener->OnText = std::move(OnText);
    Listener->Notifier = std::make_unique<QSocketNotifier>(Listener->Socket.File, QSocketNotifier::Read);
    QObject::connect(Listener->Notifier.get(), &QSocketNotifier::activated,
                     [] { Listener->ReceiveCommandLine(); });
    unguard;
}

void StopListening()
{
    delete std::exchange(Listener, nullptr);
}

// ---- Sending the command line ------------------------------------------------------------------------------

EInstanceAnswer BecomeRunningInstance(const TCHAR* Program, const TCHAR* CommandLine)
{
    const FSocketAddress Address(Program);
    const size_t Size = Min(appStrlen(CommandLine), MaxText) * sizeof(TCHAR);
    // A process that is just starting or ending refuses or closes the connection. So tries again for a second.
    for (INT Tries = 100; Tries > 0 && !OpenListener(Address); Tries--)
    {
        const FSocket Socket = MakeSocket();
        Socket.SetTimeout(SecondsToWait);
        BYTE Answer;
        errno = 0;
        if (connect(Socket.File, Address.Get(), Address.Size) == 0 && Socket.IsSameUser() &&
            send(Socket.File, CommandLine, Size, MSG_NOSIGNAL) == ssize_t(Size) &&
            recv(Socket.File, &Answer, sizeof(Answer), 0) == sizeof(Answer))
            return INSTANCE_Accepted;
        if (errno == EAGAIN)
            return INSTANCE_NoAnswer;
        appSleep(0.01f);
    }
    return INSTANCE_First;
}
