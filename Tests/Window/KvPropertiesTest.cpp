// Property lists: showing and editing the values of objects.

#include <QToolTip>
#include <gmock/gmock.h>
#include "KvUser.h"
#include "KvWindowFixture.h"

using testing::ElementsAre;
using testing::IsEmpty;

// Has a property of each kind that the tests edit. StaticConstructor puts them into the categories
// Events, Light and Shape, which the list shows in this order: a test finds Shape as row 2.
class KV_EXPORT KV_RECORD UThing : public UObject
{
    KV_OBJECT_CLASS(UThing, UObject, 0)
public:
    FName Tag;
    // ArrayDim in StaticConstructor must equal this length, as the property knows the size of the
    // array only from there. In the list, an element has a row with its index, such as [20].
    INT Sizes[30];
    UTextBuffer* Story;
    UBOOL bLit;
    FLOAT Weight, Fixed;
    BYTE Brightness;
    FStringNoInit Title;

    // Edits and bFragile get no property and so don't appear in a list. Edits counts the calls of
    // PostEditChange, and bFragile makes such a call fail after it was counted.
    INT Edits;
    UBOOL bFragile;

    void StaticConstructor()
    {
        UClass* Class = GetClass();
        new (Class, TEXT("Tag"), RF_Public) UNameProperty(CPP_PROPERTY(Tag), TEXT("Events"), PROP_Edit);
        (new (Class, TEXT("Sizes"), RF_Public) UIntProperty(CPP_PROPERTY(Sizes), TEXT("Shape"), PROP_Edit))
            ->ArrayDim = 30;
        new (Class, TEXT("Story"), RF_Public)
            UObjectProperty(CPP_PROPERTY(Story), TEXT("Events"), PROP_Edit, UTextBuffer::StaticClass());
        new (Class, TEXT("bLit"), RF_Public) UBoolProperty(CPP_PROPERTY(bLit), TEXT("Light"), PROP_Edit);
        new (Class, TEXT("Weight"), RF_Public)
            UFloatProperty(CPP_PROPERTY(Weight), TEXT("Shape"), PROP_Edit | PROP_Const);
        new (Class, TEXT("Brightness"), RF_Public)
            UByteProperty(CPP_PROPERTY(Brightness), TEXT("Light"), PROP_Edit);
        new (Class, TEXT("Title"), RF_Public) UStrProperty(CPP_PROPERTY(Title), TEXT("Events"), PROP_Edit);
        // Without PROP_Edit, this one is left out of a list that is opened with that flag.
        // PROP_Const has no part in this, as Weight has it and is listed.
        new (Class, TEXT("Fixed"), RF_Public) UFloatProperty(CPP_PROPERTY(Fixed), TEXT("Shape"), PROP_Const);
    }
    void PostEditChange() override
    {
        Edits++;
        if (bFragile)
            throw TEXT("Broken");
    }
};
KV_IMPLEMENT_CLASS(UThing)

class KV_EXPORT KV_RECORD UBall : public UThing
{
    KV_OBJECT_CLASS(UBall, UThing, 0)
public:
    // Hides the one of UThing, which adds its properties to the class of the object. Run for a
    // ball, that one would add Tag and the others to UBall again.
    void StaticConstructor() {}
};
KV_IMPLEMENT_CLASS(UBall)

class KV_EXPORT KV_RECORD UCrate : public UThing
{
    KV_OBJECT_CLASS(UCrate, UThing, 0)
public:
    // Its category Crate comes before Events in the list, so selecting only crates pushes the
    // other rows down by one.
    INT Corners;
    void StaticConstructor()
    {
        new (GetClass(), TEXT("Corners"), RF_Public)
            UIntProperty(CPP_PROPERTY(Corners), TEXT("Crate"), PROP_Edit);
    }
};
KV_IMPLEMENT_CLASS(UCrate)

