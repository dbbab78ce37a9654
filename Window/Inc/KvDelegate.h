#pragma once
// Handlers that a window's owner hands to it.

#include <functional>

// Calls a member of an object of any class. An empty one does nothing.
class FDelegate
{
public:
    FDelegate() = default;
    template<class T, class TMember>
    FDelegate(T* Target, void (TMember::*Member)()) : Call([=] { (Target->*Member)(); })
    {
    }

    explicit operator bool() const { return bool(Call); }
    void operator()() const
    {
        if (Call)
            Call();
    }

private:
    std::function<void()> Call;
};
