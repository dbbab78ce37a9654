// Importing files as objects, and exporting objects to files.

#include "KvHostedFixture.h"

using testing::ElementsAre;
using testing::IsEmpty;

// Runs small factories and exporters, made for these tests, through the conversion of files to
// objects and back. An import goes from Import through UFactory::StaticImportObject to a factory,
// and for a picture read from a file on to ImportPostProcess. FactoryCreateBinary and
// ImportPostProcess each add a line here, which shows the tests who ran, in which order and with
// which settings. Import empties the list first, so it describes the latest import alone. In the
// other direction, UExporter picks an exporter by object class and file type and lets it write to
// an output device or a file.
static std::vector<std::string> Journal; // the calls that factories received

class KV_EXPORT KV_RECORD UPicture : public UObject
{
    KV_OBJECT_CLASS(UPicture, UObject, 0)
public:
    TArray<BYTE> Pixels;
    void ImportPostProcess(const TCHAR* Filename, const TCHAR* Parms) override
    {
        Journal.push_back("post " + appToUtf8(Filename) + " " + appToUtf8(Parms));
    }
};
KV_IMPLEMENT_CLASS(UPicture)

class KV_EXPORT KV_RECORD UPictureFactory : public UFactory
{
    KV_OBJECT_CLASS(UPictureFactory, UFactory, 0)
public:
    INT Depth;

    void StaticConstructor()
    {
        // Registering Depth as a property is what lets the import parameter "Depth=24" reach this
        // member. Without a parameter, the default of 8 set below applies.
        new (GetClass(), TEXT("Depth"), RF_Public) UIntProperty(CPP_PROPERTY(Depth), TEXT(""), 0);
        SupportedClass = UPicture::StaticClass();
        Depth = 8;
    }
    UObject* FactoryCreateBinary(UClass* Class, UObject* InParent, FName Name, DWORD Flags, UObject* Context,
                                 const TCHAR* Type, const BYTE*& Buffer, const BYTE* BufferEnd,
                                 FFeedbackContext* Warn) override
    {
        Journal.push_back(std::to_string(AutoPriority) + " " + std::to_string(Depth) + " " + appToUtf8(Type));
        // For an empty file the factory declines by returning null. The import then turns to the
        // next factory, so a single import of Empty.pix visits one candidate after another.
        if (Buffer == BufferEnd)
            return nullptr;
        UPicture* Picture = new (InParent, Name, Flags) UPicture;
        // Buffer is a reference, so the caller's pointer has moved to BufferEnd afterwards. The
        // byte at BufferEnd isn't part of the data: "abc" gives exactly 3 pixels.
        for (; Buffer < BufferEnd; Buffer++)
            Picture->Pixels.AddItem(*Buffer);
        return Picture;
    }
};
KV_IMPLEMENT_CLASS(UPictureFactory)

class KV_EXPORT KV_RECORD UNewPictureFactory : public UPictureFactory
{
    KV_OBJECT_CLASS(UNewPictureFactory, UPictureFactory, 0)
public:
    // Marks a factory that makes objects without a file. Although it inherits FactoryCreateBinary,
    // it isn't asked to read files: the journal for Empty.pix has a single line with priority 0,
    // that of UPictureFactory.
    void StaticConstructor() { bCreateNew = 1; }
    UObject* FactoryCreateNew(UClass* Class, UObject* InParent, FName Name, DWORD Flags, UObject* Context,
                              FFeedbackContext* Warn) override
    {
        return new (InParent, Name, Flags) UPicture;
    }
};
KV_IMPLEMENT_CLASS(UNewPictureFactory)

class KV_EXPORT KV_RECORD UPictureExporter : public UExporter
{
    KV_OBJECT_CLASS(UPictureExporter, UExporter, 0)
public:
    void StaticConstructor()
    {
        SupportedClass = UPicture::StaticClass();
        // The tests ask for "pix" in small letters, so the lookup has to ignore case.
        Formats.AddItem(TEXT("PIX"));
    }
    UBOOL ExportBinary(UObject* Object, const TCHAR* Type, FArchive& Ar, FFeedbackContext* Warn) override
    {
        // The cast isn't checked. It relies on SupportedClass, which makes FindExporter choose
        // this exporter for pictures.
        TArray<BYTE>& Pixels = static_cast<UPicture*>(Object)->Pixels;
        Ar.Serialize(Pixels.GetData(), Pixels.Num());
        return 1;
    }
};
KV_IMPLEMENT_CLASS(UPictureExporter)

