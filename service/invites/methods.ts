import type { InviteService } from "@proto/ulmera/v1/rpc/invite_pb";
import type { Handlers } from "../core/methods";
import { invitationMethods } from "./answers";
import { linkMethods } from "./links";

export const inviteMethods: Handlers<typeof InviteService>[] = [invitationMethods, linkMethods];
