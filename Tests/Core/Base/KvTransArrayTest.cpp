/*
 * Checks that TTransArray reports each change to the transaction in GUndo. FTestTransaction turns
 * every report into a line: a sign for the kind of change, the first index and the items as they
 * stand at that moment.
 */
#include "KvCoreTest.h"

using testing::ElementsAre;

// Records the array changes that the editor's undo would record.
class FTestTransaction : public FTransactionBase
{
public:
    void RecordObject(UObject* Object) override {}
    void RecordArray(UObject* Object, FArray* Array, INT Index, INT Count, INT Oper, INT ElementSize,
                     void (*Serializer)(FArchive&, void*), void (*Destructor)(void*)) override
    {
        std::string Items;
        // Removed items are still readable here because the array reports a removal before it
        // happens, while added items are reported afterwards.
        for (INT i = Index; i < Index + Count; i++)
            Items += appToUtf8(**(static_cast<FString*>(Array->GetData()) + i)) + ",";
        Lines.push_back((Oper > 0 ? "+" : Oper < 0 ? "-" : "*") + std::to_string(Index) + ":" + Items);
        EXPECT_EQ(ElementSize, 12);
    }
    void Apply() override {}
    std::vector<std::string> Lines;
};

class FTransArrayTest : public FCoreTest
{
};

TEST_F(FTransArrayTest, RecordsItsChanges)
{
    TTransArray<FString> Array(nullptr);
    Array.AddItem(TEXT("a"));
    FTestTransaction Undo;
    // The first item was added without a transaction, so it leaves no line.
    GUndo = &Undo;
    Array.AddItem(TEXT("b"));
    Array.ModifyItem(0);
    Array.Remove(0);
    Array.Insert(0);
    TTransArray<FString> Other(nullptr);
    // Assigning empties Other and then adds the items one by one, which gives three lines. The +=
    // below adds both items in one step.
    Other = Array;
    Array += Other;
    Array.Empty();
    // Undo is a local object, so GUndo must not point to it after the test.
    GUndo = nullptr;
    EXPECT_THAT(Undo.Lines, ElementsAre("+1:b,", "*0:a,", "-0:a,", "+0:,", "-0:", "+0:,", "+1:b,", "+2:,b,",
                                        "-0:,b,,b,"));
    EXPECT_THAT(ItemsOf(Other), ElementsAre(FString(), FString(TEXT("b"))));
}
