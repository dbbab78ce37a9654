// Loading packages and single objects, and freeing them.

#include "KvProbe.h"
#include "KvSamplePackages.h"

using testing::Contains;
using testing::ContainsRegex;
using testing::ElementsAre;

// Checks what comes back when packages are loaded from files, what a failure or a changed class
// does to their objects, and when garbage collection frees them. Nearly every test first builds
// and saves its packages in a child process, so that this process has none of the objects in
// memory and must read them from the files. Tests of changed classes let another child overwrite
// the package of the classes, while the package of the objects keeps its old data. The loading
// process then compares values, warnings, and static lists such as UObject::GObjLoaders and
// UProbe::Read.
KV_IMPLEMENT_CLASS(UProbe)

TEST_F(FSamplePackagesTest, EveryKindOfValueComesBackAndIsSavedTheSame)
{
    RunInChildProcess([&] { MakePackages(); });

    UPackage* World = Cast<UPackage>(UObject::LoadPackage(nullptr, TEXT("World")));
    ASSERT_TRUE(World);
    UObject* First = FindObject<UObject>(World, TEXT("First"));
    UObject* Second = FindObject<UObject>(World, TEXT("Group.Second"));
    ASSERT_TRUE(First && Second);
    EXPECT_EQ(appToUtf8(First->GetClass()->GetPathName()), "Types.Thing");
    EXPECT_EQ(Field<BYTE>(First, TEXT("Color")), 2);
    EXPECT_EQ(Field<INT>(First, TEXT("Numbers"), 0), -1);
    EXPECT_EQ(Field<INT>(First, TEXT("Numbers"), 1), 0);
    EXPECT_EQ(Field<INT>(First, TEXT("Numbers"), 299), 299);
    // The whole DWORD is compared, not just the bit of bFirst. 2 is bit 1 alone, so the check
    // would also notice a neighbouring bit that came back set.
    EXPECT_EQ(Field<DWORD>(First, TEXT("bFirst")), 2u);
    EXPECT_EQ(Field<FLOAT>(First, TEXT("Ratio")), 0.1f);
    EXPECT_EQ(appToUtf8(Field<UObject*>(First, TEXT("Friend"))->GetFullName()), "Thing Types.Far");
    EXPECT_EQ(Field<UObject*>(First, TEXT("Kind")), First->GetClass());
    EXPECT_EQ(Field<FName>(First, TEXT("Label")), FName(TEXT("Some label")));
    EXPECT_EQ(Field<FString>(First, TEXT("Words")), FString(TEXT("W\u00F6rter \u0416")));
    EXPECT_EQ(Field<FPair>(First, TEXT("Pairs"), 0).Number, 0);
    EXPECT_EQ(Field<FPair>(First, TEXT("Pairs"), 1).Number, 7);
    EXPECT_EQ(Field<FPair>(First, TEXT("Pairs"), 1).Text, FString(TEXT("seven")));
    EXPECT_THAT(ItemsOf(Field<TArray<FString>>(First, TEXT("Lines"))),
                ElementsAre(FString(TEXT("one")), FString(), FString(TEXT("three"))));
    EXPECT_EQ((&Field<FLOAT>(First, TEXT("Fixed")))[2], 2.5f);
    EXPECT_EQ(Field<UObject*>(Second, TEXT("Friend")), First);
    EXPECT_EQ(Field<FString>(Second, TEXT("Words")), FString(TEXT("default")));
    EXPECT_THAT(Log.Of(NAME_Warning), ElementsAre());

    // Loads the rest of package Types: loading package World has loaded only those objects of Types to which
    // it refers.
    UPackage* Types = Cast<UPackage>(UObject::LoadPackage(nullptr, TEXT("Types")));
    for (UPackage* Loaded : {World, Types})
    {
        const std::string Name = appToUtf8(Loaded->GetName()) + ".kv";
        // Save writes to the same file name, so the original bytes must be read before it. Equal
        // bytes afterwards show that loading lost nothing that the file holds.
        const std::string Original = ReadPackage(Name);
        EXPECT_TRUE(Save(Loaded));
        EXPECT_EQ(ReadPackage(Name), Original) << Name;
    }
}

