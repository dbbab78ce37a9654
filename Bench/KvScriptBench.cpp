// Measures the script machine with operations that are typical for game rules. If the library
// liblua5.4-dev:i386 is installed, Lua, a widely used script interpreter, does the same work for comparison.

#include <benchmark/benchmark.h>

#include "Core.h"
#include "Script/KvAssembler.h"

using namespace KvCode;

// The number of loop turns in one call of a function. Results are reported per turn, which makes
// the cost of the single call itself hardly visible.
static constexpr INT Turns = 10000;

// ---- The script machine ------------------------------------------------------------------------------------

// A class whose functions each repeat one kind of operation.
struct FWorker
{
    FWorker() : Package(UObject::CreatePackage(nullptr, TEXT("BenchScript")))
    {
        GIsScriptable = 1;
        Class = DeclareClass(Package, TEXT("Worker"), UObject::StaticClass(),
                             {TEXT("int Score"), TEXT("Worker Other"), TEXT("string Text")});
        // The builder is named like the function it builds. Calling it with a name, as in
        // Add(TEXT("A")), gives the code that reads that parameter.
        FFunctionBuilder Add(Class, TEXT("int Add(int A, int B)"));
        Add.Finish(Return(Native(NATIVE_Add_IntInt, {Add(TEXT("A")), Add(TEXT("B"))})));

        // The body is empty, so this measures the loop alone: one comparison and one increment per
        // turn. The other functions include the same cost.
        Repeat(TEXT("Count"), [](const FFunctionBuilder& F) { return FCode(); });
        // Adds up the loop counter through a script call: with N = 4, Total becomes 0 + 0 + 1 + 2
        // + 3 = 6.
        Repeat(TEXT("Call"),
               [](const FFunctionBuilder& F) {
                   return Let(F(TEXT("Total")), Call(TEXT("Add"), {F(TEXT("Total")), F(TEXT("i"))}));
               });
        // Follows the reference to the other object twice per turn, once to read Score and once to
        // write it.
        Repeat(TEXT("Field"),
               [](const FFunctionBuilder& F)
               {
                   return Let(
                       In(F(TEXT("Other")), F(TEXT("Score"))),
                       Native(NATIVE_Add_IntInt, {In(F(TEXT("Other")), F(TEXT("Score"))), F(TEXT("i"))}));
               });
        // Line is replaced and not extended, so each turn makes a string of the same length, 45 +
        // 5 = 50 characters.
        Repeat(TEXT("Join"),
               [](const FFunctionBuilder& F) {
                   return Let(F(TEXT("Line")),
                              Native(NATIVE_Concat_StringString, {F(TEXT("Text")), Str(TEXT("again"))}));
               });
        // Here the target is also the first operand, so the string gets longer with each turn and
        // later turns have more text to handle.
        Repeat(TEXT("Append"),
               [](const FFunctionBuilder& F) {
                   return Let(F(TEXT("Line")),
                              Native(NATIVE_Concat_StringString, {F(TEXT("Line")), Str(TEXT("ab"))}));
               });
        // Both states count their beginnings and ends in Score, so that a change of state has
        // script code to run on either side.
        for (const TCHAR* Name : {TEXT("Resting"), TEXT("Hunting")})
        {
            UState* State = DeclareState(Class, Name);
            const FCode Score = Var(FindField(Class, TEXT("Score")));
            for (const TCHAR* Event : {TEXT("void BeginState()"), TEXT("void EndState()")})
                FFunctionBuilder(State, Event).Finish(Native(NATIVE_AddAdd_Int, {Score}));
        }
        // Each turn ends in Resting, so that going to Hunting in the next turn is a real change
        // again.
        Repeat(TEXT("State"),
               [](const FFunctionBuilder& F)
               {
                   return Native(NATIVE_GotoState, {Name(TEXT("Hunting"))}) +
                          Native(NATIVE_GotoState, {Name(TEXT("Resting"))});
               });

        // The objects are made last, when the class has all its functions and states.
        Object = UObject::StaticConstructObject(Class, Package);
        Object->InitExecution();
        // Field needs a second object to refer to. Without it, Other would be null.
        Get<UObject*>(TEXT("Other")) = UObject::StaticConstructObject(Class, Package);
        Get<FString>(TEXT("Text")) = TEXT("The quick brown fox jumps over the lazy dog, ");
    }

    // Builds a function that does the work while i < N and then increments i. No code sets i, so
    // the loop relies on local variables starting at zero. Work runs only once, while the function
    // is built, and returns the code of the loop's body.
    template<class T>
    void Repeat(const TCHAR* Name, T Work)
    {
        FFunctionBuilder F(Class, *FString::Printf(TEXT("void %s(int N)"), Name));
        F.Local(TEXT("int i")).Local(TEXT("int Total")).Local(TEXT("string Line"));
        F.Finish(While(Native(NATIVE_Less_IntInt, {F(TEXT("i")), F(TEXT("N"))}),
                       Work(F) + Native(NATIVE_AddAdd_Int, {F(TEXT("i"))})));
    }
    // Gives direct access to a property of the object. Nothing checks the type, so T must match
    // the property's declaration, and Object must already exist.
    template<class T>
    T& Get(const TCHAR* Property)
    {
        return *reinterpret_cast<T*>(reinterpret_cast<BYTE*>(Object) + FindField(Class, Property)->Offset);
    }

    UPackage* Package;
    UClass* Class;
    UObject* Object;
};

