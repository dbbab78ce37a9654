// Tests that a hostile server can't crash a player's game. The servers in this test send random values, and
// script that calls random functions. At worst, the player may lose the connection.

#include <algorithm>
#include <map>
#include <random>
#include <set>

#include "KvServerVisit.h"
#include "Net/KvChannel.h"
#include "Net/KvNetConnection.h"
#include "Net/KvNetDriver.h"
#include "Script/KvServerScript.h"

// Returns the seed of the random number generator. To run the tests with other random numbers, set the
// environment variable KV_RANDOM_FIRST to another seed.
static DWORD GetSeed()
{
    // If the variable isn't set, the seed is 1. A text that isn't a number becomes 0, which
    // std::minstd_rand also turns into the state 1, so both give the same sequence.
    const char* Chosen = std::getenv("KV_RANDOM_FIRST");
    return Chosen ? DWORD(std::atoi(Chosen)) : 1;
}

// A server that replaces the variables of its actors by random, often invalid values before it sends them
class FWildServerTest : public FServerVisit
{
protected:
    const char* GetMapName() const override { return "Wyldmoor"; }
    // The time is only checked between two stays on the server, so the last stay can run beyond
    // this limit.
    static constexpr INT NumSeconds = 10;

    TArray<FClassSource> GetServerClasses() override
    {
        TArray<FClassSource> Sources;
        Sources.AddItem({TEXT("Spy"), TEXT("class Spy expands ReplicationInfo;\n"
                                           "default\n{\n    RemoteRole=ROLE_Simulated\n}\n")});
        return Sources;
    }

    // Overwrites one value in place, chosen by the property's type. A bool flips only its own bit,
    // because other bools can share the DWORD. A struct is filled by a recursive call for each of
    // its members. A type without a case here, such as a string, keeps its value.
    void SetRandomValue(const UProperty* Property, BYTE* Value)
    {
        // 3e38f is still finite, but doubling it gives infinity. 1e-40f is too small for a
        // normalized FLOAT, and 3e9f doesn't fit into an INT.
        static constexpr FLOAT Floats[] = {NAN,    INFINITY, -INFINITY, 3e38f,    -3e38f,
                                           1e-40f, 0,        -1,        65536.5f, 3e9f};
        static constexpr INT Ints[] = {MININT, MAXINT, -1, 0, 255, 65536};
        const auto GetFloat = [&] { return Floats[Random() % std::size(Floats)]; };
        if (Property->IsA(UFloatProperty::StaticClass()))
            *reinterpret_cast<FLOAT*>(Value) = GetFloat();
        else if (Property->IsA(UIntProperty::StaticClass()))
            *reinterpret_cast<INT*>(Value) = Ints[Random() % std::size(Ints)];
        else if (Property->IsA(UByteProperty::StaticClass()))
            *Value = BYTE(Random());
        else if (const UBoolProperty* Bool = Cast<UBoolProperty>(Property))
            *reinterpret_cast<DWORD*>(Value) ^= Bool->BitMask;
        else if (Property->IsA(UNameProperty::StaticClass()))
            *reinterpret_cast<FName*>(Value) = FName::FromEntry(FName::GetEntry(INT(Random() % 400)));
        else if (Property->IsA(UObjectProperty::StaticClass()))
            *reinterpret_cast<UObject**>(Value) = GetObject(static_cast<const UObjectProperty*>(Property));
        else if (Property->IsA(UStructProperty::StaticClass()))
            for (TFieldCursor<UProperty> It(static_cast<const UStructProperty*>(Property)->Struct); It; ++It)
                SetRandomValue(*It, Value + It->Offset);
    }

    // Sets some variables of the client's actors to random values. The script of a hostile server could do
    // the same, because the client downloads this script and runs it.
    void ChangeActors()
    {
        for (AActor* Actor : Game->GLevel->Actors)
        {
            // The list of actors can have empty entries. Of the others, about one in eight is
            // changed per call.
            if (!Actor || Random() % 8)
                continue;
            // Collects only variables that aren't const, native or guarded, in keeping with the
            // limits of downloaded script.
            TArray<UProperty*> Members;
            for (TFieldCursor<UProperty> It(Actor->GetClass()); It; ++It)
                if (!(It->PropertyFlags & (PROP_Const | PROP_Native | PROP_Guarded)))
                    Members.AddItem(*It);
            // The remainder requires that the class has at least one such variable. No array index
            // is added to the offset, so of an array only the first element changes.
            const UProperty* Member = Members(Random() % Members.Num());
            SetRandomValue(Member, reinterpret_cast<BYTE*>(Actor) + Member->Offset);
        }
    }