// Properties are matched by name, not by position. Row is saved with A, B and C, then replaced by
// a Row with a float C before A and no B. Thus A must be found in its new place, B has no home,
// and C has the wrong type.
TEST_F(FPackageTest, ObjectsOutliveAChangeOfTheirClass)
{
    const auto SaveClass = [&](std::initializer_list<const TCHAR*> Properties)
    {
        UClass* Class =
            DeclareClass(NewPackage(TEXT("Types")), TEXT("Row"), UObject::StaticClass(), Properties);
        EXPECT_TRUE(Save(NewPackage(TEXT("Types"))));
        return Class;
    };
    RunInChildProcess(
        [&]
        {
            UClass* Row = SaveClass({TEXT("int A"), TEXT("string B"), TEXT("int C")});
            UPackage* Table = NewPackage(TEXT("Table"));
            for (const TCHAR* Name : {TEXT("First"), TEXT("Second")})
            {
                UObject* Object = NewObject(Row, Table, Name);
                Field<INT>(Object, TEXT("A")) = 1;
                Field<FString>(Object, TEXT("B")) = TEXT("two");
                Field<INT>(Object, TEXT("C")) = 3;
            }
            EXPECT_TRUE(Save(Table));
        });
    RunInChildProcess([&] { SaveClass({TEXT("float C"), TEXT("int A")}); });

    UObject* Table = UObject::LoadPackage(nullptr, TEXT("Table"));
    ASSERT_TRUE(Table);
    for (const TCHAR* Name : {TEXT("First"), TEXT("Second")})
    {
        UObject* Object = FindObject<UObject>(Table, Name);
        ASSERT_TRUE(Object);
        EXPECT_EQ(Field<INT>(Object, TEXT("A")), 1);
        EXPECT_EQ(Field<FLOAT>(Object, TEXT("C")), 0);
    }
    // Each of the two objects gives the same four warnings. They follow the order in the file, B
    // before C, though the class now has C first. For C, 2 is the type in the file, int, and 4
    // that in the class, float; the 4 skipped bytes are the int.
    EXPECT_THAT(Log.Of(NAME_Warning),
                ElementsAre("Property B of Class Types.Row not found", "Skipping 5 bytes of type 13",
                            "Type mismatch in C of Row: file 2, class 4", "Skipping 4 bytes of type 2",
                            "Property B of Class Types.Row not found", "Skipping 5 bytes of type 13",
                            "Type mismatch in C of Row: file 2, class 4", "Skipping 4 bytes of type 2"));
}

// Values of a struct are stored without the names of its members. If these have changed, a value can be unreadable.
TEST_F(FPackageTest, ObjectsOutliveAChangeOfAStruct)
{
    // Moth must exist before the properties that use it are declared, and Finish comes after the
    // last of them. Next stands behind both values of Moth, so it comes back as 7 only if the
    // reader finds the end of a value that it can't read.
    const auto SaveClass = [&](const TCHAR* Members)
    {
        UClass* Class = DeclareClass(NewPackage(TEXT("Types")), TEXT("Lamp"), UObject::StaticClass());
        DeclareStruct(Class, TEXT("Moth"), Members);
        for (const TCHAR* Member : {TEXT("Moth One"), TEXT("array<Moth> Many"), TEXT("int Next")})
            DeclareProperty(Class, Member);
        Finish(Class);
        EXPECT_TRUE(Save(NewPackage(TEXT("Types"))));
        return Class;
    };
    RunInChildProcess(
        [&]
        {
            UClass* Lamp = SaveClass(TEXT("name Kind, float Size, int Age"));
            UObject* Object = NewObject(Lamp, NewPackage(TEXT("Table")), TEXT("Light"));
            const auto Set = [&](const TCHAR* Name, const TCHAR* Value)
            {
                const UProperty* Property = FindField(Lamp, Name);
                EXPECT_TRUE(
                    Property->ImportText(Value, reinterpret_cast<BYTE*>(Object) + Property->Offset, 0));
            };
            Set(TEXT("One"), TEXT("(Kind=Hawk,Size=2.5,Age=3)"));
            Set(TEXT("Many"), TEXT("((Kind=Hawk,Size=2.5,Age=3),(Kind=Owlet,Size=1.5,Age=4),(Age=5))"));
            Set(TEXT("Next"), TEXT("7"));
            EXPECT_TRUE(Save(NewPackage(TEXT("Table"))));
        });

    // In the first case the members in the file still come first and in the same order, so One
    // keeps all three. In the others the first member is no longer Kind, and One loses everything,
    // even members whose name and type still exist. An empty text stands for a One with nothing
    // set, and () for an empty array. Many comes back empty in all four cases.
    const struct
    {
        const TCHAR* Members;
        const char *One, *Many;
    } Changes[] = {
        {TEXT("name Kind, float Size, int Age, int Legs"), "(Kind=Hawk,Size=2.5,Age=3)", "()"},
        {TEXT("float Size, name Kind, int Age"), "", "()"},
        {TEXT("string Label, name Kind, float Size, int Age"), "", "()"},
        {TEXT("object Friend, name Kind, float Size, int Age"), "", "()"},
    };
    for (const auto& Change : Changes)
    {
        SCOPED_TRACE(appToUtf8(Change.Members));
        RunInChildProcess([&] { SaveClass(Change.Members); });
        // Each case needs a process of its own: once loaded, the Types of one case would stay in
        // memory for the next. A failing ASSERT_TRUE leaves only the lambda, and a crash on
        // unreadable data shows up as a status other than 0.
        EXPECT_EQ(GetWaitStatus(
                      [&]
                      {
                          UObject::LoadPackage(nullptr, TEXT("Table"));
                          UObject* Object = FindObject<UObject>(nullptr, TEXT("Table.Light"));
                          ASSERT_TRUE(Object);
                          const auto Get = [&](const TCHAR* Name)
                          {
                              FString Text;
                              BYTE* Data = reinterpret_cast<BYTE*>(Object);
                              const UProperty* Property = FindField(Object->GetClass(), Name);
                              Property->ExportTextItem(Text, Data + Property->Offset, nullptr, 0);
                              return appToUtf8(*Text);
                          };
                          EXPECT_EQ(Get(TEXT("One")), Change.One);
                          EXPECT_EQ(Get(TEXT("Many")), Change.Many);
                          EXPECT_EQ(Get(TEXT("Next")), "7");
                      }),
                  0);
    }
}

