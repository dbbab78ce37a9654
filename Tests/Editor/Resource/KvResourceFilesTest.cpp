// Textures and sounds are exported and imported, and browsers list them.

#include "KvResourceTest.h"
#include "Sound/KvWave.h"

// Runs the editor's commands on textures, sounds and meshes, then checks the resulting objects,
// files and answer texts. A round trip exports an object to a file and imports that file under
// another package or name, so source and copy exist side by side for the comparison. File names
// that begin with @ lie in the test's own folder, and files such as Picture.pcx are overwritten by
// the next export or import, so each must be used before the next is made. Tests of failures and
// replacements steer the editor's questions through Warn.Answer.
class FResourceFilesTest : public FEditorResourceTest
{
protected:
    template<class T>
    TArray<T*> GetAll(const TCHAR* Package)
    {
        // Walks through the loaded objects of class T and keeps those inside the package, so the
        // package must be loaded first.
        TArray<T*> Result;
        for (FObjectCursor It(T::StaticClass()); It; ++It)
            if (It->IsIn(FindObject<UPackage>(nullptr, Package)))
                Result.AddItem(static_cast<T*>(*It));
        return Result;
    }
};

// Exports and imports all textures, also those that hold the characters of fonts.
TEST_F(FResourceFilesTest, EveryPictureComesBack)
{
    LoadGamePackage("Textures/VTextures.kvtx");
    LoadGamePackage("System/VMeshes.kv");
    TArray<UTexture*> Textures;
    // The list is complete before the first import, because the loop below creates new textures
    // while it runs, and these copies must not be tested in their turn.
    for (FObjectCursor It(UTexture::StaticClass()); It; ++It)
        Textures.AddItem(static_cast<UTexture*>(*It));
    ASSERT_GT(Textures.Num(), 40);
    for (UTexture* Texture : Textures)
    {
        SCOPED_TRACE(appToUtf8(Texture->GetPathName()));
        // The index keeps the copies apart in package Back, even if textures from different
        // packages share a name.
        const FString Name = FString::Printf(TEXT("Copy%i"), Texture->GetIndex());
        ASSERT_TRUE(UExporter::ExportToFile(Texture, nullptr, *InFolder(TEXT("@Out.pcx"))));
        Run(*FString::Printf(TEXT("TEXTURE IMPORT FILE=\"@Out.pcx\" NAME=%s PACKAGE=Back MIPS=0 FLAGS=0"),
                             *Name));
        UTexture* Back = FindObject<UTexture>(FindObject<UPackage>(nullptr, TEXT("Back")), *Name);
        ASSERT_TRUE(Back);
        // The comparison reads DataArray directly, so the source's texels must be loaded first.
        Texture->Mips(0).Load(Texture->Format);
        EXPECT_EQ(ItemsOf(Back->Mips(0).DataArray), ItemsOf(Texture->Mips(0).DataArray));
        // Alpha is left out of the comparison, since a PCX palette holds only red, green and blue.
        EXPECT_TRUE(std::equal(
            Back->Palette->Colors.begin(), Back->Palette->Colors.end(), Texture->Palette->Colors.begin(),
            [](const FColor& A, const FColor& B) { return A.R == B.R && A.G == B.G && A.B == B.B; }));
    }
}

// Without a palette, each texel is stored as three colour values.
TEST_F(FResourceFilesTest, TrueColourComesBack)
{
    UTexture* Texture = new (UObject::CreatePackage(nullptr, TEXT("Plain")), TEXT("Sky"), RF_Public) UTexture;
    Texture->Format = TEXFMT_BGRA8;
    Texture->Init(1, 4);
    // Each colour byte gets a value of its own, from 0 to 210: the first texel is 0, 15, 30 and
    // the last is 180, 195, 210. Swapped channels or rows would therefore be noticed. The fourth
    // byte of each texel is 0 and must also come back as 0, because the test compares all 16
    // bytes.
    for (INT i = 0; i < 16; i++)
        Texture->Mips(0).DataArray(i) = i % 4 == 3 ? 0 : BYTE(15 * i);
    Editor->NotePackageChange(static_cast<UPackage*>(Texture->GetOuter()));
    Run(TEXT("OBJ EXPORT TYPE=TEXTURE PACKAGE=Plain NAME=Sky FILE=\"@Sky.pcx\""));
    Run(TEXT("TEXTURE IMPORT FILE=\"@Sky.pcx\" NAME=Sky PACKAGE=Back MIPS=0 FLAGS=0"));
    const UTexture* Back = FindObject<UTexture>(nullptr, TEXT("Back.Sky"));
    EXPECT_EQ(ItemsOf(Back->Mips(0).DataArray), ItemsOf(Texture->Mips(0).DataArray));
}