    // Chooses among the objects that exist now, so the reference has the right class but can point
    // to an unsuitable object. Returns null if there is none.
    UObject* GetObject(const UObjectProperty* Property)
    {
        TArray<UObject*> Found;
        // If the variable refers to a class, about one in eight of the classes becomes a
        // candidate. The list can then be empty although classes exist, which gives null.
        for (FObjectCursor It(Property->PropertyClass); It; ++It)
            if (Property->PropertyClass != UClass::StaticClass() || Random() % 8 == 0)
                Found.AddItem(*It);
        return Found.Num() ? Found(Random() % Found.Num()) : nullptr;
    }

    // Puts a random value into the server's own actor just long enough to replicate it, then
    // restores the old bytes, so that the server itself goes on with valid state.
    void SendRandomValue(UActorChannel* Channel)
    {
        AActor* Actor = Channel->Actor;
        const TArray<FRepElement>& Elements = Channel->ActorClass->ReplicatedElements;
        if (!Actor || Channel->Closing || !Elements.Num())
            return;
        // An element is a single entry of a replicated variable, so each entry of an array can be
        // chosen on its own.
        const INT Number = Random() % Elements.Num();
        const UProperty* Property = Elements(Number).Property;
        // SetRandomValue has no case for strings, so nothing new would be sent.
        if (Property->IsA(UStrProperty::StaticClass()))
            return;
        // For example, with an offset of 100, index 2 and an element size of 4, the value begins
        // 108 bytes after the start of the actor.
        BYTE* Value = reinterpret_cast<BYTE*>(Actor) + Property->Offset +
                      Elements(Number).Index * Property->ElementSize;
        TArray<BYTE> Old;
        Old.Add(Property->ElementSize);
        appMemcpy(Old.GetData(), Value, Old.Num());
        SetRandomValue(Property, Value);
        // While the server sends an actor, it follows the chain of owners: the owner, the owner's owner, and
        // so on. In a cycle, this would never end. So the test removes an owner that is the actor itself, or
        // that has an owner of its own.
        if (Value == reinterpret_cast<BYTE*>(&Actor->Owner) && Actor->Owner &&
            (Actor->Owner->Owner || Actor->Owner == Actor))
            Actor->Owner = nullptr;
        // The list takes the index in ReplicatedElements, not the property. AddUnique avoids a
        // second entry if the element is already waiting to be sent.
        Channel->ResendList.AddUnique(Number);
        Channel->ReplicateActor();
        // This must come after ReplicateActor, which would otherwise read the old value. It also
        // brings back an owner that was set to null above.
        appMemcpy(Value, Old.GetData(), Old.Num());
    }

    void TickServer() override
    {
        TickInTime();
        for (UNetConnection* Guest : Game->GLevel->NetDriver->ClientConnections)
            if (Guest->State == USOCK_Open && Guest->Actor)
                Guest->ForEachChannel(
                    [&](UChannel* Channel)
                    {
                        // Channels of other kinds give null in the cast and are skipped. Each
                        // actor channel has an even chance per tick.
                        if (UActorChannel* Sent = Cast<UActorChannel>(Channel); Sent && Random() % 2 == 0)
                            SendRandomValue(Sent);
                    });
    }

    // Joins again and again, because random values may end the connection at any time. Each stay
    // lasts 30 ticks, whether or not the connection survives them.
    void Visit() override
    {
        WaitForServer();
        for (const FTime Start = appSeconds();
             (appSeconds() - Start).GetFloat() < NumSeconds && !HasFailure();)
        {
            ASSERT_TRUE(Join());
            for (INT Ticks = 0; Ticks < 30; Ticks++)
            {
                // In the entry level, where the player is after he has lost the connection, there
                // are no actors of the server to change.
                if (Game->GLevel != Game->GEntry)
                    ChangeActors();
                TickInTime();
            }
            // Whether he is still connected or back in the entry level, the player must have a
            // pawn.
            EXPECT_TRUE(Viewport->Actor);
        }
    }

    std::minstd_rand Random{GetSeed()};
};

TEST_F(FWildServerTest, WildValuesDontEndTheGame)
{
    RunVisit();
}

// Simulates a hostile server. The script that it sends to a client calls random functions of the client's
// actors, with random parameters.
class FRandomCallsTest : public FServerVisit
{
protected:
    static constexpr INT NumCalls = 100;

    static std::string GetName(const UObject* Object) { return appToUtf8(Object->GetName()); }