// A saved game contains the states in which its monsters were.
TEST_F(FPackageTest, ObjectsWhoseStateIsGoneBeginAnew)
{
    // StateName is the state of Wolf that the two versions of Types name differently. Owl has a
    // Hunting in both, so after the change a state of that name still exists, but in a class to
    // which no saved object belongs.
    const auto SaveClasses = [&](const TCHAR* StateName)
    {
        UPackage* Types = NewPackage(TEXT("Types"));
        UClass* Wolf = DeclareClass(Types, TEXT("Wolf"), UObject::StaticClass(),
                                    {TEXT("int Age"), TEXT("name InitialState")});
        UClass* Owl = DeclareClass(Types, TEXT("Owl"), UObject::StaticClass());
        // Waiting is the auto state, in which an object begins unless its InitialState names
        // another. The first element spells out std::tuple, which gives the list its type; the
        // others are braces converted to it.
        for (const auto& [Class, Name, Flags] : {std::tuple(Wolf, TEXT("Waiting"), DWORD(STATE_Auto)),
                                                 {Wolf, TEXT("Guarding"), 0},
                                                 {Wolf, StateName, 0},
                                                 {Owl, TEXT("Hunting"), 0}})
            FinishState(DeclareState(Class, Name, Flags),
                        KvCode::Label(FName(TEXT("Begin"))) + KvCode::Stop());
        EXPECT_TRUE(Save(Types));
        return Wolf;
    };
    RunInChildProcess(
        [&]
        {
            UClass* Wolf = SaveClasses(TEXT("Hunting"));
            UPackage* Table = NewPackage(TEXT("Table"));
            UObject* Running = NewObject(Wolf, Table, TEXT("Running"));
            UObject* Waiting =
                NewObject(Wolf, Table, TEXT("Waiting")); // for an event, without running state code
            UObject* Stateless = NewObject(Wolf, Table, TEXT("Stateless"));
            UObject* Guard = NewObject(Wolf, Table, TEXT("Guard"));
            Field<FName>(Guard, TEXT("InitialState")) = TEXT("Guarding"); // as set in the level editor
            for (UObject* Object : {Running, Waiting, Stateless, Guard})
                Object->InitExecution();
            for (UObject* Object : {Running, Waiting, Guard})
                EXPECT_EQ(Object->GotoState(TEXT("Hunting")), GOTOSTATE_Success);
            EXPECT_TRUE(Running->GotoLabel(NAME_Begin));
            Field<INT>(Running, TEXT("Age")) = 7;
            EXPECT_TRUE(Save(Table));
        });
    RunInChildProcess([&] { SaveClasses(TEXT("Chasing")); });

    // Loading Table alone would bring in only what it refers to. With all of Types in memory,
    // Owl's Hunting is there to be found, and a search by name alone would pick the state of the
    // wrong class.
    UObject::LoadPackage(nullptr, TEXT("Types"));
    ASSERT_TRUE(UObject::LoadPackage(nullptr, TEXT("Table")));
    for (const auto& [Name, State] : {std::pair(TEXT("Table.Running"), "Types.Wolf.Waiting"),
                                      {TEXT("Table.Waiting"), "Types.Wolf.Waiting"},
                                      {TEXT("Table.Guard"), "Types.Wolf.Guarding"}})
    {
        SCOPED_TRACE(appToUtf8(Name));
        UObject* Object = FindObject<UObject>(nullptr, Name);
        ASSERT_TRUE(Object);
        const FStateFrame* Frame = Object->GetStateFrame();
        EXPECT_EQ(appToUtf8(Frame->StateNode->GetPathName()), State);
        EXPECT_EQ(Frame->Node, Frame->StateNode);
        // Code points to the first byte of the script, so the state runs from its start, even for
        // Waiting, which was saved without running code.
        EXPECT_EQ(Frame->Code, Frame->Node->Script.GetData());
    }
    EXPECT_EQ(Field<INT>(FindObject<UObject>(nullptr, TEXT("Table.Running")), TEXT("Age")), 7);
    UObject* Stateless = FindObject<UObject>(nullptr, TEXT("Table.Stateless"));
    // An object in no state has its class as state node. It must not be pushed into Waiting just
    // because that is the auto state.
    EXPECT_EQ(Stateless->GetStateFrame()->StateNode, Stateless->GetClass());
}