class KV_EXPORT KV_RECORD UAnyTextExporter : public UExporter
{
    KV_OBJECT_CLASS(UAnyTextExporter, UExporter, 0)
public:
    void StaticConstructor()
    {
        SupportedClass = UTextBuffer::StaticClass();
        // The asterisk stands for any file type, but SupportedClass still applies: a text buffer
        // finds this exporter for "pix" and "txt", a picture doesn't find it for "txt".
        Formats.AddItem(TEXT("*"));
        bText = 1;
    }
    UBOOL ExportText(UObject* Object, const TCHAR* Type, FOutputDevice& Out, FFeedbackContext* Warn) override
    {
        Out.Logf(TEXT("%s%s"), appSpc(TextIndent), *static_cast<UTextBuffer*>(Object)->Text);
        return 1;
    }
};
KV_IMPLEMENT_CLASS(UAnyTextExporter)

// A class whose objects contain two subobjects, which are exported with them
class KV_EXPORT KV_RECORD UMachine : public UObject
{
    KV_OBJECT_CLASS(UMachine, UObject, 0)
public:
    UMachine* Engine;
    UMachine* Spare;

    void StaticConstructor()
    {
        // Spare is registered before Engine, yet exports list Engine first. The expected texts
        // below depend on this order.
        new (GetClass(), TEXT("Spare"), RF_Public)
            UObjectProperty(CPP_PROPERTY(Spare), TEXT(""), PROP_ExportObject, StaticClass());
        new (GetClass(), TEXT("Engine"), RF_Public)
            UObjectProperty(CPP_PROPERTY(Engine), TEXT(""), PROP_ExportObject, StaticClass());
    }
};
KV_IMPLEMENT_CLASS(UMachine)

class KV_EXPORT KV_RECORD UMachineExporter : public UExporter
{
    KV_OBJECT_CLASS(UMachineExporter, UExporter, 0)
public:
    void StaticConstructor()
    {
        SupportedClass = UMachine::StaticClass();
        Formats.AddItem(TEXT("T3D"));
        bText = 1;
    }
    UBOOL ExportText(UObject* Object, const TCHAR* Type, FOutputDevice& Out, FFeedbackContext* Warn) override
    {
        // No line break follows the name, so the heading of a nested object comes directly after
        // that of its owner, as in "<Car><Engine>".
        Out.Logf(TEXT("<%s>"), Object->GetName());
        BYTE* Data = reinterpret_cast<BYTE*>(Object);
        // A property with PROP_ExportObject has its object exported ahead of the property's own
        // line, unless that object is already written. This call can therefore lead back into
        // ExportText for a nested machine, whose lines are indented one space further.
        UObject::ExportProperties(Out, Object->GetClass(), Data, TextIndent, nullptr, nullptr);
        return 1;
    }
};
KV_IMPLEMENT_CLASS(UMachineExporter)

class FFactoryTest : public FHostedTest
{
protected:
    FFactoryTest() { GIsStarted = 0; } // turns localisation off: messages then show their keys

    template<class T>
    T* Import(const TCHAR* Filename, UFactory* Factory = nullptr, const TCHAR* Parms = TEXT(""))
    {
        Journal.clear();
        return static_cast<T*>(UFactory::StaticImportObject(
            T::StaticClass(), Package, TEXT("Result"), RF_Public, Filename, nullptr, Factory, Parms, GWarn));
    }
    // Counts the objects of Class and its subclasses. Default objects aren't among them, so the
    // result for UFactory can be 0 although each factory class has one.
    static INT CountOf(UClass* Class)
    {
        INT Count = 0;
        for (FObjectCursor It(Class); It; ++It)
            Count++;
        return Count;
    }
};

