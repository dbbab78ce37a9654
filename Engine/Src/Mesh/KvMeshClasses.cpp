// Registers the classes of the folder Mesh, and declares their members to script.

#include "Mesh/KvDecal.h"
#include "Mesh/KvParticleFX.h"
#include "Mesh/KvParticleList.h"
#include "Mesh/KvWind.h"

KV_IMPLEMENT_CLASS(ADecal)
KV_IMPLEMENT_CLASS(AParticleFX)
KV_IMPLEMENT_CLASS(UParticleList)
KV_IMPLEMENT_CLASS(AWind)

#define KV_CLASS ADecal
#define KV_MEMBERS "Members/KvDecalMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AParticleFX
#define KV_MEMBERS "Members/KvParticleFXMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AWind
#define KV_MEMBERS "Members/KvWindMembers.h"
#include "Members/KvDeclareClass.h"
