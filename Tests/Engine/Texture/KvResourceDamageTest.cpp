// Packages whose textures, fonts and sounds hold wrong numbers, or that are cut off. Each must load and be
// usable, or be refused with a message.

#include <sys/mman.h>

#include "KvResourceFixture.h"

// The constructor saves an intact package once and keeps its bytes, and each test hands
// ExpectNoHarm a function that makes the damaged file for an index. The test parameter is the
// first index of a share, so the instances divide the files among them and can run side by side.
class FResourceDamageTest : public FResourceTest, public testing::WithParamInterface<INT>
{
public:
    // Each share takes every fourth file, so share 1 loads files 1, 5, 9 and so on. The range of
    // parameters at the end of the file must use the same number, or files are left out.
    static constexpr INT Shares = 4;

protected:
    FResourceDamageTest()
    {
        // The objects are made in another process, so that this one has no package "Things" in
        // memory that loading could find instead of the file.
        RunInChildProcess([] { MakePackage(); });
        Original = ReadFile("Things.kv");
    }

    static void MakePackage()
    {
        UPackage* Things = NewPackage(TEXT("Things"));
        const DWORD Flags = RF_Public | RF_KeepUnref;
        UTexture* Texture = new (Things, TEXT("Texture"), Flags) UTexture;
        Texture->Format = TEXFMT_BGRA8;
        Texture->Init(4, 2);
        Texture->PostLoad();
        Texture->CreateMips(1, 1);
        // The test makes one damaged file for each byte offset, so a shorter palette also means
        // fewer files.
        Texture->Palette->Colors.Remove(4, 252); // loading adds the missing colours of the palette
        UScriptedTexture* Drawn = new (Things, TEXT("Drawn"), Flags) UScriptedTexture;
        Drawn->Init(8, 8);
        Drawn->BaseTexture = Texture;

        UFont* Font = new (Things, TEXT("Font"), Flags) UFont;
        Font->CharactersPerPage = 4;
        Font->Pages.Add();
        Font->Pages(0).Texture = Texture;
        Font->Pages(0).Characters.AddItem({0, 0, 2, 2});
        Font->CharacterRemap.Set('a', 0);
        Font->IsRemapped = 1;

        USound* Sound = new (Things, TEXT("Sound"), Flags) USound;
        Sound->Data.AddZeroed(30);
        Sound->LipSyncData.AddZeroed(3);
        Sound->Duration = 0.05f;
        Sound->NumSamples = 56;
        Sound->Flags = SOUND_LipSync | SOUND_Compressed | SOUND_Streamed;
        EXPECT_TRUE(Save(Things));
    }

    // Uses all loaded textures, fonts and sounds in the same way as the game.
    static void Use()
    {
        FTextureInfo Info;
        for (FObjectCursor It(UTexture::StaticClass()); It; ++It)
        {
            UTexture* Texture = static_cast<UTexture*>(*It);
            // Level 9 doesn't exist, as a texture of 4 x 2 has only three levels. Lock must choose
            // an existing one.
            for (const INT LOD : {0, 9})
                Texture->Lock(Info, appSeconds(), LOD, nullptr);
            DWORD Sum = 0;
            for (INT Level = 0; Level < Info.NumMips; Level++)
                for (INT i = 0; i < Info.Mips[Level]->USize * Info.Mips[Level]->VSize; i++)
                    Sum += Info.Palette[Info.Mips[Level]->DataPtr[i]].R;
            Texture->CreateColorRange();
        }
        // The code of a character is split into page and position by CharactersPerPage, which
        // damage can set to 0. The codes stand for the lowest one, one in the remap table and one
        // far beyond the last page.
        for (FObjectCursor It(UFont::StaticClass()); It; ++It)
            for (const TCHAR Character : {TCHAR(0), TCHAR('a'), TCHAR(0xFFFF)})
            {
                INT Page;
                static_cast<UFont*>(*It)->GetCharacter(Character, Page);
            }
        for (FObjectCursor It(USound::StaticClass()); It; ++It)
        {
            USound* Sound = static_cast<USound*>(*It);
            for (const FLOAT Time : {-1.f, 0.01f, 1e9f})
                Sound->LipSyncData.GetMouthPos(Time);
            Sound->Data.GetPeriod();
        }
    }

    // Loads Count damaged files. Starts a new process only after a fatal error, which ends the old one.
    template<class T>
    void ExpectNoHarm(INT Count, T MakeFile)
    {
        // The counter must be shared memory. In an ordinary variable, the child's progress would
        // be lost when it ends, and the next child would start with the same file again.
        INT* const Next = static_cast<INT*>(
            mmap(nullptr, sizeof(INT), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
        for (*Next = GetParam(); *Next < Count;)
        {
            const INT Status = GetWaitStatus(
                [&]
                {
                    while (*Next < Count)
                    {
                        // The counter moves on before the file is loaded, so a child that dies
                        // doesn't leave the same file to its successor.
                        WriteFile("Things.kv", MakeFile(std::exchange(*Next, *Next + Shares)));
                        // Each call restarts the timer. A file that makes loading hang ends the
                        // process by a signal after a minute, which gives a status other than 0.
                        alarm(60);
                        if (!TryPackage())
                            return;
                    }
                });
            // The counter is already one step ahead, so the file that failed is Shares before it.
            ASSERT_EQ(Status, 0) << "with file " << *Next - Shares;
        }
        munmap(Next, sizeof(INT));
    }

    std::string Original;

private:
    // Loads the damaged package and uses its resources. Returns false after a fatal error, which leaves the
    // process unusable.
    static bool TryPackage()
    {
        try
        {
            if (UObject::LoadPackage(nullptr, TEXT("Things")))
                Use();
            // A refused package can still leave its object behind. Its loader must let go of the
            // file and the objects must be collected, or the next file of the same name wouldn't
            // be loaded afresh.
            if (UPackage* Things = FindObject<UPackage>(nullptr, TEXT("Things")))
                UObject::ResetLoaders(Things, 0, 0);
            UObject::CollectGarbage(0);
            return true;
        }
        catch (const FFatalError& Error)
        {
            EXPECT_FALSE(Error.Text.empty());
            return false;
        }
    }
};

TEST_P(FResourceDamageTest, WrongNumbers)
{
    const auto MakeFile = [&](INT i)
    {
        // The offset grows by one byte, so the numbers are also written across the borders of
        // fields. File 4, for example, gets 0 in bytes 68 to 71, because 4 % 3 is 1.
        static constexpr DWORD Wrong[] = {0xFFFFFFFF, 0, 0x7FFFFFFF};
        std::string File = Original;
        std::memcpy(&File[64 + i], &Wrong[i % 3], sizeof(DWORD));
        return File;
    };
    // The largest index is the size minus 69. Its four bytes start 5 bytes before the end, so the
    // write stays inside the string.
    ExpectNoHarm(INT(Original.size()) - 68, MakeFile);
}

INSTANTIATE_TEST_SUITE_P(Share, FResourceDamageTest, testing::Range(0, FResourceDamageTest::Shares));