// An update of a game can add events to its classes. Objects of old saved games and classes of old mods have them, too.
TEST_F(FPackageTest, ObjectsHandleTheEventsThatTheirClassGotLater)
{
    // Each event becomes a function that only returns, since it matters just whether the class has
    // one. Sleeping ignores Bump in both versions, though at first Wolf has no such function.
    const auto SaveWolf = [&](std::initializer_list<const TCHAR*> Events)
    {
        UClass* Wolf = DeclareClass(NewPackage(TEXT("Types")), TEXT("Wolf"), UObject::StaticClass());
        for (const TCHAR* Event : Events)
            FFunctionBuilder(Wolf, *FString::Printf(TEXT("void %s()"), Event)).Finish(KvCode::Return());
        FinishState(DeclareState(Wolf, TEXT("Sleeping"), 0), KvCode::Stop(), {NAME_Bump});
        EXPECT_TRUE(Save(NewPackage(TEXT("Types"))));
        return Wolf;
    };
    RunInChildProcess(
        [&]
        {
            UClass* Wolf = SaveWolf({TEXT("Touch")});
            // Mod is saved once and not again, so the file of Cub dates from when Wolf had only
            // Touch. Cub must learn of Timer from the newer Wolf when both are loaded.
            UClass* Cub = DeclareClass(NewPackage(TEXT("Mod")), TEXT("Cub"), Wolf);
            EXPECT_TRUE(Save(NewPackage(TEXT("Mod"))));
            for (UClass* Class : {Wolf, Cub})
            {
                UObject* Object = NewObject(Class, NewPackage(TEXT("Table")), Class->GetName());
                Object->InitExecution();
                EXPECT_EQ(Object->GotoState(TEXT("Sleeping")), GOTOSTATE_Success);
                // The 1 is a QWORD because shifting an int can't reach the bits beyond 31 of a
                // 64-bit mask.
                Object->GetStateFrame()->ProbeMask &=
                    ~(QWORD(1) << (NAME_Touch - PROBE_First)); // as Disable does
            }
            EXPECT_TRUE(Save(NewPackage(TEXT("Table"))));
        });
    RunInChildProcess([&] { SaveWolf({TEXT("Touch"), TEXT("Timer"), TEXT("Bump")}); });

    ASSERT_TRUE(UObject::LoadPackage(nullptr, TEXT("Table")));
    for (const TCHAR* Name : {TEXT("Table.Wolf"), TEXT("Table.Cub")})
    {
        SCOPED_TRACE(appToUtf8(Name));
        UObject* Object = FindObject<UObject>(nullptr, Name);
        ASSERT_TRUE(Object);
        EXPECT_TRUE(Object->IsProbing(NAME_Timer));
        EXPECT_FALSE(Object->IsProbing(NAME_Touch));   // disabled
        EXPECT_FALSE(Object->IsProbing(NAME_Bump));    // ignored by the state
        EXPECT_FALSE(Object->IsProbing(NAME_Falling)); // without a function
        // GotoState reports NotFound for None, but it still leaves Sleeping. Touch and Bump are
        // then handled again, so disabling an event and ignoring it both end with the state.
        EXPECT_EQ(Object->GotoState(NAME_None), GOTOSTATE_NotFound);
        EXPECT_TRUE(Object->IsProbing(NAME_Timer) && Object->IsProbing(NAME_Touch) &&
                    Object->IsProbing(NAME_Bump));
    }
}

