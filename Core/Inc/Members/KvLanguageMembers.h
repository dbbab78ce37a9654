// The members of class Language. KvMembers.h tells what the rows mean.

KV_AT(40, ULanguage*, SuperLanguage, "native const")
