#pragma once
// Callbacks that a window's owner provides.

#include <functional>

// Calls a member function of any object. Calling an empty delegate does nothing.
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
