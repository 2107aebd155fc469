/*
 * Connects requests to plan an event with a single dialog: takePlans stores the chat asked for,
 * and the host keeps the dialog open while one is stored.
 */
import { clientValue } from "@/client/client-value";
import { useValue } from "@/lib/store/hooks";
import { planEvent } from "@/shell/requests/chats";
import { useStillShown } from "@/ui/overlays/use-still-shown";
import { EventDialogGate } from "./EventDialogGate";

const plannedChatId = clientValue<string | null>(null);

export const takePlans = () => planEvent.take(({ chatId }) => plannedChatId.set(chatId));

/** The dialog for a new event of a chat, whoever asks for it. */
export function PlanEventHost() {
  const chatId = useValue(plannedChatId);
  // Closing sets chatId to null at once; the dialog's preset comes from this value instead.
  const shownId = useStillShown(chatId);
  return (
    <EventDialogGate
      open={chatId !== null}
      onOpenChange={(open) => open || plannedChatId.set(null)}
      presetChatId={shownId ?? undefined}
    />
  );
}
