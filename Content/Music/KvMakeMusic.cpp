// MakeMusic SONG FILE: renders a song of the game to an Ogg Vorbis file of one minute. The file loops without
// a gap: notes that sound beyond its end continue at its beginning.
//
// Rendering takes long, so the build renders the songs again only if this program has changed. For this
// reason MakeMusic is a separate program that doesn't contain the engine. Otherwise, each change of the
// engine would make the build render all songs again.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <numbers>
#include <string_view>
#include <vector>
#include "KvOggWriter.h"

// ---- Scores ------------------------------------------------------------------------------------------------

constexpr INT NumBars = 16, BeatsPerBar = 4, NumBeats = NumBars * BeatsPerBar;
constexpr FLOAT SongSeconds = 60, BeatSeconds = SongSeconds / NumBeats;

// Notes are numbered in semitones; 60 is middle C.
struct FScore
{
    const char* Name;
    INT Chords[NumBars][4];
    INT Tune[NumBeats]; // one note per beat; 0 is a rest
    FLOAT TuneSeconds;  // how long a note of the tune sounds
    FLOAT TuneLevel;
};

// Both songs are in D minor.
static constexpr FScore Scores[] = {
    {"Wyldmoor",
     {{50, 57, 62, 65},
      {48, 57, 62, 65},
      {46, 58, 62, 65},
      {41, 57, 60, 65},
      {43, 58, 62, 67},
      {50, 57, 62, 65},
      {45, 57, 61, 64},
      {45, 55, 61, 64},
      {50, 57, 62, 65},
      {48, 55, 60, 64},
      {46, 58, 62, 65},
      {41, 57, 60, 65},
      {43, 58, 62, 67},
      {46, 58, 62, 65},
      {45, 57, 62, 64},
      {38, 57, 62, 65}},
     {69, 74, 76, 77, 76, 0, 74, 0, 74, 72, 70, 65, 69, 0, 72, 0, // first half of the tune
      70, 74, 79, 0,  77, 0, 74, 0, 76, 73, 69, 0,  0,  0, 69, 0,
      74, 77, 81, 0,  79, 0, 76, 0, 77, 74, 70, 0,  72, 0, 69, 0, // second half of the tune
      70, 69, 67, 0,  65, 0, 70, 0, 69, 67, 64, 0,  62, 0, 0,  0},
     3.5f,
     0.3f},
    {"Cellar",
     {{38, 50, 57, 65},
      {38, 50, 57, 65},
      {38, 50, 58, 65},
      {38, 50, 58, 65},
      {43, 50, 58, 62},
      {43, 50, 58, 62},
      {45, 52, 57, 61},
      {45, 52, 57, 61},
      {38, 50, 57, 65},
      {38, 50, 57, 64},
      {41, 48, 57, 65},
      {41, 48, 57, 65},
      {43, 50, 58, 67},
      {43, 50, 58, 67},
      {45, 52, 61, 64},
      {45, 52, 61, 67}},
     {0, 0, 86, 0,  0,  0,  0, 81, 0, 0, 0,  0, 0, 82, 0, 0, //
      0, 0, 0,  79, 0,  0,  0, 0,  0, 0, 76, 0, 0, 0,  0, 0, //
      0, 0, 86, 0,  84, 0,  0, 0,  0, 0, 0,  0, 0, 81, 0, 0, //
      0, 0, 0,  0,  0,  79, 0, 0,  0, 0, 73, 0, 0, 0,  0, 0},
     6,
     0.16f},
};

// ---- Sound synthesis ---------------------------------------------------------------------------------------

constexpr INT SampleRate = 11025, NumSamples = INT(SongSeconds * SampleRate);

// The samples of the looped song: writing beyond the end continues at the beginning
using FTrack = std::vector<FLOAT>;

static FLOAT GetPitch(INT Note)
{
    return 440 * std::pow(2.f, FLOAT(Note - 69) / 12);
}

// Adds a sine tone. Rotates a unit vector by a constant angle per sample, which is faster than calling sin().
template<class TLevel>
static void AddTone(FTrack& Track, FLOAT Start, FLOAT Seconds, FLOAT Pitch, TLevel GetLevel)
{
    const DOUBLE Angle = 2 * std::numbers::pi * Pitch / SampleRate;
    const FLOAT Cos = FLOAT(std::cos(Angle)), Sin = FLOAT(std::sin(Angle));
    FLOAT X = 1, Y = 0;
    INT Position = INT(Start * SampleRate) % NumSamples;
    for (INT i = 0; i < INT(Seconds * SampleRate); i++)
    {
        Track[Position] += Y * GetLevel(i);
        const FLOAT OldX = X;
        X = X * Cos - Y * Sin;
        Y = OldX * Sin + Y * Cos;
        Position = Position + 1 < NumSamples ? Position + 1 : 0;
    }
}