// The worker is made at the first use and not at program start, because it needs the core, which
// main starts first. All script benchmarks share it, so Score keeps growing from one to the next.
static FWorker& GetWorker()
{
    static FWorker Worker;
    return Worker;
}

static void Script(benchmark::State& State, const TCHAR* Work)
{
    UObject* Worker = GetWorker().Object;
    // The function is looked up before the loop, so that only running it is timed. ScriptEvent
    // includes the lookup.
    UFunction* Function = Worker->FindFunctionChecked(Work);
    for (auto _ : State)
    {
        // Resets the guard against endless loops. Otherwise the turns of all iterations would add
        // up and could trigger it.
        GInitRunaway();
        // The parameter block of these functions is just the int N, so the address of one INT is
        // enough for ProcessEvent.
        INT N = Turns;
        Worker->ProcessEvent(Function, &N);
    }
    State.SetItemsProcessed(State.iterations() * Turns);
}
BENCHMARK_CAPTURE(Script, Count, TEXT("Count"));
BENCHMARK_CAPTURE(Script, Call, TEXT("Call"));
BENCHMARK_CAPTURE(Script, Field, TEXT("Field"));
BENCHMARK_CAPTURE(Script, Join, TEXT("Join"));
BENCHMARK_CAPTURE(Script, Append, TEXT("Append")); // builds a string of 20,000 characters
BENCHMARK_CAPTURE(Script, State, TEXT("State"));   // the object changes its state twice in each iteration

static void ScriptEvent(benchmark::State& State)
{
    UObject* Worker = GetWorker().Object;
    // The fields must follow the declaration of the script function Add: first its parameters A
    // and B, then room for the result.
    struct
    {
        INT A, B, Result;
    } Parms = {1, 2, 0};
    const FName Add(TEXT("Add"));
    for (auto _ : State)
        Worker->ProcessEvent(Worker->FindFunctionChecked(Add), &Parms);
    State.SetItemsProcessed(State.iterations());
}
BENCHMARK(ScriptEvent);

// ---- Lua ---------------------------------------------------------------------------------------------------

#if KV_BENCH_LUA
#include <lua5.4/lua.hpp>

static lua_State* GetLua()
{
    static lua_State* Lua = []
    {
        lua_State* L = luaL_newstate();
        luaL_openlibs(L);
        // Does the same work as the functions of FWorker. The work on states is called Switch
        // here, because the field State already holds the name of the current state. GotoState
        // returns early for an unchanged name, so each turn must go back and forth.
        luaL_dostring(L, R"(
            local Worker = {}
            Worker.__index = Worker
            function Worker:Add(A, B) return A + B end
            function Worker:Count(N) for i = 1, N do end end
            function Worker:Call(N)
                local Total = 0
                for i = 1, N do Total = self:Add(Total, i) end
            end
            function Worker:Field(N)
                local Other = self.Other
                for i = 1, N do Other.Score = Other.Score + i end
            end
            function Worker:Join(N)
                local Text, Line = self.Text, ""
                for i = 1, N do Line = Text .. "again" end
            end
            function Worker:Append(N)
                local Line = ""
                for i = 1, N do Line = Line .. "ab" end
            end
            local function Bump(self) self.Score = self.Score + 1 end
            local States = {Resting = {BeginState = Bump, EndState = Bump},
                            Hunting = {BeginState = Bump, EndState = Bump}}
            function Worker:GotoState(Name)
                if self.State == Name then return end
                if self.State then States[self.State].EndState(self) end
                self.State = Name
                States[Name].BeginState(self)
            end
            function Worker:Switch(N)
                for i = 1, N do self:GotoState("Hunting"); self:GotoState("Resting") end
            end
            Object = setmetatable({Score = 0, Text = "The quick brown fox jumps over the lazy dog, "}, Worker)
            Object.Other = setmetatable({Score = 0}, Worker)
        )");
        return L;
    }();
    return Lua;
}

static void Lua(benchmark::State& State, const char* Work)
{
    lua_State* L = GetLua();
    for (auto _ : State)
    {
        lua_getglobal(L, "Object");
        lua_getfield(L, -1, Work);
        // The stack holds the object and then the function, but a call needs the function below
        // its arguments. Swapping them makes the object the first argument, self.
        lua_insert(L, -2);
        lua_pushinteger(L, Turns);
        // The two arguments are self and N. The call removes them and the function and leaves no
        // result, so the stack is as before.
        lua_call(L, 2, 0);
    }
    State.SetItemsProcessed(State.iterations() * Turns);
}
BENCHMARK_CAPTURE(Lua, Count, "Count");
BENCHMARK_CAPTURE(Lua, Call, "Call");
BENCHMARK_CAPTURE(Lua, Field, "Field");
BENCHMARK_CAPTURE(Lua, Join, "Join");
BENCHMARK_CAPTURE(Lua, Append, "Append");
BENCHMARK_CAPTURE(Lua, State, "Switch");

static void LuaEvent(benchmark::State& State)
{
    lua_State* L = GetLua();
    for (auto _ : State)
    {
        lua_getglobal(L, "Object");
        lua_getfield(L, -1, "Add");
        lua_insert(L, -2);
        lua_pushinteger(L, 1);
        lua_pushinteger(L, 2);
        // The three arguments are self, 1 and 2. The one result, 3, stays on the stack.
        lua_call(L, 3, 1);
        benchmark::DoNotOptimize(lua_tointeger(L, -1));
        // Without this, the stack would grow by one value per iteration.
        lua_pop(L, 1);
    }
    State.SetItemsProcessed(State.iterations());
}
BENCHMARK(LuaEvent);
#endif
