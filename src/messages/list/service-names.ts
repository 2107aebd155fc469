/*
 * Gives the name that a sentence about an event uses for a user, with a translated word in its
 * place when no record is found, and declares what a service notice is given.
 */
import { ulmera } from "@/client/current-client";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import { translate } from "@/i18n/i18n";
import { displayName } from "@/text/names";
import { recordOf } from "@/text/records";
import type { ServiceItem } from "./items";

export type ServiceNoticeProps = {
  readonly item: ServiceItem;
  readonly target: ComposerTarget;
  readonly onJumpToMessage: (msgId: bigint) => void;
};

/** Who did something, for the sentence about it. */
export function someoneOr(userId: string | null): string {
  const user = recordOf(ulmera().stores.users, userId);
  return user ? displayName(user) : translate("ulmera.middle.service.someone");
}