    // Returns a random value for a parameter. An out parameter needs a variable of the same type, whose
    // declaration is added to Locals.
    std::string GetValue(const UProperty* Parm, std::string& Locals)
    {
        // These are pieces of script source, not values. The last two numbers are the limits of a
        // 32-bit int.
        static constexpr const char* Numbers[] = {"0", "1", "-1", "3", "255", "-2147483648", "2147483647"};
        // F0 is a variable of the Spy class that its script leaves at zero, so the last entry
        // divides by zero when the script runs.
        static constexpr const char* Floats[] = {"0.0",    "1.5",     "-1.0",      "1000.0",
                                                 "3.0e38", "-3.0e38", "(1.0 / F0)"};
        static constexpr const char* Texts[] = {"\"\"", "\"Head\"",    "\"%s%n\"",
                                                "Long", "\"..\\\\a\"", "\"All\""};
        static constexpr const char* Names[] = {"'None'", "'Head'", "'Walk'", "'All'", "'Tick'"};
        static constexpr const char* Vectors[] = {"vect(0, 0, 0)", "Location", "vect(3.0e38, 0, 0)",
                                                  "(Location / F0)", "vect(1, 2, 3)"};
        const auto Pick = [&](const auto& Values)
        { return std::string(Values[Random() % std::size(Values)]); };
        // Both stay empty for a type without a case below. The argument is then left blank, and
        // RemoveFaultyFunctions drops the call if the compiler rejects it.
        std::string Type, Value;
        // The case for classes must come before the one for objects, because a class property is
        // an object property, too.
        if (Parm->IsA(UIntProperty::StaticClass()))
            Type = "int", Value = Pick(Numbers);
        else if (Parm->IsA(UFloatProperty::StaticClass()))
            Type = "float", Value = Pick(Floats);
        else if (Parm->IsA(UByteProperty::StaticClass()))
            Type = "byte", Value = std::to_string(Random() % 256);
        else if (Parm->IsA(UBoolProperty::StaticClass()))
            Type = "bool", Value = Random() % 2 ? "true" : "false";
        else if (Parm->IsA(UStrProperty::StaticClass()))
            Type = "string", Value = Pick(Texts);
        else if (Parm->IsA(UNameProperty::StaticClass()))
            Type = "name", Value = Pick(Names);
        else if (const UClassProperty* Class = Cast<UClassProperty>(Parm))
            Type = "class<" + GetName(Class->MetaClass) + ">",
            Value = "class'" + GetName(Class->MetaClass) + "'";
        else if (const UObjectProperty* Object = Cast<UObjectProperty>(Parm))
        {
            Type = GetName(Object->PropertyClass);
            // Pick returns a plain Actor, so the result is cast to the type of the parameter.
            // About one value in four is none.
            Value = Random() % 4 ? Type + "(Pick(class'" + Type + "'))" : "none";
            // Pick only finds actors, so a parameter of another class gets none.
            if (!Object->PropertyClass->IsChildOf(AActor::StaticClass()))
                Value = "none";
        }
        else if (const UStructProperty* Struct = Cast<UStructProperty>(Parm))
        {
            Type = GetName(Struct->Struct);
            // A struct other than these two gets no value here, and so becomes a local variable
            // below.
            Value = Type == "Vector"    ? Pick(Vectors)
                    : Type == "Rotator" ? "rot(1000, -2147483648, 70000)"
                                        : "";
        }
        if (Type.size() && (Value.empty() || (Parm->PropertyFlags & PROP_OutParm)))
        {
            // The counter runs on through all calls, so no name repeats. An out parameter of type
            // int, for instance, adds "local int L0;" to Locals and passes L0, and the random
            // value chosen above is dropped.
            Value = "L" + std::to_string(NumLocals++);
            Locals += "    local " + Type + " " + Value + ";\n";
        }
        return Value;
    }

    // Writes a script function that makes one call on an actor found by Pick. An iterator function
    // is called in a foreach loop whose body is Wreck, so actors are destroyed while the loop
    // still goes through them.
    std::string GetCall(UFunction* Function, INT Number)
    {
        std::string Locals, Values;
        // The arguments must be complete before the text is put together, since they fill Locals,
        // which stands at the top of the function.
        for (const UProperty* Parm : Function->Parms)
            Values += (Values.empty() ? "" : ", ") + GetValue(Parm, Locals);
        const std::string Owner = GetName(Function->GetOwnerClass());
        const UBOOL IsLoop = (Function->FunctionFlags & FUNC_Iterator) != 0;
        return "simulated void Call" + std::to_string(Number) + "()\n{\n" + Locals + "    " +
               (IsLoop ? "foreach " : "") + Owner + "(Pick(class'" + Owner + "'))." + GetName(Function) +
               "(" + Values + ")" + (IsLoop ? "\n        Wreck();\n" : ";\n") + "}\n";
    }