namespace
{
constexpr INT ListId = 1;

struct FTestNotifyHook : FNotifyHook
{
    void NotifyDestroy(void*) override { Events.push_back("destroyed"); }
    void NotifyPreChange(void*) override { Events.push_back("pre"); }
    // Src arrives as void*, so the cast holds only while the list passes a WProperties pointer.
    // The refresh comes in the middle of an edit, and the list must be able to go on after it.
    void NotifyPostChange(void* Src) override
    {
        Events.push_back("post");
        // Refreshes the list after each change, as the editor does.
        static_cast<WProperties*>(Src)->ForceRefresh();
    }
    // Answers a command that begins with U at once, within the call, as if the user had chosen an
    // object. The resulting "pre" and "post" are therefore recorded right after the command.
    void NotifyExec(void*, const TCHAR* Command) override
    {
        Events.push_back(appToUtf8(Command));
        if (*Command == 'U')
            WProperties::AssignChosenObject(TEXT("M\u00E4r+"));
    }
    std::vector<std::string> Take() { return std::exchange(Events, {}); }

    std::vector<std::string> Events;
};

// A window that lists the properties of objects
struct FList
{
    // The hook is set before anything can be edited. The tree is looked up in the active window,
    // so the window must first be shown and its messages handled. ListId is the number by which
    // FUser finds the tree later.
    explicit FList(DWORD Flags = PROP_Edit)
        : Window(new WObjectProperties(NAME_None, Flags, TEXT(""), nullptr, 1))
    {
        Window->SetNotifyHook(&Hook);
        Window->OpenWindow(0);
        Window->Show(1);
        PumpMessages();
        Tree = QApplication::activeWindow()->findChild<QTreeView*>();
        Tree->setProperty("Id", ListId);
    }
    template<class T>
    T* New(const TCHAR* Name = TEXT(""))
    {
        return new (UObject::GetTransientPackage(), Name) T;
    }
    // Objects ends with this call, so the list must take the pointers out of the array before
    // SetObjects returns.
    void Select(std::vector<UObject*> Objects)
    {
        Window->Root.SetObjects(Objects.data(), INT(Objects.size()));
    }
    // Without "\n" at its end, the text stays in the open field and isn't stored yet. Tests use
    // this to see what becomes of unfinished input.
    void Type(const char* Row, const char* Text) const
    {
        User().ClickRow(ListId, Row);
        User().TypeText(Text);
    }
    FUser User() const { return FUser(*Window); }

    FTestNotifyHook Hook;
    WObjectProperties* const Window; // the window object deletes itself when the window is closed
    QTreeView* Tree;
};

// Finds the value (in the second column) of the row to which the captions in Path lead.
QModelIndex FindValue(const QAbstractItemModel* Model, std::initializer_list<const char*> Path)
{
    // Goes down one level for each caption. A caption that isn't found leaves Index where it was,
    // so {"Options", "Paths", "[1]"} gives the value of Paths when there is no row [1]. Of equal
    // captions the last one counts, and if none of the path is found, the result is an invalid
    // index.
    QModelIndex Index;
    for (const char* Caption : Path)
    {
        const QModelIndex Parent = Index;
        for (int Row = 0; Row < Model->rowCount(Parent); Row++)
            if (Model->index(Row, 0, Parent).data().toString() == Caption)
                Index = Model->index(Row, 0, Parent);
    }
    return Index.siblingAtColumn(1);
}
} // namespace

