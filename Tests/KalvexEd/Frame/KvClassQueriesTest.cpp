// Lists of classes as text: how queries write them, and how the editor's windows split them.

#include <gmock/gmock.h>
#include "Frame/KvClassQueries.h"
#include "KvEngineTest.h"

using testing::ElementsAre;

// Checks the text answers to queries about classes, and the functions that take lists and file
// names apart. The first test builds a small tree, with Torch and Beacon below Lamp and Lantern
// below Torch, and asks for it in two query forms. The second test needs no classes.
TEST_F(FEngineTest, QueriesListSubclasses)
{
    MakeClasses({TEXT("class Lamp expands Actor;"), TEXT("class Torch expands Lamp;"),
                 TEXT("class Beacon expands Lamp;"), TEXT("class Lantern expands Torch;")});
    FindObject<UClass>(Package, TEXT("Lamp"))->ClassFlags |= CLASS_Abstract;
    const auto Ask = [](const TCHAR* Item)
    {
        FString Answer = TEXT("untouched");
        Query(nullptr, Item, &Answer);
        return appToUtf8(*Answer);
    };
    // This form lists direct children only, so Lantern is missing. The prefix is C for Torch,
    // which has a subclass, and _ for Beacon, which has none.
    EXPECT_THAT(Ask(TEXT("Query Parent=\"Lamp\"")), testing::AnyOf("CTorch,_Beacon", "_Beacon,CTorch"));
    // This form lists all levels, sorted by name. Lamp is left out here because it is abstract.
    EXPECT_EQ(Ask(TEXT("GETCHILDREN CLASS=LAMP CONCRETE=1")), "Beacon,Lantern,Torch");
    EXPECT_EQ(Ask(TEXT("GETCHILDREN CLASS=LAMP")), "Beacon,Lamp,Lantern,Torch");
    EXPECT_EQ(Ask(TEXT("GETCHILDREN CLASS=Nothing")), "");
    EXPECT_EQ(Ask(TEXT("QUERY PARENT=Nothing")), "CObject");
    EXPECT_EQ(Ask(TEXT("SOMETHING ELSE")), "untouched");
}

TEST_F(FEngineTest, ListsEndAtAnEmptyPiece)
{
    const auto Split = [](const TCHAR* Text)
    {
        TArray<FString> Pieces;
        ParseStringToArray(TEXT(","), Text, &Pieces);
        std::vector<std::string> Result;
        for (const FString& Piece : Pieces)
            Result.push_back(appToUtf8(*Piece));
        return Result;
    };
    EXPECT_THAT(Split(TEXT("a,b,c")), ElementsAre("a", "b", "c"));
    // Splitting stops where the rest begins with a comma, and that rest stays whole.
    EXPECT_THAT(Split(TEXT("a,,c")), ElementsAre("a", ",c"));
    EXPECT_THAT(Split(TEXT(",a")), ElementsAre(",a"));
    EXPECT_THAT(Split(TEXT("")), ElementsAre(""));

    // The name runs from the last backslash to the first dot after it, so ".v2" is cut off too.
    EXPECT_EQ(GetFilenameOnly(TEXT("..\\Maps\\Old\\Keep.v2.kvnr")), TEXT("Keep"));
    EXPECT_EQ(GetFilenameOnly(TEXT("Maps/Keep.kvnr")), TEXT("Maps/Keep"));
    EXPECT_EQ(GetFilenameOnly(TEXT("Keep")), TEXT("Keep"));
}
