#pragma once
// Calls from native code into script.

#include <tuple>
#include "Script/KvScript.h"

// The parameter block of an event, which is a script function that C++ calls. The parameters have the same
// offsets as the function's properties, so that script can read them. TSignature lists the types of the
// result and the parameters, such as UBOOL(AActor*, FVector&). After the call, parameters that are non-const
// references get the values that script has assigned to them.
template<class TSignature>
class TEventRecord;

template<class TResult, class... T>
class TEventRecord<TResult(T...)>
{
    struct FNothing
    {
    };
    using TReturn = std::conditional_t<std::is_void_v<TResult>, FNothing, TResult>;
    using FFields = std::tuple<std::remove_cvref_t<T>..., TReturn>;
    template<size_t Index>
    using TField = std::tuple_element_t<Index, FFields>;
    static constexpr size_t ReturnIndex = sizeof...(T);

    template<size_t Index>
    static constexpr INT SizeOf = std::is_empty_v<TField<Index>> ? 0 : INT(sizeof(TField<Index>));

    // Returns the offset of a parameter. A byte directly follows the previous parameter; all other types
    // start at a multiple of 4.
    template<size_t Index>
    static constexpr INT OffsetOf()
    {
        INT End = 0;
        if constexpr (Index > 0)
            End = OffsetOf<Index - 1>() + SizeOf<Index - 1>;
        return SizeOf<Index> == 1 ? End : Align(End, 4);
    }

public:
    static constexpr INT Size = OffsetOf<ReturnIndex>() + SizeOf<ReturnIndex>;

    explicit TEventRecord(const std::remove_cvref_t<T>&... Values)
    {
        Start(std::index_sequence_for<T...>(), Values...);
    }
    ~TEventRecord() { End(std::make_index_sequence<ReturnIndex + 1>()); }
    TEventRecord(const TEventRecord&) = delete;
    TEventRecord& operator=(const TEventRecord&) = delete;

    void* GetData() { return Data; }
    template<size_t Index>
    TField<Index>& Get()
    {
        return *reinterpret_cast<TField<Index>*>(Data + OffsetOf<Index>());
    }
    TReturn& GetReturn() { return Get<ReturnIndex>(); }

private:
    template<size_t... Index>
    void Start(std::index_sequence<Index...>, const std::remove_cvref_t<T>&... Values)
    {
        (new (static_cast<void*>(&Get<Index>())) TField<Index>(Values), ...);
        if constexpr (!std::is_void_v<TResult>)
            new (static_cast<void*>(&GetReturn())) TReturn(GetEmptyValue<TReturn>());
    }
    template<size_t... Index>
    void End(std::index_sequence<Index...>)
    {
        (std::destroy_at(&Get<Index>()), ...);
    }

    // The bytes of the event's parameters, followed by its result. If the event returns nothing, an object of
    // the empty type FNothing is stored instead of the result. In C++, even an empty object takes up some
    // memory. The array is therefore 4 bytes longer than Size, so that this object has room behind the last
    // parameter.
    alignas(4) BYTE Data[Size + 4] = {};
};

template<class TSignature>
struct TEvent;
template<class TResult, class... T>
struct TEvent<TResult(T...)>
{
    static TResult Raise(UObject* Object, FName Name, T... Parms)
    {
        return Raise(Object, Name, std::index_sequence_for<T...>(), Parms...);
    }

private:
    template<size_t... Index>
    static TResult Raise(UObject* Object, FName Name, std::index_sequence<Index...>, T&... Parms)
    {
        TEventRecord<TResult(T...)> Record(Parms...);
        UFunction* Function = Object->FindFunctionChecked(Name);
        checktext(!Function || Function->ParmsSize == Record.Size, "Function->ParmsSize==Record.Size");
        Object->ProcessEvent(Function, Record.GetData());
        (CopyOutParm<T>(Parms, Record.template Get<Index>()), ...);
        if constexpr (!std::is_void_v<TResult>)
            return Record.GetReturn();
    }
    template<class TParm, class TValue>
    static void CopyOutParm(TParm& Parm, TValue& Value)
    {
        if constexpr (std::is_lvalue_reference_v<TParm> && !std::is_const_v<std::remove_reference_t<TParm>>)
            Parm = Value;
    }
};

// Calls a script function by name; the object's class must have it:
//     RaiseEvent<UBOOL(AActor*)>(Door, TEXT("Open"), Player)
// For the events of a native class, call the members that its table declares (KvMembers.h).
template<class TSignature, class... T>
auto RaiseEvent(UObject* Object, FName Name, T&&... Parms)
{
    return TEvent<TSignature>::Raise(Object, Name, std::forward<T>(Parms)...);
}