// Friend is a link from an object that can be loaded, Grey, to one that can't, Brown. Grey must
// come back with an empty link instead of failing along with it.
TEST_F(FPackageTest, ObjectsWhoseClassIsAbstractNowAreLeftOut)
{
    const auto SaveClasses = [&](DWORD Flags)
    {
        UPackage* Types = NewPackage(TEXT("Types"));
        UClass* Wolf = DeclareClass(Types, TEXT("Wolf"), UObject::StaticClass(), {TEXT("Object Friend")});
        DeclareClass(Types, TEXT("Owl"), UObject::StaticClass())->ClassFlags |= Flags;
        EXPECT_TRUE(Save(Types));
        return Wolf;
    };
    RunInChildProcess(
        [&]
        {
            UClass* Wolf = SaveClasses(0);
            UPackage* Table = NewPackage(TEXT("Table"));
            UObject* Owl = NewObject(FindObject<UClass>(Wolf->GetOuter(), TEXT("Owl")), Table, TEXT("Brown"));
            Field<UObject*>(NewObject(Wolf, Table, TEXT("Grey")), TEXT("Friend")) = Owl;
            EXPECT_TRUE(Save(Table));
        });
    RunInChildProcess([&] { SaveClasses(CLASS_Abstract); });

    ASSERT_TRUE(UObject::LoadPackage(nullptr, TEXT("Table")));
    EXPECT_FALSE(FindObject<UObject>(nullptr, TEXT("Table.Brown")));
    UObject* Wolf = FindObject<UObject>(nullptr, TEXT("Table.Grey"));
    ASSERT_TRUE(Wolf);
    EXPECT_FALSE(Field<UObject*>(Wolf, TEXT("Friend")));
    EXPECT_THAT(Log.Of(NAME_Warning), Contains(testing::HasSubstr("Abstract")));
}

// ---- Loading and freeing objects ---------------------------------------------------------------------------

TEST_F(FProbeTest, ObjectsAreReadInTheOrderOfTheirFiles)
{
    RunInChildProcess(
        [&]
        {
            UPackage* Far = NewPackage(TEXT("Far"));
            UPackage* Near = NewPackage(TEXT("Near"));
            // The last argument of NewProbe is the object to which the new one refers. This makes
            // two chains: NearC to FarA to FarB, and NearB to NearD to NearA. NearD must exist
            // before NearB can find it.
            UObject* FarA = NewProbe(Far, TEXT("FarA"), NewProbe(Far, TEXT("FarB")));
            NewProbe(Near, TEXT("NearD"), NewProbe(Near, TEXT("NearA")));
            NewProbe(Near, TEXT("NearC"), FarA);
            NewProbe(Near, TEXT("NearB"), FindObject<UObject>(Near, TEXT("NearD")));
            EXPECT_TRUE(Save(Far));
            EXPECT_TRUE(Save(Near));
        });
    UProbe::Read.clear();
    ASSERT_TRUE(Load(TEXT("Near.NearC")));
    EXPECT_THAT(UProbe::Read, ElementsAre("NearC", "FarA", "FarB"));

    UProbe::Read.clear();
    UObject::LoadPackage(nullptr, TEXT("Near"));
    // NearC is in memory already and isn't read a second time. The rest follows its order in the
    // file, where NearA stands before NearD, which refers to it, and NearD before NearB.
    EXPECT_THAT(UProbe::Read, ElementsAre("NearA", "NearD", "NearB")) << "those used most stand first";
}

