import type { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { hasCallGrant, withCallGrant } from "@/derived/calls/moderation";
import { translate } from "@/i18n/i18n";
import { OneByOne } from "@/lib/one-by-one";
import { isUuid } from "@/schema/ids";
import { pageLog } from "@/telemetry/page-log";
import { UlmeraError } from "@/wire/ulmera-error";

type Target = { readonly callId: string; readonly targetUserId: string };

/**
 * Of each participant. A change names all rights that somebody has from then on. So it begins with what
 * the one before it left: else the second of two quick ones would take the first back.
 */
const changes = new OneByOne();

async function attempt(action: string, target: Target, change: () => Promise<void>) {
  try {
    await change();
  } catch (error) {
    // They have left meanwhile.
    if (UlmeraError.from(error).scope === "notFound") return;
    pageLog("web", "error", `[ParticipantTile] ${action} failed`, {
      error: String(error),
      ...target,
    });
    toast(translate("ulmera.calls.moderation.failed"));
  }
}

/** Gives somebody a right, or takes it. */
export const setGrant = (target: Target, grant: CallGrant, isOn: boolean): Promise<void> =>
  changes.run(
    () =>
      attempt("setGrant", target, async () => {
        const { callId, targetUserId } = target;
        const { calls, stores } = ulmera();
        const roster = stores.callParticipants.get(callId);
        const entry = roster?.find(({ userId }) => isUuid(userId, targetUserId));
        // They have left meanwhile, or somebody else did the same.
        if (!entry || hasCallGrant(entry, grant) === isOn) return;
        const grants = withCallGrant(entry, grant, isOn);
        await calls.manageParticipant(callId, targetUserId, { grants });
      }),
    `${target.callId} ${target.targetUserId}`,
  );

/** Sends somebody out of the call. */
export const kick = (target: Target): Promise<void> =>
  attempt("kick", target, () =>
    ulmera().calls.manageParticipant(target.callId, target.targetUserId, { kick: true }),
  );