// Adds a note of a chord. It fades in, and fades out while the next chord fades in.
static void AddChordNote(FTrack& Track, FLOAT Start, INT Note)
{
    constexpr FLOAT Swell = 1.6f, Level = 0.12f;
    const FLOAT Seconds = BeatsPerBar * BeatSeconds + Swell;
    const INT Edge = INT(Swell * SampleRate), Length = INT(Seconds * SampleRate);
    for (const auto& [Partial, Share] : {std::pair(1.f, 1.f), {2.004f, 0.35f}, {2.99f, 0.12f}})
        AddTone(Track, Start, Seconds, GetPitch(Note) * Partial,
                [=, Share = Share](INT i) {
                    return Level * Share * std::min({i, Length - i, Edge}) / Edge;
                });
}

// Adds a plucked string, whose higher partials decay faster.
static void AddPluckedNote(FTrack& Track, FLOAT Start, INT Note, FLOAT Seconds, FLOAT Level)
{
    constexpr INT Attack = SampleRate / 100;
    for (INT Partial = 1; Partial <= 3; Partial++)
    {
        const FLOAT Fade = std::exp(-5.f * Partial / (Seconds * SampleRate));
        FLOAT Loudness = Level / FLOAT(Partial * Partial);
        AddTone(Track, Start, Seconds / Partial, GetPitch(Note) * Partial,
                [=](INT i) mutable { return (Loudness *= Fade) * std::min(i, Attack) / Attack; });
    }
}

// Returns the track with the reverberation of a stone hall: feedback delays with a low-pass filter. Runs over
// the loop twice: the first pass only fills the delay lines, so that the beginning has the echoes of the end.
static FTrack AddReverb(const FTrack& Track, const std::initializer_list<INT>& Delays)
{
    constexpr FLOAT Feedback = 0.8f, Damping = 0.45f, Share = 0.1f;
    FTrack Result = Track;
    for (const INT Delay : Delays)
    {
        std::vector<FLOAT> Line(Delay);
        FLOAT Filtered = 0;
        INT Position = 0;
        for (INT i = 0; i < 2 * NumSamples; i++)
        {
            const INT iSample = i < NumSamples ? i : i - NumSamples;
            Filtered += (Line[Position] - Filtered) * (1 - Damping);
            if (i >= NumSamples)
                Result[iSample] += Filtered * Share;
            Line[Position] = Track[iSample] + Filtered * Feedback;
            Position = Position + 1 < Delay ? Position + 1 : 0;
        }
    }
    return Result;
}

static bool MakeSong(const FScore& Score, const char* File)
{
    FTrack Track(NumSamples);
    for (INT Bar = 0; Bar < NumBars; Bar++)
        for (const INT Note : Score.Chords[Bar])
            AddChordNote(Track, Bar * BeatsPerBar * BeatSeconds, Note);
    for (INT Beat = 0; Beat < NumBeats; Beat++)
        if (Score.Tune[Beat])
            AddPluckedNote(Track, Beat * BeatSeconds, Score.Tune[Beat], Score.TuneSeconds, Score.TuneLevel);

    constexpr FLOAT Loudest = 0.35f;
    FTrack Sides[] = {AddReverb(Track, {778, 1026, 1355}), AddReverb(Track, {745, 1058, 1451})};
    FLOAT Peak = 0;
    for (const FTrack& Side : Sides)
        for (const FLOAT Sample : Side)
            Peak = std::max(Peak, std::abs(Sample));
    for (FTrack& Side : Sides)
        for (FLOAT& Sample : Side)
            Sample *= Loudest / Peak;
    std::ofstream Out(File, std::ios::binary);
    FOggWriter Writer(SampleRate, [&](const BYTE* Bytes, INT Count)
                      { Out.write(reinterpret_cast<const char*>(Bytes), Count); });
    Writer.Write(Sides[0].data(), Sides[1].data(), NumSamples);
    Writer.Finish();
    return Out.flush().good();
}

int main(int Count, char** Words)
{
    for (const FScore& Score : Scores)
        if (Count == 3 && std::string_view(Words[1]) == Score.Name)
            return !MakeSong(Score, Words[2]);
    std::fprintf(stderr, "Usage: MakeMusic SONG FILE\n");
    return 1;
}