TEST_F(FProbeTest, NamesLeadThroughPackagesAndGroups)
{
    RunInChildProcess(
        [&]
        {
            UPackage* World = NewPackage(TEXT("World"));
            for (UObject* Outer : {World, NewPackage(TEXT("World.Group")), NewPackage(TEXT("World.Zone"))})
                NewProbe(Outer, TEXT("Inner"));
            NewProbe(NewPackage(TEXT("World.Zone")), TEXT("Only"));
            EXPECT_TRUE(Save(World));
            UPackage* Share = NewPackage(TEXT("KalvexShare"));
            NewProbe(Share, TEXT("Moved"));
            EXPECT_TRUE(Save(Share));
            // KalvexI is saved without any objects, so Moved can only come from KalvexShare.
            EXPECT_TRUE(Save(NewPackage(TEXT("KalvexI"))));
        });
    for (const TCHAR* Path : {TEXT("World.Inner"), TEXT("World.Group.Inner"), TEXT("World.Zone.Inner")})
    {
        const UProbe* Inner = Load(Path);
        ASSERT_TRUE(Inner);
        EXPECT_EQ(FString(Inner->GetPathName()), FString(Path));
        // LOAD_InMemoryOnly finds the object just loaded, so this line must follow the first Load.
        // The path in capitals gives the same object, as names don't depend on case.
        EXPECT_EQ(Load(*FString(Path).Caps(), LOAD_InMemoryOnly), Inner);
    }
    EXPECT_EQ(appToUtf8(Load(TEXT("World.Only"))->GetPathName()), "World.Zone.Only")
        << "the group may be left out";

    const UProbe* Moved = Load(TEXT("KalvexI.Moved"));
    ASSERT_TRUE(Moved);
    EXPECT_EQ(appToUtf8(Moved->GetPathName()), "KalvexShare.Moved");
    EXPECT_FALSE(Load(TEXT("KalvexI.Moved"), LOAD_NoRemap | LOAD_NoWarnDevice));

    // LOAD_CheckOnly returns a marker value instead of the object.
    EXPECT_EQ(UObject::StaticLoadObject(UPackage::StaticClass(), nullptr, TEXT("World.Group"), nullptr,
                                        LOAD_CheckOnly),
              FOUND_OBJECT);
    // Core.Object exists, but it isn't a Probe. The class given first is the base that the result
    // must have, and a class outside of it gives null. The next call succeeds since a Probe is an
    // Object.
    EXPECT_FALSE(UObject::StaticLoadClass(UProbe::StaticClass(), nullptr, TEXT("Core.Object")));
    EXPECT_TRUE(UObject::StaticLoadClass(UObject::StaticClass(), nullptr, TEXT("PackageTest.Probe")));
}

TEST_F(FProbeTest, TheCallerDecidesWhatAFailureDoes)
{
    const auto TryLoad = [&](DWORD Flags)
    {
        Log.Lines.clear();
        Warn.Lines.clear();
        std::string Result;
        try
        {
            UObject::StaticLoadObject(UProbe::StaticClass(), nullptr, TEXT("PackageTest.Nobody"), nullptr,
                                      Flags);
        }
        catch (const TCHAR* Text)
        {
            Result = "thrown ";
        }
        catch (const FFatalError&)
        {
            Result = "fatal ";
        }
        return Result + (Log.Of(NAME_Warning).empty() ? "" : "logged ") +
               (Warn.Lines.empty() ? "" : "shown ");
    };
    EXPECT_EQ(TryLoad(LOAD_None), "logged shown ");
    EXPECT_EQ(TryLoad(LOAD_NoWarnDevice), "logged ");
    EXPECT_EQ(TryLoad(LOAD_NoWarnDevice | LOAD_NoLogLine), "");
    EXPECT_EQ(TryLoad(LOAD_ThrowText | LOAD_NoLogLine), "thrown ");
    EXPECT_EQ(TryLoad(LOAD_Fatal), "fatal logged ");
    // GIsStrict makes the failure fatal even without LOAD_Fatal, and it is logged in spite of
    // LOAD_NoLogLine. It is set last because the calls above expect results without it.
    GIsStrict = 1;
    EXPECT_EQ(TryLoad(LOAD_NoLogLine | LOAD_NoWarnDevice), "fatal logged ");
}

TEST_F(FProbeTest, LazyDataWaitsForItsUseOrItsReadersEnd)
{
    RunInChildProcess(
        [&]
        {
            UPackage* World = NewPackage(TEXT("World"));
            for (const TCHAR* Name : {TEXT("A"), TEXT("B")})
                for (const BYTE Byte : {1, 2, 3})
                {
                    UProbe* Probe = FindObject<UProbe>(World, Name);
                    (Probe ? Probe : NewProbe(World, Name))->Data.AddItem(Byte);
                }
            EXPECT_TRUE(Save(World));
        });
    // Must be set before the load: then Data stays in the file and has no items until Load is
    // called on it.
    GLazyLoad = 1;
    UProbe* A = Load(TEXT("World.A"));
    UProbe* B = Load(TEXT("World.B"));
    ASSERT_TRUE(A && B);
    EXPECT_EQ(A->Data.Num(), 0);
    A->Data.Load();
    EXPECT_THAT(ItemsOf(A->Data), ElementsAre(1, 2, 3));

    // B's data has not been used yet. It must be read before the reader of World goes, as
    // afterwards it could no longer be fetched through that reader.
    UObject::ResetLoaders(A->GetOuter(), 0, 1);
    EXPECT_THAT(ItemsOf(B->Data), ElementsAre(1, 2, 3));
    EXPECT_FALSE(A->GetLinker());
    EXPECT_EQ(UObject::GObjLoaders.Num(), 1) << "that of PackageTest stays";
}

