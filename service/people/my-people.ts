/*
 * Changes what a person keeps about themselves and others: settings, contacts and blocks. Each
 * change is stored under the caller's id, sent to the caller's devices and followed by an entry in
 * the presence outcome, because these rows decide who may see whom. Adding checks the other person
 * first, while removing only acts if there was something to remove.
 */
import { create } from "@bufbuild/protobuf";
import { BlockSchema, ContactSchema } from "@proto/ulmera/v1/domain/user_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { UserService } from "@proto/ulmera/v1/rpc/user_pb";
import { idText } from "../core/ids";
import type { Call, Handlers } from "../core/methods";
import { invalid, notFound } from "../core/refusals";
import { plainLine, textOf } from "../core/texts";
import { settleInvitesOf } from "../invites/settle";

const ALIAS = 64;

/**
 * Gives the id as text after making sure that the user exists and isn't the caller. It throws
 * before anything is written, so callers run it first.
 */
function requireOther({ tx, me }: Call, id: Uuid | undefined): string {
  const userId = idText(id);
  if (!tx.tables.users.has(userId)) throw notFound("user");
  if (userId === me) throw invalid("that is the caller");
  return userId;
}

/** A person's settings, contacts and blocks. They also decide who may see when they are there. */
export const myPeopleMethods: Handlers<typeof UserService> = {
  updateSettings({ tx, me }, request) {
    const settings = tx.tables.settings.get(me);
    if (!settings) throw notFound("settings");
    // An unset privacy field arrives as 0, so || keeps the stored audience. The other fields can
    // be absent, so ?? keeps the old value only then: notifyPush false does switch it off. The
    // mail kinds sit in a message of their own, so an empty list clears them while a missing
    // message leaves them alone.
    const changed = {
      ...settings,
      privacyDm: request.privacyDm || settings.privacyDm,
      privacyCalls: request.privacyCalls || settings.privacyCalls,
      privacyInvites: request.privacyInvites || settings.privacyInvites,
      privacyPresence: request.privacyPresence || settings.privacyPresence,
      privacyForwards: request.privacyForwards || settings.privacyForwards,
      notifyPush: request.notifyPush ?? settings.notifyPush,
      notifyEmailKinds: request.notifyEmailKinds?.kinds ?? settings.notifyEmailKinds,
      locale: request.locale ?? settings.locale,
      app: request.app ?? settings.app,
    };
    tx.tables.settings.put(changed, me);
    tx.toUser(me, { case: "settingsUpdated", value: { settings: changed } });
    tx.outcome.presence.push(me);
    return { settings: changed };
  },

  addContact(call, request) {
    const { tx, me } = call;
    requireOther(call, request.userId);
    const contact = create(ContactSchema, {
      contactUserId: request.userId,
      alias: textOf(plainLine(request.alias), ALIAS),
    });
    tx.tables.contacts.put(contact, me);
    tx.toUser(me, { case: "contactUpserted", value: { contact } });
    tx.outcome.presence.push(me);
    return { contact };
  },

  removeContact({ tx, me }, { userId }) {
    // Delete reports whether a row was there, so removing somebody twice sends one event and still
    // succeeds.
    if (tx.tables.contacts.delete(me, idText(userId))) {
      tx.toUser(me, { case: "contactRemoved", value: { contactUserId: userId } });
      tx.outcome.presence.push(me);
    }
    return {};
  },

  blockUser(call, request) {
    const { tx, me } = call;
    requireOther(call, request.userId);
    const block = create(BlockSchema, { blockedUserId: request.userId });
    tx.tables.blocks.put(block, me);
    tx.toUser(me, { case: "blockAdded", value: { block } });
    // Invitations are settled in the same transaction as the block. Unblocking has no step that
    // brings them back.
    settleInvitesOf(tx, idText(request.userId), me);
    tx.outcome.presence.push(me);
    return { block };
  },

  unblockUser({ tx, me }, { userId }) {
    // No check of the user is needed here: an id that isn't blocked deletes nothing and gets the
    // same empty answer.
    if (tx.tables.blocks.delete(me, idText(userId))) {
      tx.toUser(me, { case: "blockRemoved", value: { blockedUserId: userId } });
      tx.outcome.presence.push(me);
    }
    return {};
  },
};
