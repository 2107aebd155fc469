import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { ulmera } from "@/client/current-client";
import { errorToastText } from "@/client/errors/error-texts";
import { handleErrorMessage } from "@/derived/handles/handle-verdicts";
import { translate } from "@/i18n/i18n";
import { trackAnalytics } from "@/identity/analytics";
import { uuidToString } from "@/schema/ids";
import { showOwnChat } from "@/shell/links/show-chat";
import { setCreatePeerOpen } from "@/shell/navigation/navigation-state";
import type { NewChatKind } from "./kinds";
import { endPlan } from "./plan";

export type NewChatValues = { title: string; handle: string; about: string };

/** All that the user says of a chat, beside who is invited. */
export type NewChatDetails = NewChatValues & { avatarFileId: string | null };

export type NewChat = NewChatDetails & { kind: NewChatKind; invitees: readonly User[] };

/** What the form has to say, and where. */
export type Refusal = { field: "handle" | "root"; message: string };

function refusalOf(error: unknown): Refusal {
  const ofHandle = handleErrorMessage(error);
  if (ofHandle) {
    return { field: ofHandle.field, message: translate(ofHandle.key, ofHandle.params) };
  }
  const reason = errorToastText(error);
  const isGeneral = reason === translate("ulmera.errors.unknown");
  const message = isGeneral ? translate("ulmera.left.createPeer.couldNotCreate") : reason;
  return { field: "root", message };
}

/** Makes the chat and shows it; null when that went well. */
export async function submitNewChat(chat: NewChat): Promise<Refusal | null> {
  const { kind, title, handle, about, invitees, avatarFileId } = chat;
  try {
    const chatId = await ulmera().chats.create({
      kind,
      title,
      about: about || undefined,
      handle: handle || undefined,
      avatarFileId,
      inviteUserIds: invitees.flatMap(({ id }) => uuidToString(id) ?? []),
    });
    trackAnalytics("create_peer", { kind });
    endPlan();
    // Both are one step: nobody comes back to a form that is done.
    setCreatePeerOpen(false);
    showOwnChat(chatId);
    return null;
  } catch (error) {
    return refusalOf(error);
  }
}
