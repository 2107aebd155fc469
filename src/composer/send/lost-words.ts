import type { FormattedText } from "@proto/ulmera/v1/domain/timeline_pb";
import { toast } from "sonner";
import type { UlmeraClient } from "@/client/current-client";
import { translate } from "@/i18n/i18n";
import { isUuid } from "@/schema/ids";
import { copyText } from "@/ui/copy-text";
import { SyncPhase } from "@/wire/phases";
import { placeOf, type TextPlace } from "./places";

/** Whether the user is in the chat of a timeline. Unknown while the client starts or ends. */
export function isInChatOf({ stores }: UlmeraClient, timelineId: string): boolean | undefined {
  if (stores.syncPhase.get() !== SyncPhase.Live) return;
  return [...stores.chats.values()].some((chat) => isUuid(chat.timelineId, timelineId));
}

const toastOf = (place: TextPlace) => `words:${placeOf(place)}`;

/** The chat went while somebody wrote: whoever never gets back in can take the words along. */
export function offerLostWords({ text }: FormattedText, place: TextPlace): void {
  const id = toastOf(place);
  toast.message(text, {
    id,
    // There is more to decide than in other toasts, but it covers the next chat's header.
    duration: 20_000,
    closeButton: true,
    classNames: { title: "line-clamp-2" },
    action: {
      label: translate("ulmera.middle.bubble.context.copyText"),
      onClick: async (event) => {
        event.preventDefault();
        if (await copyText(text)) toast.dismiss(id);
      },
    },
  });
}

/** The chat is back, and the words are in its input. */
export const withdrawLostWords = (place: TextPlace) => toast.dismiss(toastOf(place));
