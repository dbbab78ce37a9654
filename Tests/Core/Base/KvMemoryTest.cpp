/*
 * Checks the alignment of memory taken from the memory stack, and how marks release it.
 */
#include "KvCoreTest.h"

class FMemStackTest : public FCoreTest
{
protected:
    FMemStackTest() { Stack.Init(1024, TEXT("Test")); }
    ~FMemStackTest() override { Stack.Exit(); }

    FMemStack Stack;
};

TEST_F(FMemStackTest, AlignsAndCounts)
{
    const FMemMark Mark(Stack);
    Stack.PushBytes(100, 1);
    EXPECT_EQ(Stack.GetByteCount(), 100);
    for (const INT Align : {2, 16, 64})
        EXPECT_EQ(reinterpret_cast<uintptr_t>(Stack.PushBytes(1, Align)) % Align, 0u);
    // Tick is fatal as long as the stack is in use, so the mark must be popped first.
    EXPECT_THAT(Fatal([&] { Stack.Tick(); }), testing::HasSubstr("TopChunk==NULL"));
    FMemMark(Mark).Pop();
    Stack.Tick();
}

TEST_F(FMemStackTest, MarksGiveChunksBack)
{
    FMemMark Bottom(Stack);
    BYTE* First = Stack.PushBytes(10, 4);
    FMemMark Mark(Stack);
    // The first chunk, with 10 bytes in use, has no room for this, so a second one is taken.
    BYTE* Second = Stack.PushBytes(1008, 8);
    BYTE* Large = Stack.PushBytes(5000, 8);
    Mark.Pop();
    EXPECT_EQ(Stack.GetByteCount(), 10);
    // Pushing goes on right behind the bytes that the mark has kept.
    EXPECT_EQ(Stack.PushBytes(1, 1), First + 10);

    // The memory stack reuses released chunks of memory: it takes the first one that is large enough.
    EXPECT_EQ(Stack.PushBytes(4500, 8), Large);
    // The second chunk was too small for the 4500 bytes, so it is still free for this request.
    EXPECT_EQ(Stack.PushBytes(1008, 8), Second);
    Bottom.Pop();
}