TEST_F(FWindowTest, AnObjectsPropertiesAreEditedInTheirWindow)
{
    Run(
        []
        {
            FList List(0);
            List.Select({GSys});
            QTreeView* Tree = List.Tree;
            const auto Type = [&](const QModelIndex& Index, const char* Text)
            {
                Tree->edit(Index);
                // The typed text must replace the old one, or the 7 below would be added to the
                // 30.
                QTest::keyClicks(Tree->findChild<QLineEdit*>(), Text);
                QTest::keyClick(Tree->findChild<QLineEdit*>(), Qt::Key_Return);
                PumpMessages();
            };
            EXPECT_EQ(FindValue(Tree->model(), {"Options", "PurgeCacheDays"}).data(), "30");
            Type(FindValue(Tree->model(), {"Options", "PurgeCacheDays"}), "7");
            EXPECT_EQ(GSys->PurgeCacheDays, 7);
            EXPECT_THAT(List.Hook.Take(), ElementsAre("pre", "post"));

            // Correcting only the letter case of a text is a change, too.
            GSys->CacheExt = TEXT(".old");
            Tree->model()->setData(FindValue(Tree->model(), {"Options", "CacheExt"}), ".Old");
            EXPECT_STREQ(appToAnsi(*GSys->CacheExt), ".Old");
            EXPECT_THAT(List.Hook.Take(), ElementsAre("pre", "post"));

            // When an array becomes shorter, its old rows must not read beyond its end.
            const QModelIndex SecondPath = FindValue(Tree->model(), {"Options", "Paths", "[1]"});
            EXPECT_EQ(SecondPath.data(), "..\\Maps\\*.kvnr");
            // Leaves one element, while the list still has the row [1] and SecondPath points to
            // it. After ForceRefresh the row is looked up anew, since a plain model index must not
            // be kept when the rows change.
            GSys->Paths.Remove(1, GSys->Paths.Num() - 1);
            EXPECT_EQ(SecondPath.data(), "");
            List.Window->ForceRefresh();
            EXPECT_FALSE(
                FindValue(Tree->model(), {"Options", "Paths", "[1]"}).data().toString().startsWith(".."));

            Tree->window()->close();
            PumpMessages();
            EXPECT_THAT(List.Hook.Take(), ElementsAre("destroyed"));
            EXPECT_TRUE(QApplication::allWidgets().isEmpty());
        });
}

TEST_F(FWindowTest, ManyObjectsGetAValueInOneChange)
{
    Run(
        []
        {
            FList List;
            std::vector<UObject*> Things;
            for (INT i = 0; i < 50; i++)
                Things.push_back(i % 3 == 0   ? List.New<UCrate>()
                                 : i % 3 == 1 ? static_cast<UThing*>(List.New<UBall>())
                                              : List.New<UThing>());
            const auto Get = [&](INT i) { return static_cast<UThing*>(Things[i]); };
            // Object 2 throws when it is told of the change. Object 7 has the new value already,
            // so it must be left alone and its Edits must stay 0.
            Get(2)->bFragile = 1;
            Get(7)->Tag = FName(TEXT("old door"));
            List.Select(Things);
            try
            {
                // The error of object 2 may come out here only after objects 3 to 49 have got the
                // value too and the hook has got its "post".
                List.Type("Tag", "old door\n");
                ADD_FAILURE() << "the error is lost";
            }
            catch (const TCHAR* Text)
            {
                EXPECT_STREQ(appToAnsi(Text), "Broken");
            }
            EXPECT_THAT(List.Hook.Take(), ElementsAre("pre", "post"));
            for (INT i = 0; i < 50; i++)
            {
                EXPECT_EQ(Get(i)->Tag, FName(TEXT("old door"))) << i;
                EXPECT_EQ(Get(i)->Edits, i != 7) << i;
            }
            List.Type("Tag", "old door\n");
            EXPECT_THAT(List.Hook.Take(), IsEmpty());
        });
}

