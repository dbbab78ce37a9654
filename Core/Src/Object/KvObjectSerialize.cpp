// Serialises objects for files, undo records and archives that collect references.

#include "../Script/KvNativeTable.h"
#include "Script/KvLabels.h"

// Returns whether a native function is a poll function, which checks in each tick whether state code can
// continue. Poll functions are passed the elapsed time, which any other function would misinterpret.
static UBOOL IsPollFunction(INT iNative)
{
    return iNative > 0 && iNative < EX_Max && GNativeTypes[iNative].Kind == VALUE_Unknown;
}

// Returns whether a loaded object was in a state that no longer exists. The linker then takes the class for it
// (KvImport.cpp). An object in no state refers to its class, too, so this function looks up what the file refers to.
// Start is the position of the state frame in the file.
static UBOOL IsStateGone(FArchive& Ar, INT Start, const FStateFrame& Frame)
{
    ULinkerLoad* Linker = dynamic_cast<ULinkerLoad*>(&Ar);
    if (!Linker)
        return 0;
    const INT End = Ar.Tell();
    INT Node = 0, StateNode = 0;
    Ar.Seek(Start);
    Ar << AR_INDEX(Node) << AR_INDEX(StateNode);
    Ar.Seek(End);
    const auto IsReplaced = [&](INT Index, const UStruct* Loaded)
    {
        return Index < 0 && Linker->ImportMap(-1 - Index).ClassName == NAME_State &&
               Loaded->IsA(UClass::StaticClass());
    };
    return IsReplaced(Node, Frame.Node) || IsReplaced(StateNode, Frame.StateNode);
}

// In a file, the bits of events that the class doesn't handle are set, too. So if an update adds such an event to
// the class, objects of old saved games handle it.
static void SerializeProbeMask(FArchive& Ar, const UObject* Object, FStateFrame& Frame)
{
    Ar.Preload(Frame.StateNode);
    const QWORD Handled = GetProbeMask(Object->GetClass(), Frame.StateNode);
    QWORD Mask = Frame.ProbeMask | ~Handled;
    Ar << Mask;
    if (Ar.IsLoading())
        Frame.ProbeMask = Mask & Handled;
}

// Returns whether the object must begin anew after its properties are loaded.
static UBOOL SerializeStateFrame(FArchive& Ar, UObject* Object, FStateFrame& Frame)
{
    const INT Start = Ar.Tell();
    Ar << Frame.Node << Frame.StateNode;
    if (!Frame.StateNode) // the saved state no longer exists in the class
        Frame.StateNode = Object->GetClass();
    SerializeProbeMask(Ar, Object, Frame);
    Ar << Frame.LatentAction;
    if (Ar.IsLoading() && Frame.LatentAction && !IsPollFunction(Frame.LatentAction))
        appThrowf(TEXT("%s waits for the native %i"), Object->GetFullName(), Frame.LatentAction);
    if (!Frame.Node)
    {
        Frame.Continue(nullptr, nullptr);
        return 0;
    }
    // A state frame stores the position at which an object continues the code of its state. It has no memory
    // for local variables, which a function would need. So the code must belong to a state.
    if (Ar.IsLoading() && !Frame.Node->IsA(UState::StaticClass()))
        appThrowf(TEXT("%s runs the state code of %s"), Object->GetFullName(), Frame.Node->GetFullName());

    Ar.Preload(Frame.Node);
    TArray<BYTE>& Script = Frame.Node->Script;
    INT Offset = Ar.IsSaving() ? Frame.GetPosition() : INDEX_NONE;
    if (Ar.IsSaving())
        checktext(Offset == INDEX_NONE || Script.IsValidIndex(Offset),
                  "StateFrame->Code>=&StateFrame->Node->Script(0) && "
                  "StateFrame->Code<&StateFrame->Node->Script(StateFrame->Node->Script.Num())");
    Ar << AR_INDEX(Offset);
    if (!Ar.IsLoading())
        return 0;
    if (IsStateGone(Ar, Start, Frame))
    {
        GLog->Logf(TEXT("%s begins anew, as its state no longer exists"), Object->GetFullName());
        return 1;
    }
    if (Offset != INDEX_NONE && Frame.Node->FindStatement(Offset) != Offset)
    {
        // The script has changed since the object was saved. Begins the code of the state anew, if it still has
        // any, so that old saved games can be loaded after an update.
        const UState* State = static_cast<UState*>(Frame.Node);
        GLog->Logf(TEXT("%s begins its state %s anew, as the script has changed"), Object->GetFullName(),
                   State->GetName());
        Offset = FindLabel(State, NAME_Begin);
        Frame.LatentAction = 0;
    }
    Frame.Continue(Frame.Node, Offset == INDEX_NONE ? nullptr : Script.GetData() + Offset);
    return 0;
}

void UObject::Serialize(FArchive& Ar)
{
    guard(UObject::Serialize);
    ObjectFlags |= RF_SerializeRouted;
    const UBOOL IsClass = Class == UClass::StaticClass();
    const UBOOL IsFile = (Ar.IsLoading() || Ar.IsSaving()) && !Ar.IsTrans();
    if (!IsClass)
        Ar.Preload(Class);

    if (!IsFile)
    {
        // The archive may change the object's name or outer: undo restores old names, and the garbage
        // collector clears references. If it does, the name hash must be updated.
        FName NewName = Name;
        UObject* NewOuter = Outer;
        Ar << NewName << NewOuter << Class;
        if (NewName != Name || NewOuter != Outer)
        {
            UnhashObject(GetOuterIndex());
            Name = NewName;
            Outer = NewOuter;
            HashObject();
            if (ObjectFlags & RF_DestroyRouted)
                // Destroy was already called for this object, and its destructor will follow. The destructor
                // removes the object from the name hash. For this, it needs the index of the object's outer,
                // which is the object that contains this one. The outer itself may already be deleted by
                // then. So Destroy has stored the index in _LinkerIndex, which has no other use any more. The
                // outer may have changed above, so the new outer's index is stored here.
                _LinkerIndex = GetOuterIndex();
        }
    }
    if (!Ar.IsLoading() && !Ar.IsSaving())
        Ar << _Linker;

    UBOOL BeginsAnew = 0;
    if (!Ar.IsTrans())
    {
        guard(SerializeStack);
        if (!(ObjectFlags & RF_HasStateFrame))
        {
            delete StateFrame;
            StateFrame = nullptr;
        }
        else
        {
            if (!StateFrame)
                StateFrame = new FStateFrame(this);
            BeginsAnew = SerializeStateFrame(Ar, this, *StateFrame);
        }
        unguard;
    }

    if (!IsClass)
    {
        BYTE* Data = reinterpret_cast<BYTE*>(this);
        if (IsFile)
            Class->SerializeTaggedProperties(Ar, Data, Class);
        else
            Class->SerializeBin(Ar, Data);
    }
    if (BeginsAnew)
        BeginInitialState(this);
    Ar.CountBytes(Class->GetPropertiesSize(), Class->GetPropertiesSize());
    unguard;
}