TEST_F(FProbeTest, APackageGoesWithItsLastObject)
{
    RunInChildProcess(
        [&]
        {
            NewProbe(NewPackage(TEXT("World")), TEXT("A"));
            EXPECT_TRUE(Save(NewPackage(TEXT("World"))));
        });
    UProbe* A = Load(TEXT("World.A"));
    // The root set is the only thing that keeps A, and A keeps its package and the reader of it.
    A->AddToRoot();
    UObject::CollectGarbage(RF_Native);
    EXPECT_EQ(UObject::GObjLoaders.Num(), 2) << "of World, and of PackageTest that it refers to";
    A->RemoveFromRoot();
    // A points to a freed object from here on, so the checks go by count and name, and the last
    // one loads the object anew.
    UObject::CollectGarbage(RF_Native);
    EXPECT_EQ(UObject::GObjLoaders.Num(), 0);
    EXPECT_FALSE(FindObject<UPackage>(nullptr, TEXT("World")));
    EXPECT_TRUE(Load(TEXT("World.A")));
}

TEST_F(FSamplePackagesTest, CollectingFreesLoadedClassesWithTheirObjectsAndReaders)
{
    RunInChildProcess([&] { MakePackages(); });
    GSys->AddToRoot(); // keeps GSys from being collected: it contains the search paths of packages
    const INT OldLoaders = UObject::GObjLoaders.Num();
    for (INT Times = 0; Times < 2; Times++)
    {
        ASSERT_TRUE(UObject::LoadPackage(nullptr, TEXT("World")));
        FTestLog Answer;
        UObject::StaticExec(TEXT("OBJ LINKERS"), Answer);
        // The dots around the bracketed parts match any character, which saves escaping the
        // brackets. The three exports are First, Group and Second; World itself isn't one.
        EXPECT_THAT(Answer.Of(NAME_Log),
                    Contains(ContainsRegex("^World.kv .Package World.: Names=[0-9]+ .0K/0K. Imports=[0-9]+ "
                                           ".0K. Exports=3 .0K. Gen=1 Lazy=0$")));
        UObject::CollectGarbage(RF_Native);
        EXPECT_EQ(UObject::StaticFindObject(nullptr, nullptr, TEXT("Types")), nullptr);
        EXPECT_EQ(UObject::GObjLoaders.Num(), OldLoaders);
    }
}

// ---- Native classes ----------------------------------------------------------------------------------------

class KV_EXPORT KV_RECORD UCounter : public UObject
{
    KV_OBJECT_CLASS(UCounter, UObject, 0)
public:
    INT Count;
    // Count and Ratio take 4 and 8 bytes behind the 40 of UObject, which makes 52. A package that
    // knows only Count gives 40 + 4 = 44.
    FLOAT Ratio[2];
};
KV_IMPLEMENT_CLASS(UCounter)

TEST_F(FProbeTest, AClassFromAFileHasRoomForItsNativeCode)
{
    const auto SaveClass = [&](std::initializer_list<const TCHAR*> Properties)
    {
        RunInChildProcess(
            [&]
            {
                UPackage* Native = NewPackage(TEXT("PackageTest"));
                // Renaming the native class frees the name Counter, so that a class with just the
                // given properties can take its place in the saved file.
                UCounter::StaticClass()->Rename(TEXT("Replaced"));
                DeclareClass(Native, TEXT("Counter"), UObject::StaticClass(), Properties);
                EXPECT_TRUE(Save(Native));
            });
    };
    SaveClass({TEXT("int Count")});
    // This runs in a child, since a fatal error can leave a half-loaded package behind, which the
    // second load below would find.
    RunInChildProcess(
        [&]
        {
            EXPECT_EQ(Fatal([] { UObject::LoadPackage(nullptr, TEXT("PackageTest")); }),
                      "Class PackageTest.Counter has 44 bytes in its package, but native code needs 52");
        });

    SaveClass({TEXT("int Count"), TEXT("float Ratio[2]")});
    ASSERT_TRUE(UObject::LoadPackage(nullptr, TEXT("PackageTest")));
    EXPECT_TRUE(UCounter::StaticClass()->GetLinker());
    UCounter* Counter = new (Package) UCounter;
    // The native code writes at the offset known to the compiler, and Field reads at the offset of
    // the loaded property. Both must be the same place, or script and native code would see
    // different values.
    Counter->Ratio[1] = 0.5f;
    EXPECT_EQ(Field<FLOAT>(Counter, TEXT("Ratio"), 1), 0.5f);
}