    TArray<FClassSource> GetServerClasses() override
    {
        TArray<UFunction*> Functions;
        for (FObjectCursor It(UFunction::StaticClass()); It; ++It)
        {
            UFunction* Function = static_cast<UFunction*>(*It);
            // The outer object of a state's function is the state, not a class, so such functions
            // are left out.
            const UClass* Owner = Cast<UClass>(Function->GetOuter());
            // Latent functions can only be called from state code, not from a function like Call1.
            // All other native functions are candidates, but only about a quarter of those written
            // in script.
            if (Owner && Owner->IsChildOf(AActor::StaticClass()) &&
                !(Function->FunctionFlags & FUNC_Latent) &&
                ((Function->FunctionFlags & FUNC_Native) || Random() % 4 == 0))
                Functions.AddItem(Function);
        }
        // The map is sorted by number. GetSources writes the functions in this order, and
        // RemoveFaultyFunctions relies on it to find them again.
        std::map<INT, std::string> FunctionTexts;
        for (INT i = 1; i <= NumCalls; i++)
            FunctionTexts[i] = GetCall(Functions(Random() % Functions.Num()), i);
        // Each round that returns true has removed at least one function, so the loop ends. It
        // compiles again after each removal, until no error lies in a generated function.
        while (RemoveFaultyFunctions(FunctionTexts))
            ;
        return GetSources(FunctionTexts);
    }

    // Joins Head, the calls, and the function Run, which selects a call by its number. A removed
    // number has no case, so Run does nothing for it.
    static TArray<FClassSource> GetSources(const std::map<INT, std::string>& FunctionTexts)
    {
        std::string Text = Head, Cases;
        for (const auto& [Number, Call] : FunctionTexts)
        {
            Text += Call;
            Cases += "case " + std::to_string(Number) + ": Call" + std::to_string(Number) + "(); break;\n";
        }
        Text += "simulated void Run(int Now)\n{\nswitch (Now)\n{\n" + Cases +
                "}\n}\ndefault\n{\n    RemoteRole=ROLE_Simulated\n}\n";
        TArray<FClassSource> Sources;
        Sources.AddItem({TEXT("Spy"), appFromUtf8(Text)});
        return Sources;
    }

    // Removes the script functions with compiler errors from the map FunctionTexts. These functions were
    // generated at random, so some of them are invalid. Returns whether any function was removed.
    static UBOOL RemoveFaultyFunctions(std::map<INT, std::string>& FunctionTexts)
    {
        const auto CountLines = [](const std::string& Text) { return INT(std::ranges::count(Text, '\n')); };
        UPackage* Package = UObject::CreatePackage(nullptr, TEXT("Draft"));
        std::set<INT> Faulty;
        for (const FCompilerMessage& Message :
             CompileClasses(Package, GetSources(FunctionTexts), {&Package, 1}))
        {
            INT Line = CountLines(Head);
            for (const auto& [Number, Call] : FunctionTexts)
                if (const INT Start = std::exchange(Line, Line + CountLines(Call));
                    !Message.IsWarning && Message.Line > Start && Message.Line <= Line)
                    Faulty.insert(Number);
        }
        for (const INT Number : Faulty)
            FunctionTexts.erase(Number);
        return !Faulty.empty();
    }

    void Visit() override
    {
        WaitForServer();
        // Joins anew for each call, so that one call can't spoil the next by ending the
        // connection. Removed numbers are still visited, but do nothing.
        for (INT i = 1; i <= NumCalls && !HasFailure(); i++)
        {
            AActor* Spy = Join();
            ASSERT_TRUE(Spy);
            // Written before the call, so that the log names the call even if the game ends in it.
            GLog->Logf(TEXT("Call %i"), i);
            // Only sets the number. The call itself happens in the next tick, when the Tick
            // function of the Spy passes it to Run and then clears it, so it runs once.
            Field<INT>(Spy, TEXT("Attack")) = i;
            TickInTime();
            EXPECT_TRUE(Viewport->Actor);
        }
    }

    // Pick skips up to 15 actors, or takes the last one if there are fewer. From a Seed of 0, the
    // first call makes it 1, so Left is 0 and the first actor is taken. The second makes it 69070,
    // whose low byte is 206, so Left is 12 and the thirteenth is taken. Without a match, the
    // result is none. Wreck spares the Spy, whose script is running.
    static constexpr const char* Head = R"(class Spy expands ReplicationInfo;
int Attack, Seed;
float F0;
string Long;
simulated void Tick(float Seconds)
{
    if (Attack != 0)
        Run(Attack);
    Attack = 0;
}
simulated Actor Pick(class<Actor> Kind)
{
    local Actor A, Last;
    local int Left;
    Seed = Seed * 69069 + 1;
    Left = (Seed & 255) / 16;
    foreach AllActors(Kind, A)
    {
        Last = A;
        if (Left-- <= 0)
            break;
    }
    return Last;
}
simulated void Wreck()
{
    local Actor A;
    A = Pick(class'Actor');
    if (A != none && A != self)
        A.Destroy();
}
)";
    INT NumLocals = 0;
    // Used only while the script is generated, not during the visit, so the seed decides which
    // calls are tried.
    std::minstd_rand Random{GetSeed()};
};

TEST_F(FRandomCallsTest, RandomCallsDontEndTheGame)
{
    RunVisit();
}