TEST_F(FWindowTest, OpenRowsStayWhateverIsSelected)
{
    Run(
        []
        {
            FList List;
            UObject *Ball = List.New<UBall>(), *OtherBall = List.New<UBall>(), *Box = List.New<UCrate>();
            UObject* Text = new (UObject::GetTransientPackage(), TEXT("")) UTextBuffer(TEXT(""));
            List.Window->MoveWindow(0, 0, 300, 200);
            List.Select({Ball});
            List.User().ClickRow(ListId, "[20]"); // ClickRow scrolls to the row and opens its parents
            // Joins the captions of the topmost visible row and the selected row. A result such as
            // "[14][20]" shows that the list has scrolled into the array and that the selection is
            // kept.
            const auto GetView = [&]
            {
                const QModelIndex Selected = List.Tree->currentIndex().siblingAtColumn(0);
                return (List.Tree->indexAt({}).data().toString() + Selected.data().toString()).toStdString();
            };
            const std::string Before = GetView();
            EXPECT_THAT(Before, testing::EndsWith("][20]"));
            List.Select({OtherBall});
            EXPECT_EQ(GetView(), Before);
            // The two classes share only the properties of UThing, so Crate isn't listed and the
            // rows stay the same.
            List.Select({Box, Ball});
            EXPECT_EQ(GetView(), Before);
            // Selects only the crate. This adds a row to the list: the category "Crate", which other objects
            // don't have. The new row is above the selected one and pushes it down. The list must scroll down
            // by one row, so that the user still sees the same rows.
            List.Select({Box});
            EXPECT_EQ(GetView(), Before);
            // A text buffer has none of these rows. What was open must be remembered apart from
            // the rows, and also apart from the window, as Next shows Shape open without a click.
            List.Select({Text});
            List.Select({Ball});
            EXPECT_TRUE(List.Tree->isExpanded(List.Tree->model()->index(2, 0))) << "Shape";
            FList Next;
            Next.Select({Ball});
            EXPECT_TRUE(Next.Tree->isExpanded(Next.Tree->model()->index(2, 0))) << "Shape, in another window";
        });
}

TEST_F(FWindowTest, WhatIsBeingTypedIsNeverLost)
{
    Run(
        []
        {
            FList List;
            UBall *Ball = List.New<UBall>(), *OtherBall = List.New<UBall>();
            List.Select({Ball});
            // The refresh comes while 12 is still in the field. The field, its text and the cursor
            // must stay, so that the 8 makes it 128.
            List.Type("[3]", "12");
            List.Window->ForceRefresh();
            List.User().TypeText("8");
            List.Window->SendToControl();
            EXPECT_EQ(Ball->Sizes[3], 128);

            List.Type("[3]", "5");
            // The typed 5 must be stored before the list turns to the other object, or it would be
            // lost or go to the wrong one.
            List.Select({OtherBall});
            EXPECT_EQ(Ball->Sizes[3], 5);
            EXPECT_EQ(OtherBall->Sizes[3], 0);

            List.Type("[3]", "6");
            List.Window->_CloseWindow();
            EXPECT_EQ(OtherBall->Sizes[3], 6);
        });
}

TEST_F(FWindowTest, ValuesAreTypedOrPicked)
{
    Run(
        []
        {
            FList List;
            UBall *Ball = List.New<UBall>(), *OtherBall = List.New<UBall>();
            // The two objects now differ, with 1 and 0. Passing through the row must not store
            // either value in both.
            Ball->bLit = 1;
            List.Select({Ball, OtherBall});

            // The user can edit "const" variables: the word "const" restricts only scripts.
            List.Type("Weight", "2.5\n");
            EXPECT_EQ(OtherBall->Weight, 2.5f);
            EXPECT_FALSE(
                List.Tree->model()
                    ->match(List.Tree->model()->index(0, 0), Qt::DisplayRole, "Fixed", 1, Qt::MatchRecursive)
                    .size());

            // Selecting a row whose value differs between the objects must not change any of them.
            List.Hook.Take();
            List.User().ClickRow(ListId, "bLit");
            List.User().ClickRow(ListId, "Tag");
            EXPECT_THAT(List.Hook.Take(), IsEmpty());
            List.User().ClickRow(ListId, "bLit");
            List.Tree->findChild<QComboBox*>()->setProperty("Id", 2);
            List.User().Pick(2, "False");
            EXPECT_FALSE(Ball->bLit);

            // The user types the name of an object that doesn't exist, and a word in place of a number. The
            // property list must ignore both, and must not report a change of the edited objects.
            List.Hook.Take();
            List.Type("Story", "Nothing\n");
            // Tale is in Castle and Song in Harbour, so "Harbour.Tale" fits no object, although
            // both of its parts exist.
            UPackage* Castle = UObject::CreatePackage(nullptr, TEXT("Castle"));
            UPackage* Harbour = UObject::CreatePackage(nullptr, TEXT("Harbour"));
            UObject* Tale = new (Castle, TEXT("Tale")) UTextBuffer(TEXT(""));
            new (Harbour, TEXT("Song")) UTextBuffer(TEXT(""));
            List.Type("Story", "Harbour.Tale\n"); // there is only one in the other package
            List.Type("Weight", "much\n");
            EXPECT_THAT(List.Hook.Take(), IsEmpty());
            // A full path, a class with a quoted path and a bare name lead to the same object.
            // "None" in between clears Story, so that the third text has to set it again.
            for (const char* Text : {"Castle.Tale\n", "None\n", "TextBuffer'Castle.Tale'\n", "Tale\n"})
            {
                List.Type("Story", Text);
                EXPECT_EQ(Ball->Story, *Text == 'N' ? nullptr : Tale) << Text;
            }
        });
}