TEST_F(FPackageTest, ClassesBelowAnAbstractNativeOneAreAbstract)
{
    RunInChildProcess(
        [&]
        {
            UPackage* Types = NewPackage(TEXT("Types"));
            DeclareClass(Types, TEXT("Maker"), UFactory::StaticClass())->ClassFlags &= ~CLASS_Abstract;
            DeclareClass(Types, TEXT("Tool"), UCommandlet::StaticClass())->ClassFlags &= ~CLASS_Abstract;
            EXPECT_TRUE(Save(Types));
        });
    ASSERT_TRUE(UObject::LoadPackage(nullptr, TEXT("Types")));
    const auto Make = [&](const TCHAR* Name)
    {
        return UObject::StaticConstructObject(FindObject<UClass>(nullptr, Name), Package, NAME_None, 0,
                                              nullptr, GLog);
    };
    EXPECT_FALSE(Make(TEXT("Types.Maker"))); // fails: Maker's native base class Factory has no constructor
    EXPECT_TRUE(Make(TEXT("Types.Tool")));
}

TEST_F(FPackageTest, AFunctionOutsideOfAnyClassIsRefused)
{
    RunInChildProcess(
        []
        {
            UPackage* Types = NewPackage(TEXT("Types"));
            // The outers of Stray are Loose and the package, with no class among them, so the
            // loader can't find an owner for the function.
            UState* State = new (Types, TEXT("Loose"), RF_Public | RF_KeepUnref) UState(nullptr);
            UFunction* Function = new (State, TEXT("Stray"), RF_Public | RF_KeepUnref) UFunction(nullptr);
            State->FriendlyName = Function->FriendlyName = FName(TEXT("Stray"));
            Function->FunctionFlags = FUNC_Native;
            Function->iNative = 130;
            EXPECT_TRUE(Save(Types));
        });
    EXPECT_THAT(Fatal([] { UObject::LoadPackage(nullptr, TEXT("Types")); }),
                testing::EndsWith("belongs to no class"));
}

// Native members of script classes become transient when loaded. If they stayed native, copying an object
// wouldn't copy its strings, and the garbage collector would miss its references. Files contain neither kind,
// so the other members of a struct are found in their place.
TEST_F(FPackageTest, MembersOfScriptBelongToScript)
{
    RunInChildProcess(
        []
        {
            UPackage* Types = NewPackage(TEXT("Types"));
            // Cache is native and isn't stored, so Count is the first member of Part in the file
            // but the second in memory.
            DeclareStruct(DeclareClass(Types, TEXT("Owner"), UObject::StaticClass()), TEXT("Part"),
                          TEXT("native int Cache, int Count"));
            UClass* Thing =
                DeclareClass(Types, TEXT("Thing"), UObject::StaticClass(),
                             {TEXT("native string Text"), TEXT("array<string> Texts"), TEXT("Part Part")});
            CastChecked<UArrayProperty>(FindField(Thing, TEXT("Texts")))->Inner->PropertyFlags = PROP_Native;
            UObject* Object =
                UObject::StaticConstructObject(Thing, Types, TEXT("A"), RF_Public | RF_KeepUnref);
            (&Field<INT>(Object, TEXT("Part")))[1] = 5;
            EXPECT_TRUE(Save(Types));
        });
    UObject::LoadPackage(nullptr, TEXT("Types"));
    UClass* Thing = FindObject<UClass>(nullptr, TEXT("Types.Thing"));
    ASSERT_TRUE(Thing);
    const UProperty* Texts = FindField(Thing, TEXT("Texts"));
    for (const UProperty* Property :
         {FindField(Thing, TEXT("Text")), static_cast<const UArrayProperty*>(Texts)->Inner})
        EXPECT_EQ(Property->PropertyFlags, PROP_Transient | PROP_NeedsDestruction);
    // Index 1 is Count. If the loader didn't allow for Cache, the 5 would be read into index 0.
    EXPECT_EQ((&Field<INT>(FindObject<UObject>(nullptr, TEXT("Types.A")), TEXT("Part")))[1], 5);
}