TEST_F(FFactoryTest, ATextFileBecomesATextBuffer)
{
    WriteFile("Read.me.txt", "Line 1\r\nLine 2");
    UTextBuffer* Buffer = Import<UTextBuffer>(TEXT("Read.me.txt"));
    ASSERT_TRUE(Buffer);
    EXPECT_EQ(appToUtf8(*Buffer->Text), "Line 1\r\nLine 2");
    EXPECT_EQ(appToUtf8(Buffer->GetFullName()), "TextBuffer TestPackage.Result");
    EXPECT_EQ(Buffer->GetFlags() & RF_Public, DWORD(RF_Public));
    EXPECT_THAT(Log.Of(NAME_Log),
                ElementsAre("FactoryCreateText: TextBuffer with TextBufferFactory (0 1 Read.me.txt)"));
    EXPECT_EQ(CountOf(UFactory::StaticClass()), 0);

    EXPECT_EQ(Import<UTextBuffer>(TEXT("Missing.txt")), nullptr);
    // For a text buffer, an empty filename is reported like a missing file. For a picture it
    // succeeds, because UNewPictureFactory can create one without a file.
    EXPECT_EQ(Import<UTextBuffer>(TEXT("")), nullptr);
    EXPECT_THAT(Warn.Take(), ElementsAre("NoFindImport", "NoFindImport"));

    // Such a file doesn't fit into memory.
    std::filesystem::resize_file("Read.me.txt", 1500 << 20);
    // 1500 << 20 is 1,572,864,000, which still fits into an int and is well above the limit of 512
    // MB that the message names.
    EXPECT_EQ(Import<UTextBuffer>(TEXT("Read.me.txt")), nullptr);
    EXPECT_THAT(Warn.Take(), ElementsAre("Read.me.txt is larger than 512 MB"));
}

TEST_F(FFactoryTest, FactoriesAreTriedByPriorityUntilOneMakesTheObject)
{
    WriteFile("Empty.pix", "");
    WriteFile("Three.pix", "abc");
    UClass* Last = nullptr;
    for (const INT Priority : {5, 3, 12, 1, -1, 9, 3, 7, 2, 10, 4, -2})
    {
        Last = new (Package) UClass(UPictureFactory::StaticClass());
        // The priority is set on the default object of the new class, from which the factories
        // made for an import take it. The list is out of order and has 3 twice, so it tests both
        // the sorting and equal priorities.
        static_cast<UFactory*>(Last->GetDefaultObject())->AutoPriority = Priority;
    }
    EXPECT_EQ(Import<UPicture>(TEXT("Empty.pix")), nullptr);
    // Lower numbers come first. The leading 0 belongs to UPictureFactory itself, and the classes
    // with -1 and -2 are left out, because negative priorities exclude a factory from the
    // automatic search.
    EXPECT_THAT(Journal, ElementsAre("0 8 pix", "1 8 pix", "2 8 pix", "3 8 pix", "3 8 pix", "4 8 pix",
                                     "5 8 pix", "7 8 pix", "9 8 pix", "10 8 pix", "12 8 pix"));
    UPicture* Picture = Import<UPicture>(TEXT("Three.pix"), nullptr, TEXT("Depth=24"));
    ASSERT_TRUE(Picture);
    EXPECT_EQ(Picture->Pixels.Num(), 3);
    // The first factory succeeds, so the remaining ones aren't tried. The new picture then
    // receives the same filename and parameters.
    EXPECT_THAT(Journal, ElementsAre("0 24 pix", "post Three.pix Depth=24"));

    // Last is the class with priority -2. A factory that the caller passes is used in spite of its
    // negative priority, and it outlives the import, which is why the count below is 1 and not 0.
    UFactory* Given = ConstructObject<UFactory>(Last);
    EXPECT_TRUE(Import<UPicture>(TEXT("Three.pix"), Given));
    EXPECT_EQ(Journal[0], "-2 8 pix");
    EXPECT_EQ(CountOf(UFactory::StaticClass()), 1);
    EXPECT_TRUE(Import<UPicture>(TEXT("")));
    // FactoryCreateNew writes no journal line, and an object made without a file gets no call to
    // ImportPostProcess either.
    EXPECT_THAT(Journal, IsEmpty());
}

TEST_F(FFactoryTest, AnExporterIsChosenByClassAndFileType)
{
    UPicture* Picture = new (Package, TEXT("Picture")) UPicture;
    UTextBuffer* Buffer = new (Package, TEXT("Buffer")) UTextBuffer(TEXT("text"));
    EXPECT_TRUE(UExporter::FindExporter(Picture, TEXT("pix"))->IsA(UPictureExporter::StaticClass()));
    EXPECT_TRUE(UExporter::FindExporter(Buffer, TEXT("pix"))->IsA(UAnyTextExporter::StaticClass()));
    EXPECT_EQ(UExporter::FindExporter(Picture, TEXT("txt")), nullptr);
    EXPECT_FALSE(UExporter::ExportToFile(Picture, nullptr, TEXT("Picture.txt")));
    EXPECT_THAT(Warn.Take(), ElementsAre("No txt exporter found for Picture TestPackage.Picture"));

    UExporter* Given = UExporter::FindExporter(Buffer, TEXT("txt"));
    // The indent of 2 given to the export replaces this value only for its duration. Afterwards
    // the exporter must have its 7 back.
    Given->TextIndent = 7;
    FStringOutputDevice Out;
    UExporter::ExportToOutputDevice(Buffer, Given, Out, TEXT("txt"), 2);
    EXPECT_EQ(appToUtf8(*Out), "  text");
    EXPECT_EQ(Given->TextIndent, 7);
}

