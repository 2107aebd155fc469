/*
 * Chooses the picture for a notification and finds a URL for it within a bounded time. A group's
 * own picture comes before that of the person, and a cached one is used without loading.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { UlmeraClient } from "@/client/current-client";
import { mediaKey, resolveMediaUrl } from "@/client/files/media-url";
import { blobCache } from "@/client/files/page-blob-cache";
import { uuidToString } from "@/schema/ids";
import type { Maybe } from "@/text/records";

/** No notification waits longer for its picture. */
const NOTIFICATION_ICON_TIMEOUT_MS = 1500;

export const isGroupLikeChat = ({ kind }: Chat): boolean =>
  kind !== ChatKind.DIRECT && kind !== ChatKind.SAVED;

/** The picture of the group, else of the person. */
export function notificationIconFileId(chat: Maybe<Chat>, actor: Maybe<User>): string | null {
  // A group without a picture gives null here, so the person's is used instead.
  const ofChat = chat && isGroupLikeChat(chat) ? uuidToString(chat.avatarFileId) : null;
  return ofChat ?? uuidToString(actor?.avatarFileId);
}

export async function fetchNotificationIcon(
  client: UlmeraClient,
  fileId: string | null,
): Promise<string | undefined> {
  if (fileId === null) return undefined;
  const known = blobCache.peekUrl("avatar", mediaKey(fileId, "preview"));
  if (known) return known;
  const loading = resolveMediaUrl(client, fileId, { kind: "preview", bucket: "avatar" });
  // Resolves with null after 1.5 seconds instead of failing, so a slow picture leads to a
  // notification without one.
  const tooLate = new Promise<null>((resolve) =>
    setTimeout(resolve, NOTIFICATION_ICON_TIMEOUT_MS, null),
  );
  // Losing the race does not cancel the loading. If it fails before the time is up, this call
  // fails too.
  return (await Promise.race([loading, tooLate])) ?? undefined;
}