// Fences are painted with magenta gaps. Usual painting programs save them with true colours, or with magenta anywhere in
// their palette.
TEST_F(FResourceFilesTest, MagentaBecomesTransparent)
{
    // Magenta stands at index 1 on purpose. The import has to move it to index 0, and the colour
    // that was at index 0 has to go elsewhere.
    const FColor Colors[] = {FColor(40, 48, 56, 255), FColor(255, 0, 255, 255), FColor(120, 64, 32, 255)};
    for (const INT Format : {TEXFMT_Palette8, TEXFMT_BGRA8})
    {
        UTexture* Fence =
            new (UObject::CreatePackage(nullptr, TEXT("Plain")), TEXT("Fence"), RF_Public) UTexture;
        Fence->Format = ETextureFormat(Format);
        Fence->Init(4, 1);
        Fence->PostLoad();
        BYTE* Texels = Fence->Mips(0).DataArray.GetData();
        for (INT i = 0; i < 3; i++)
        {
            Fence->Palette->Colors(i) = Colors[i];
            // With a palette, a texel is one byte, the index of its colour. Otherwise it takes
            // four bytes in the order blue, green, red, alpha, and the pointer moves on by four
            // for each texel.
            if (Format == TEXFMT_Palette8)
                Texels[i] = BYTE(i);
            else
                for (const BYTE Channel : {Colors[i].B, Colors[i].G, Colors[i].R, BYTE(255)})
                    *Texels++ = Channel;
        }
        Run(TEXT("OBJ EXPORT TYPE=TEXTURE PACKAGE=Plain NAME=Fence FILE=\"@Fence.pcx\""));
        Run(TEXT("TEXTURE IMPORT FILE=\"@Fence.pcx\" NAME=Fence PACKAGE=Back MIPS=1 FLAGS=2"));
        const UTexture* Back = FindObject<UTexture>(nullptr, TEXT("Back.Fence"));
        EXPECT_TRUE(Back->PolyFlags & PF_Masked);
        for (INT i = 0; i < 3; i++)
        {
            const BYTE Texel = Back->Mips(0).DataArray(i);
            // Index 0 must belong to the magenta texel alone. The first texel had index 0 before
            // the export, so it fails here if the import keeps the old indices.
            EXPECT_EQ(Texel == 0, i == 1) << Format << " " << i;
            if (i != 1)
            {
                // Red is enough to tell the colours apart, as the three values are 40, 255 and
                // 120.
                EXPECT_EQ(Back->Palette->Colors(Texel).R, Colors[i].R) << Format << " " << i;
            }
        }
    }
}

// The user improves a picture and imports it again under its name. Walls that use it show the new picture.
TEST_F(FResourceFilesTest, ANewVersionReplacesTheOldOne)
{
    Import(TEXT("Walls"), TEXT("Stone"), 8, 7);
    UTexture* Stone = FindObject<UTexture>(nullptr, TEXT("Walls.Stone"));
    Stone->Scale = 3;
    Stone->PolyFlags = PF_Masked | PF_TwoSided;
    Editor->CurrentTexture = Stone;
    // Package Walls is saved here so that the count of unsaved packages at the end covers the
    // change made by the second import.
    Run(TEXT("POLY SELECT ALL; POLY SETTEXTURE; OBJ SAVEPACKAGE PACKAGE=Walls"));

    const TCHAR* Command =
        TEXT("TEXTURE IMPORT FILE=\"@Picture.pcx\" NAME=Stone PACKAGE=Walls MIPS=0 FLAGS=0");
    // Picture.pcx is still the valid file written by Import, so this failure comes from the user's
    // answer and not from the file.
    Warn.Answer = 0;
    ExpectFailure(Command);
    Warn.Answer = 1;
    // Now the user agrees, but the file can't be read. The old picture must survive this, which
    // the unchanged size of 8 shows.
    WriteFile("Picture.pcx", "no picture");
    ExpectFailure(Command);
    EXPECT_EQ(Stone->USize, 8);
    // Counting starts anew, so that only repaints caused by the successful import are seen.
    static_cast<UTestViewport*>(View)->NumRepaints = 0;
    Import(TEXT("Walls"), TEXT("Stone"), 16, 9);
    EXPECT_GT(static_cast<UTestViewport*>(View)->NumRepaints, 0);
    // The texture must stay the same object, because the surfaces of the level point to it.
    EXPECT_EQ(FindObject<UTexture>(nullptr, TEXT("Walls.Stone")), Stone);
    EXPECT_EQ(Editor->EditLevel->Model->Surfs(0).Texture, Stone);
    EXPECT_EQ(Stone->USize, 16);
    EXPECT_EQ(Stone->Scale, 3);
    EXPECT_EQ(Stone->PolyFlags, DWORD(PF_TwoSided)); // the new picture has no transparent parts
    EXPECT_EQ(Editor->GetUnsavedPackages().Num(), 1);
}