TEST_F(FFactoryTest, AnObjectIsWrittenOnceWithItsOwner)
{
    UMachine* Car = new (Package, TEXT("Car")) UMachine;
    UMachine* Engine = new (Package, TEXT("Engine")) UMachine;
    Car->Engine = Car->Spare = Engine;
    Engine->Engine = Car;
    // The second pass must give the same text as the first. It would fail if the record of objects
    // already written were kept from one export to the next.
    for (INT Times = 0; Times < 2; Times++)
    {
        FStringOutputDevice Out;
        UExporter::ExportToOutputDevice(Car, nullptr, Out, TEXT("t3d"), 0);
        // Engine refers back to Car, which is already being written, so only a reference appears
        // and the export ends. Spare holds the same object as the property Engine, so that object
        // isn't written a second time. Null references, such as Engine's own Spare, give no line.
        EXPECT_EQ(appToUtf8(*Out),
                  "<Car><Engine>  Engine=Machine'TestPackage.Car'\r\n"
                  " Engine=Machine'TestPackage.Engine'\r\n Spare=Machine'TestPackage.Engine'\r\n");
    }

    // Without its reference back to Car, Engine has no properties to list, and nothing but its
    // heading is expected.
    Engine->Engine = nullptr;
    FStringOutputDevice Out;
    UObject::ExportProperties(Out, Car->GetClass(), reinterpret_cast<BYTE*>(Car), 0, nullptr, nullptr);
    EXPECT_EQ(appToUtf8(*Out),
              "<Engine> Engine=Machine'TestPackage.Engine'\r\n Spare=Machine'TestPackage.Engine'\r\n")
        << "without an exporter around it";
}

TEST_F(FFactoryTest, ExportsReplaceOnlyFilesThatDiffer)
{
    UPicture* Picture = new (Package, TEXT("Picture")) UPicture;
    Picture->Pixels.AddItem('a');
    UTextBuffer* Buffer = new (Package, TEXT("Buffer")) UTextBuffer(TEXT("text"));
    const struct
    {
        UObject* Object;
        const TCHAR* Filename;
        // Changed has the same length as Content and differs only in case. A comparison of sizes,
        // or one that ignores case, would wrongly find the files identical.
        std::string Content, Changed;
    } Cases[] = {{Buffer, TEXT("Out.txt"), "text", "TEXT"}, {Picture, TEXT("Out.pix"), "a", "A"}};
    for (const auto& Case : Cases)
    {
        const std::string Name = appToUtf8(Case.Filename);
        const auto Export = [&](UBOOL Prompt)
        { return UExporter::ExportToFile(Case.Object, nullptr, Case.Filename, 1, Prompt); };

        Warn.Answer = 0;
        // Export asks whether to overwrite the file, without checking that the file exists. The answer here
        // is no, so no file is written.
        EXPECT_TRUE(Export(1));
        EXPECT_FALSE(Exists(Name));
        EXPECT_THAT(Warn.Take(), ElementsAre("Overwrite"));
        EXPECT_TRUE(Export(0));
        EXPECT_EQ(ReadFile(Name), Case.Content);
        // Drops the messages of the earlier exports, so that the check below sees those of the
        // next export alone.
        Log.Lines.clear();
        EXPECT_TRUE(Export(1));
        EXPECT_THAT(Log.Of(NAME_Log), ElementsAre("Not replacing " + Name + " because identical"));
        WriteFile(Name, Case.Changed);
        // Now the content differs and the answer is yes, so the file must be replaced.
        Warn.Answer = 1;
        EXPECT_TRUE(Export(1));
        EXPECT_EQ(ReadFile(Name), Case.Content);
        Warn.Take();
    }
    // A file that can't be opened makes the export fail, unlike the refused overwrite above, which
    // still returns true.
    EXPECT_FALSE(UExporter::ExportToFile(Buffer, nullptr, TEXT("NoFolder\\Out.txt")));
    EXPECT_THAT(Warn.Take(), ElementsAre("ExportOpen"));
}
