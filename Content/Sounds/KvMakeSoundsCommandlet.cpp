// kvcc makesounds: synthesises the game's sounds from noise and falling tones. All sounds have soft attacks
// and little above 6 kHz, so that they seem to come from the same room.

#include <numbers>
#include "Engine.h"
#include "../Pattern/KvPattern.h"

KV_MAKER(UMakeSoundsCommandlet, "Makes the game's sounds")

constexpr INT SampleRate = 22050;

// The recipe of a sound: a tone that slides from one pitch to another, mixed with noise. Both fade out.
struct FSoundRecipe
{
    const TCHAR* Name;
    FLOAT Seconds;
    FLOAT FromPitch, ToPitch; // the tone's pitch at the start and at the end, in hertz
    FLOAT Tone, Noise;        // how loud the tone and the noise are, 0 to 1
    FLOAT Brightness;         // sound of the noise, from 0 (dull) to 1 (sharp)
    FLOAT Attack;             // seconds until the sound reaches its full loudness
    FLOAT Pulse = 0;          // how many times per second the sound swells; 0: steady
};

static constexpr FSoundRecipe Recipes[] = {
    {TEXT("Step"), 0.2f, 110, 60, 0.35f, 0.35f, 0.25f, 0.004f},
    {TEXT("Land"), 0.35f, 90, 45, 0.6f, 0.5f, 0.2f, 0.004f},
    {TEXT("Splash"), 0.8f, 300, 120, 0.1f, 0.7f, 0.5f, 0.02f, 9},
    {TEXT("Pain"), 0.45f, 260, 150, 0.6f, 0.12f, 0.4f, 0.02f, 14},
    {TEXT("Growl"), 1.1f, 95, 60, 0.7f, 0.25f, 0.2f, 0.08f, 22},
    {TEXT("Strike"), 0.3f, 180, 70, 0.4f, 0.6f, 0.5f, 0.01f},
    {TEXT("Spark"), 0.5f, 1400, 500, 0.35f, 0.25f, 0.8f, 0.005f, 30},
    {TEXT("Burst"), 0.9f, 200, 50, 0.5f, 0.7f, 0.5f, 0.003f},
    {TEXT("Drink"), 0.9f, 220, 420, 0.45f, 0.08f, 0.3f, 0.03f, 6},
    {TEXT("Gate"), 2.f, 55, 50, 0.35f, 0.4f, 0.15f, 0.1f, 5},
};

// The sound of water, which loops without a gap
constexpr FSoundRecipe Water = {TEXT("Water"), 2.f, 0, 0, 0, 0.35f, 0.35f, 0};

static TArray<FLOAT> Mix(const FSoundRecipe& Recipe, INT Seed, UBOOL IsLoop)
{
    TArray<FLOAT> Samples;
    const INT Num = INT(Recipe.Seconds * SampleRate);
    DOUBLE Phase = 0;
    FLOAT FilteredNoise = 0;
    // For a looped sound, the filter starts a tenth of a second before sample 0, so that it has settled at
    // sample 0.
    for (INT i = IsLoop ? -SampleRate / 10 : 0; i < Num; i++)
    {
        const FLOAT Time = FLOAT(i) / SampleRate, Part = Time / Recipe.Seconds;
        FilteredNoise +=
            (2 * Hash((i + Num) % Num, 0, Seed) - 1 - FilteredNoise) * (0.05f + 0.6f * Recipe.Brightness);
        if (i < 0)
            continue;
        Phase += Recipe.FromPitch * std::pow(Recipe.ToPitch / Max(Recipe.FromPitch, 1.f), Part) / SampleRate;
        const FLOAT Tone =
            FLOAT(std::sin(Phase * 2 * std::numbers::pi) + 0.3 * std::sin(Phase * 4 * std::numbers::pi));
        FLOAT Level =
            IsLoop ? 1 : std::exp(-4 * Part) * Min(Time / Recipe.Attack, 1.f) * Min((1 - Part) * 20, 1.f);
        if (Recipe.Pulse > 0)
            Level *= 0.65f + 0.35f * FLOAT(std::sin(Time * Recipe.Pulse * 2 * std::numbers::pi));
        Samples.AddItem((Recipe.Tone * Tone + Recipe.Noise * 2 * FilteredNoise) * Level);
    }
    return Samples;
}