// The first file has an unsupported format, the second a supported one but a size of 100, which is
// no power of two. Either error must state both requirements.
TEST_F(FResourceFilesTest, ErrorsNameTheSupportedPictureFormats)
{
    WriteFile("Photo.png", "\x89PNG" + std::string(200, 1));
    WritePicture("Odd.pcx", 100);
    for (const TCHAR* File : {TEXT("Photo.png"), TEXT("Odd.pcx")})
    {
        const FString Error =
            ExpectFailure(*FString::Printf(TEXT("TEXTURE IMPORT FILE=\"@%s\" NAME=No PACKAGE=No"), File));
        EXPECT_NE(Error.InStr(TEXT("PCX and BMP")), INDEX_NONE) << appToUtf8(*Error);
        EXPECT_NE(Error.InStr(TEXT("powers of two")), INDEX_NONE) << appToUtf8(*Error);
    }
}

TEST_F(FResourceFilesTest, EverySoundComesBack)
{
    LoadGamePackage("Sounds/VSounds.kvax");
    const TArray<USound*> Sounds = GetAll<USound>(TEXT("VSounds"));
    ASSERT_GT(Sounds.Num(), 10);
    for (USound* Sound : Sounds)
    {
        SCOPED_TRACE(appToUtf8(Sound->GetName()));
        const TCHAR* Name = Sound->GetName();
        Run(*FString::Printf(TEXT("OBJ EXPORT TYPE=SOUND PACKAGE=VSounds NAME=%s FILE=\"@Out.wav\""), Name));
        Run(*FString::Printf(TEXT("AUDIO IMPORT FILE=\"@Out.wav\" NAME=%s PACKAGE=Back GROUP=All"), Name));
        const USound* Back = FindObject<USound>(nullptr, *FString::Printf(TEXT("Back.All.%s"), Name));
        ASSERT_TRUE(Back);
        // Loads the source's bytes before they are compared. The copy must equal them exactly, not
        // just sound alike.
        Sound->Data.Load();
        EXPECT_EQ(ItemsOf<BYTE>(Back->Data), ItemsOf<BYTE>(Sound->Data));
    }
}

TEST_F(FResourceFilesTest, CompressedSoundsAreDecodedForTheirFile)
{
    TArray<BYTE> WavData;
    // At 22050 samples per second and two bytes per sample, 44100 bytes last one second, the
    // duration expected at the end.
    WavData.AddZeroed(WAVE_HEADER_BYTES + 44100);
    MakeWaveHeader(WavData, 1, 22050);
    appSaveArrayToFile(WavData, *InFolder(TEXT("@Tone.wav")));
    Run(TEXT("AUDIO IMPORT FILE=\"@Tone.wav\" NAME=Tone PACKAGE=Tones"));
    EXPECT_EQ(Ask(TEXT("Sound"), TEXT("FILETYPE NAME=\"Tone\"")), TEXT("WAV"));
    ASSERT_TRUE(FindObject<USound>(nullptr, TEXT("Tones.Tone"))->CompressXA(*InFolder(TEXT("@Tone.wav"))));
    EXPECT_EQ(Ask(TEXT("Sound"), TEXT("FILETYPE NAME=\"Tone\"")), TEXT("XA"));
    Run(TEXT("OBJ EXPORT TYPE=SOUND PACKAGE=Tones NAME=Tone FILE=\"@Back.wav\""));
    Run(TEXT("AUDIO IMPORT FILE=\"@Back.wav\" NAME=Back PACKAGE=Tones"));
    // Only the duration is compared, because compression may alter the samples.
    EXPECT_NEAR(FindObject<USound>(nullptr, TEXT("Tones.Back"))->GetDuration(), 1, 0.01);
}