// People type blanks, decimal commas, numbers that are too large, and paths with single backslashes.
TEST_F(FWindowTest, ValuesAreReadAsPeopleTypeThem)
{
    Run(
        []
        {
            FList List(0);
            List.Select({List.New<UBall>()});
            struct FTyped
            {
                const char *Row, *Text, *Value;
            };
            // The rows build on each other: "1/2" must leave the 0.5 of the first row, and "300"
            // the 64 of the second. Blanks around a name or a number are dropped, but in a string
            // they belong to the value.
            for (const FTyped& Each : {FTyped{"Weight", " 0,5", "0.5"},
                                       {"Brightness", "64 ", "64"},
                                       // no values of these types: the old value stays
                                       {"Weight", "1/2", "0.5"},
                                       {"Brightness", "300", "64"},
                                       {"Tag", " Old door ", "Old door"},
                                       {"Title", " Old \\door ", " Old \\door "}})
            {
                List.Type(Each.Row, (std::string(Each.Text) + "\n").c_str());
                const QAbstractItemModel* Model = List.Tree->model();
                const QModelIndexList Rows =
                    Model->match(Model->index(0, 0), Qt::DisplayRole, Each.Row, -1, Qt::MatchRecursive);
                ASSERT_EQ(Rows.size(), 1) << "also listed in the category None";
                EXPECT_EQ(Rows.at(0).siblingAtColumn(1).data().toString().toStdString(), Each.Value)
                    << Each.Row;
            }

            // A tool tip tells why a value was refused.
            PumpMessagesUntil([]
                              { return QToolTip::text() == "Brightness can't be '300': it takes 0 to 255"; });

            // An empty field means that there is no name, object or text. A number stays.
            UBall* Ball = List.New<UBall>();
            Ball->Tag = FName(TEXT("door"));
            Ball->Title = TEXT("Old door");
            Ball->Weight = 2.5f;
            Ball->Story = new (UObject::GetTransientPackage(), TEXT("")) UTextBuffer(TEXT(""));
            List.Select({Ball});
            for (const char* Row : {"Tag", "Title", "Story", "Weight"})
            {
                List.User().ClickRow(ListId, Row);
                // Empties the field and stores it with Return. Weight must then still be 2.5, so
                // an empty number is refused and not read as 0.
                for (const char* Key : {"Ctrl+A", "Del", "Return"})
                    FUser::Key(Key);
            }
            EXPECT_EQ(Ball->Tag, FName(NAME_None));
            EXPECT_EQ(Ball->Title, TEXT(""));
            EXPECT_EQ(Ball->Story, nullptr);
            EXPECT_EQ(Ball->Weight, 2.5f);

            List.Select({GSys});
            const QModelIndex Paths = FindValue(List.Tree->model(), {"Options", "Paths"});
            const QString Before = Paths.data().toString();
            const TArray<FString> OldPaths = GSys->Paths;
            // Puts one more element before the closing bracket of the array's text. Within the
            // quotes, two quotes stand for one and a backslash stands for itself, so the new
            // element is ..\Data\the "best".
            List.Tree->model()->setData(Paths, Before.chopped(1) + ", \"..\\Data\\the \"\"best\"\"\")");
            ASSERT_EQ(GSys->Paths.Num(), OldPaths.Num() + 1);
            for (INT i = 0; i < OldPaths.Num(); i++)
                EXPECT_EQ(GSys->Paths(i), OldPaths(i));
            EXPECT_EQ(GSys->Paths(OldPaths.Num()), TEXT("..\\Data\\the \"best\""));
            // Feeds the list's own text back to it with one word changed. This works only if the
            // list writes quotes in the form in which it reads them.
            List.Tree->model()->setData(Paths, Paths.data().toString().replace("best", "worst"));
            EXPECT_EQ(GSys->Paths(OldPaths.Num()), TEXT("..\\Data\\the \"worst\""));
        });
}

