/*
 * Applies the reverb settings of a zone to a single OpenAL effect. Init looks up the extension's
 * functions and creates the slot and the effect. SetZone then copies changed settings into the
 * effect through Load and attaches it to the slot. While Slot is 0, SetZone and Exit return early,
 * because the function pointers may still be null.
 */
#include "KvEcho.h"

#include <AL/efx.h>

// The functions of OpenAL's effects extension, which must be looked up by name.
#define EFX_FUNCTIONS(Row)                                                                                   \
    Row(LPALGENEFFECTS, alGenEffects) Row(LPALDELETEEFFECTS, alDeleteEffects) Row(LPALEFFECTI, alEffecti)    \
        Row(LPALEFFECTF, alEffectf) Row(LPALGENAUXILIARYEFFECTSLOTS, alGenAuxiliaryEffectSlots)              \
            Row(LPALDELETEAUXILIARYEFFECTSLOTS, alDeleteAuxiliaryEffectSlots)                                \
                Row(LPALAUXILIARYEFFECTSLOTI, alAuxiliaryEffectSloti)
// The list is expanded twice: here into one static pointer for each function, and in Init into the
// lookups that fill them.
#define EFX_ROW(Type, Name) static Type Name;
EFX_FUNCTIONS(EFX_ROW)
#undef EFX_ROW

void FEcho::Init(ALCdevice* Device)
{
    if (!alcIsExtensionPresent(Device, "ALC_EXT_EFX"))
        return;
#define EFX_ROW(Type, Name) Name = reinterpret_cast<Type>(alGetProcAddress(#Name));
    EFX_FUNCTIONS(EFX_ROW)
#undef EFX_ROW
    alGenAuxiliaryEffectSlots(1, &Slot);
    // An echo fades with the distance of its sound, as the sound itself does. OpenAL would compute the fading from
    // the distance in metres, but it doesn't know how long the world's units are.
    alAuxiliaryEffectSloti(Slot, AL_EFFECTSLOT_AUXILIARY_SEND_AUTO, AL_FALSE);
    alGenEffects(1, &Effect);
    alEffecti(Effect, AL_EFFECT_TYPE, AL_EFFECT_REVERB);
}

// OpenAL refuses to delete a slot while a source still sends to it, so the voices must end first,
// as in UALAudioSubsystem::Destroy.
void FEcho::Exit()
{
    if (!Slot)
        return;
    alDeleteAuxiliaryEffectSlots(1, &Slot);
    alDeleteEffects(1, &Effect);
    Slot = Effect = 0;
}

void FEcho::Load(const UI3DL2Listener* Listener)
{
    const struct
    {
        ALenum Name;
        FLOAT Value, Smallest, Largest;
    } Values[] = {
        {AL_REVERB_DENSITY, Listener->Density, 0, 1},
        {AL_REVERB_DIFFUSION, Listener->Diffusion, 0, 1},
        {AL_REVERB_GAIN, Listener->Gain, 0, 1},
        {AL_REVERB_GAINHF, Listener->GainHF, 0, 1},
        {AL_REVERB_DECAY_TIME, Listener->DecayTime, 0.1f, 20},
        {AL_REVERB_DECAY_HFRATIO, Listener->DecayHFRatio, 0.1f, 2},
        {AL_REVERB_REFLECTIONS_GAIN, Listener->ReflectionsGain, 0, 3.16f},
        {AL_REVERB_REFLECTIONS_DELAY, Listener->ReflectionsDelay, 0, 0.3f},
        {AL_REVERB_LATE_REVERB_GAIN, Listener->LateReverbGain, 0, 10},
        {AL_REVERB_LATE_REVERB_DELAY, Listener->LateReverbDelay, 0, 0.1f},
        {AL_REVERB_AIR_ABSORPTION_GAINHF, Listener->AirAbsorptionGainHF, 0.892f, 1},
        {AL_REVERB_ROOM_ROLLOFF_FACTOR, Listener->RoomRolloffFactor, 0, 10},
    };
    // OpenAL rejects a value out of range and keeps the previous one. Clamped, a decay time of 25
    // becomes 20 instead.
    for (const auto& [Name, Value, Smallest, Largest] : Values)
        alEffectf(Effect, Name, Clamp(Value, Smallest, Largest));
    alEffecti(Effect, AL_REVERB_DECAY_HFLIMIT, Listener->bDecayHFLimit);
}

void FEcho::SetZone(const AZoneInfo* Zone)
{
    guard(FEcho::SetZone);
    if (!Slot)
        return;
    UI3DL2Listener* Listener = Zone && Zone->bReverbZone ? Zone->ReverbListener : nullptr;
    // Changed is read through the zone's own pointer, never through Current. Going from one zone
    // without reverb to another also returns here, as both are null.
    if (Listener == Current && !(Listener && Listener->Changed))
        return;
    Current = Listener;
    if (Listener)
    {
        Load(Listener);
        Listener->Changed = 0;
    }
    // A slot keeps a copy of the effect's settings, so the effect must be attached again after
    // each Load.
    alAuxiliaryEffectSloti(Slot, AL_EFFECTSLOT_EFFECT, Listener ? ALint(Effect) : AL_EFFECT_NULL);
    unguard;
}