TEST_F(FResourceFilesTest, ListsAreSplitAtTheirSeparators)
{
    Import(TEXT("Walls"), TEXT("Stone"));
    Import(TEXT("Walls"), TEXT("brick"));
    Import(TEXT("Doors"), TEXT("Stone"));
    Run(TEXT("TEXTURE NEW NAME=Moss CLASS=Texture GROUP=Old USIZE=64 VSIZE=32 PACKAGE=Walls"));
    EXPECT_EQ(Editor->CurrentTexture->GetPathName(), FString(TEXT("Walls.Old.Moss")));
    // Packages and groups are separated by commas, objects by spaces. Objects are sorted by their
    // written names regardless of case, so brick precedes Doors.Stone. A query without a package
    // adds the package's name only where it is needed: Stone exists in both Doors and Walls, but
    // brick just once.
    const std::pair<const TCHAR*, const TCHAR*> Answers[] = {
        // package Engine isn't listed, as its textures only hold the characters of fonts
        {TEXT("PACKAGES CLASS=Texture"), TEXT("Doors,Walls")},
        {TEXT("GROUPS CLASS=Texture PACKAGE=\"Walls\""), TEXT("Old")},
        {TEXT("GROUPS CLASS=Texture PACKAGE=\"Doors\""), TEXT("")},
        {TEXT("GROUPS CLASS=Texture PACKAGE=\"\""), TEXT("")},
        {TEXT("QUERY TYPE=Texture PACKAGE=\"Walls\""), TEXT("brick Old.Moss Stone")},
        {TEXT("QUERY TYPE=Texture PACKAGE=\"Walls\" GROUP=\"Old\""), TEXT("Moss")},
        {TEXT("QUERY TYPE=Texture PACKAGE=\"\""), TEXT("")},
        {TEXT("Query Type=Texture"), TEXT("brick Doors.Stone Old.Moss Walls.Stone")},
        {TEXT("QUERY TYPE=Nonsense"), TEXT("")},
    };
    for (const auto& [Item, Answer] : Answers)
        EXPECT_EQ(Ask(TEXT("OBJ"), Item), Answer) << appToUtf8(Item);
}

// The mesh browser finds the values in the engine's answer by their positions, so these positions must not
// change.
TEST_F(FResourceFilesTest, SequencesAreDescribed)
{
    LoadGamePackage("System/VMeshes.kv");
    EXPECT_NE((Ask(TEXT("OBJ"), TEXT("Query Type=Mesh")) + TEXT(" ")).InStr(TEXT(" Walker ")), INDEX_NONE);
    const INT Count = appAtoi(*Ask(TEXT("MESH"), TEXT("NUMANIMSEQS NAME=Walker")));
    EXPECT_GT(Count, 1);
    for (INT i = 0; i < Count; i++)
    {
        const FString Answer = Ask(TEXT("MESH"), *FString::Printf(TEXT("ANIMSEQ NAME=\"Walker\" NUM=%i"), i));
        // The last eight characters are a space, the sequence's number in three digits, another
        // space and a three-digit value. For i = 7, the first five of them are " 007 ".
        EXPECT_EQ(Answer.Right(8).Left(5), FString::Printf(TEXT(" %03i "), i));
        EXPECT_GT(appAtoi(*Answer.Right(3)), 0);
    }
    EXPECT_EQ(Ask(TEXT("MESH"), TEXT("NUMANIMSEQS NAME=Nothing")), TEXT("0"));
}

TEST_F(FResourceFilesTest, AClearedTextureShowsNothingOfTheOldPicture)
{
    Import(TEXT("Walls"), TEXT("Stone"), 8, 7);
    UTexture* Stone = FindObject<UTexture>(nullptr, TEXT("Walls.Stone"));
    // Smaller mips and a compressed copy also hold the old picture, so clearing must reach them
    // too. The change flag is reset to prove that the command sets it.
    Stone->CreateMips(1, 1);
    Stone->bHasCompressed = Stone->Compress(TEXFMT_DXT1, 1);
    Stone->bContentChanged = 0;
    Run(TEXT("TEXTURE CLEAR NAME=Walls.Stone"));
    for (const FMipmap& Mip : Stone->Mips)
        EXPECT_EQ(std::count(Mip.DataArray.begin(), Mip.DataArray.end(), 0), Mip.DataArray.Num());
    EXPECT_FALSE(Stone->bHasCompressed);
    EXPECT_TRUE(Stone->bContentChanged);
}

TEST_F(FResourceFilesTest, AnimationsAreAsFastOnEveryMachine)
{
    for (const TCHAR* Name : {TEXT("Fire_A00"), TEXT("Fire_A01"), TEXT("Fire_A02")})
        Import(TEXT("Walls"), Name);
    UTexture* Fire = FindObject<UTexture>(nullptr, TEXT("Walls.Fire_A00"));
    FTime Time = Fire->GetLastUpdateTime();
    for (const INT FrameRate : {30, 60, 200})
    {
        INT NumChanges = 0;
        // Two seconds pass at each frame rate, and ten changes per second make 20. If each frame
        // brought a change, there would be 60, 120 and 400.
        for (INT i = 0; i < FrameRate * 2; i++)
        {
            const UTexture* Old = Fire->Get(Time);
            Time = Time + 1. / FrameRate;
            NumChanges += Fire->Get(Time) != Old;
        }
        EXPECT_NEAR(NumChanges, 20, 1) << FrameRate;
    }
}
