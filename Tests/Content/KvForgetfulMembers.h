/* Gives UForgetful its single member, for both uses of KV_MEMBERS. */
KV_AT(40, INT, Count, "")
KV_UNSHARED()