static TArray<BYTE> MakeWave(const TArray<FLOAT>& Samples, UBOOL IsLoop)
{
    constexpr INT SampleSize = 2, FormatSize = 16, LoopSize = 60;
    TArray<BYTE> File;
    FByteArrayWriter Ar(File);
    const auto Mark = [&](const char* Text) { Ar.Serialize(const_cast<char*>(Text), 4); };
    const auto Long = [&](INT Value) { Ar << Value; };
    const auto Word = [&](_WORD Value) { Ar << Value; };
    const INT DataSize = Samples.Num() * SampleSize;
    Mark("RIFF");
    Long(4 + 8 + FormatSize + 8 + DataSize + (IsLoop ? 8 + LoopSize : 0));
    Mark("WAVE");
    Mark("fmt ");
    Long(FormatSize);
    Word(1);
    Word(1);
    Long(SampleRate);
    Long(SampleRate * SampleSize);
    Word(SampleSize);
    Word(SampleSize * 8);
    Mark("data");
    Long(DataSize);
    for (const FLOAT Sample : Samples)
        Word(_WORD(SWORD(appRound(Clamp(Sample, -1.f, 1.f) * 24000))));
    if (IsLoop)
    {
        Mark("smpl");
        Long(LoopSize);
        for (INT Value : {0, 0, 1000000000 / SampleRate, 60, 0, 0, 0, 1, 0, 0, 0, 0, Samples.Num() - 1, 0, 0})
            Long(Value);
    }
    return File;
}

static void MakeSound(UPackage* Package, const FSoundRecipe& Recipe, INT Seed, UBOOL IsLoop)
{
    const TArray<BYTE> File = MakeWave(Mix(Recipe, Seed, IsLoop), IsLoop);
    const BYTE* Address = File.GetData();
    auto* Factory = new (UObject::GetTransientPackage()) USoundFactory;
    Factory->FactoryCreateBinary(USound::StaticClass(), Package, Recipe.Name, RF_Public, nullptr, TEXT("wav"),
                                 Address, Address + File.Num(), GWarn);
}

INT UMakeSoundsCommandlet::Main(const TCHAR* Parms)
{
    guard(UMakeSoundsCommandlet::Main);
    // Loads package Engine, because it declares the variables of class I3DL2Listener. Variables without a
    // declaration aren't saved, so the reverberation settings below would be missing in the file.
    LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal);
    UPackage* Package = CreatePackage(nullptr, TEXT("VSounds"));
    INT Seed = 1;
    for (const FSoundRecipe& Recipe : Recipes)
        MakeSound(Package, Recipe, Seed++, 0);
    MakeSound(Package, Water, Seed, 1);

    auto* Stone = new (Package, TEXT("Stone"), RF_Public) UI3DL2Listener;
    Stone->Density = Stone->Diffusion = 1;
    Stone->Gain = 0.4f;
    Stone->GainHF = 0.5f;
    Stone->DecayTime = 2.6f;
    Stone->DecayHFRatio = 0.6f;
    Stone->ReflectionsGain = 0.4f;
    Stone->ReflectionsDelay = 0.012f;
    Stone->LateReverbGain = 1.2f;
    Stone->LateReverbDelay = 0.02f;
    Stone->AirAbsorptionGainHF = 0.994f;
    Stone->bDecayHFLimit = 1;
    return !SavePackage(Package, nullptr, RF_Public, TEXT("..\\Sounds\\VSounds.kvax"), GWarn, nullptr, 1);
    unguard;
}
