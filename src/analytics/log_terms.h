#pragma once
// Terms of the servers' logs that no record carries. Their numbers are fixed.

#include "core/describe.h"

ENUM(DCDurationType, Login, Game, Wait)
ENUM(DCGuildOperation, Create, GetRecommend, Search, Enter, Exit, Kickout, Kickedout, AllowEnter, AllowedEnter, Modifer,
     RefuseEnter, RefusedEnter, TransferCaptain, BecomeCaptain, Applicant, SetViceCaptain, RemoveViceCaptain,
     BecomeViceCaptain, ViceCaptainRemoved, ChangeName, Invite, BeInvite, InviteEnter, InviteRefuse)
