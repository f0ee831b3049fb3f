#pragma once
// Terms of the servers' logs, with fixed numbers. The game itself doesn't use them; scripts may.

#include "core/describe.h"

ENUM(DCDurationType, Login, Game, Wait)
ENUM(DCGuildOperation, Create, GetRecommend, Search, Enter, Exit, Kickout, Kickedout, AllowEnter, AllowedEnter, Modifer,
     RefuseEnter, RefusedEnter, TransferCaptain, BecomeCaptain, Applicant, SetViceCaptain, RemoveViceCaptain,
     BecomeViceCaptain, ViceCaptainRemoved, ChangeName, Invite, BeInvite, InviteEnter, InviteRefuse)