TEST_F(FWindowTest, ButtonsBringTheNamesOfObjects)
{
    Run(
        []
        {
            FList List;
            UBall* Ball = List.New<UBall>();
            UObject* Novel = new (UObject::GetTransientPackage(), TEXT("M\u00E4r+")) UTextBuffer(TEXT(""));
            List.Select({Ball});
            // "Nov" stays in the field unfinished. The first button must only send its command,
            // and the second has to put Novel in place of the typed text.
            List.Type("Story", "Nov");
            List.User().PressText("\u2026");
            EXPECT_THAT(List.Hook.Take(), ElementsAre("BROWSECLASS CLASS=TextBuffer"));
            List.User().PressText("\u2190");
            EXPECT_EQ(Ball->Story, Novel);
            EXPECT_THAT(List.Hook.Take(), ElementsAre("USECURRENT CLASS=TextBuffer", "pre", "post"));
            // Leaving the row closes its field, which must not report the choice a second time.
            List.User().ClickRow(ListId, "Tag");
            EXPECT_THAT(List.Hook.Take(), IsEmpty());
        });
}

// The settings can be from another computer or a larger screen.
TEST_F(FWindowTest, AWindowOpensNoLargerThanTheScreen)
{
    Run(
        []
        {
            // The window below has the same name, "Things", under which LoadPlacement looks for
            // its size.
            for (const TCHAR* Key : {TEXT("W"), TEXT("H")})
                GConfig->SetInt(TEXT("Things"), Key, 9000);
            WWindow Window(TEXT("Things"));
            Window.PerformCreateWindowEx(TEXT("Things"), 0, 0, 0, 300, 200);
            Window.LoadPlacement();
            const FWindowRect Rect = Window.GetWindowRect(), Screen = GetScreenRect();
            EXPECT_EQ(std::pair(Rect.XL, Rect.YL), std::pair(Screen.XL, Screen.YL));
        });
}

TEST_F(FWindowTest, AListGoesWithTheWindowThatItIsIn)
{
    Run(
        []
        {
            FList List;
            List.Window->PersistentName = FName(TEXT("Things"));
            // This is the placement to be remembered. The later move to (5, 5) happens inside
            // another window and must not replace it.
            List.Window->MoveWindow(30, 40, 300, 200);
            {
                WWindow OuterWindow;
                OuterWindow.PerformCreateWindowEx(TEXT(""), WS_Visible, 0, 0, 400, 400);
                List.Window->SetParent(OuterWindow.hWnd);
                List.Window->MoveWindow(5, 5, 100, 100);
                UBall* Ball = List.New<UBall>();
                List.Select({Ball});
                List.Type("[0]", "7");
                // This closes the list inside it as well. The unfinished 7 must be stored while
                // the list and its hook still work, so "pre" and "post" come before "destroyed".
                OuterWindow._CloseWindow();
                EXPECT_EQ(Ball->Sizes[0], 7);
            }
            PumpMessages();
            EXPECT_THAT(List.Hook.Take(), ElementsAre("pre", "post", "destroyed"));
            EXPECT_EQ(WWindow::_Windows.Num(), 0);
            // The property window was closed while it was inside of another window. The settings must contain
            // the position and width that it had before, as a top-level window.
            INT X = 0, XL = 0;
            GConfig->GetInt(TEXT("Things"), TEXT("X"), X);
            GConfig->GetInt(TEXT("Things"), TEXT("W"), XL);
            EXPECT_EQ(X, 30);
            EXPECT_EQ(XL, 300);
        });
}
