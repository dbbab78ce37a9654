#pragma once
// Helps to test how property values are saved and loaded. The values are in a block of memory. The archives
// store each name and each object as a number, as package files do.

#include "KvPropertyFixture.h"
#include "Object/KvClassDefaults.h"

class FNumberingWriter : public FDefaultsWriter
{
public:
    explicit FNumberingWriter(TArray<BYTE>& Bytes) : FDefaultsWriter(Bytes) { ArIsPersistent = 1; }
};

class FNumberingReader : public FDefaultsReader
{
public:
    explicit FNumberingReader(const TArray<BYTE>& Bytes) : FDefaultsReader(Bytes) { ArIsPersistent = 1; }
};

class FValuesTest : public FPropertyTest
{
protected:
    // Memory for the values of a struct's properties, initially zero.
    struct FBlock
    {
        UStruct* Struct;
        TArray<BYTE> Data;

        explicit FBlock(UStruct* InStruct) : Struct(InStruct) { Data.AddZeroed(Struct->PropertiesSize); }
        ~FBlock()
        {
            for (const UProperty* P = Struct->ConstructorLink; P; P = P->ConstructorLinkNext)
                P->DestroyValue(&Data(P->Offset));
        }
        template<class T>
        T& At(const TCHAR* Name, INT Index = 0)
        {
            const UProperty* Property = FindField(Struct, Name);
            return *reinterpret_cast<T*>(&Data(Property->Offset + Index * Property->ElementSize));
        }
    };

    static TArray<BYTE> Save(FBlock& Block)
    {
        TArray<BYTE> Bytes;
        FNumberingWriter Writer(Bytes);
        Block.Struct->SerializeTaggedProperties(Writer, Block.Data.GetData(), nullptr);
        return Bytes;
    }
    static void Load(FBlock& Block, const TArray<BYTE>& Bytes)
    {
        FNumberingReader Reader(Bytes);
        Block.Struct->SerializeTaggedProperties(Reader, Block.Data.GetData(), nullptr);
        EXPECT_TRUE(Reader.AtEnd());
    }
};

inline TArray<BYTE> BytesOf(std::initializer_list<BYTE> List)
{
    TArray<BYTE> Bytes;
    for (BYTE Byte : List)
        Bytes.AddItem(Byte);
    return Bytes;
}

inline std::string Hex(const TArray<BYTE>& Bytes)
{
    std::string Text;
    for (INT i = 0; i < Bytes.Num(); i++)
        Text += appToUtf8(*FString::Printf(i ? TEXT(" %02X") : TEXT("%02X"), Bytes(i)));
    return Text;
}
