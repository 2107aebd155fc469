/*
 * Supplies the composer with menu entries for polls, to-do lists and events, and with the dialogs
 * that the first two open. An entry only sets which dialog is shown; the dialog hands back a
 * draft, which is turned into message content and sent through `send`. Events take another way:
 * their entry passes the chat to `plan` and nothing is sent from here. The caller places both
 * `menuItems` and `dialogs`, as the entries do nothing visible without the dialogs.
 */
import { CalendarPlus, ChartNoAxesColumn, ListChecks } from "lucide-react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import type { SendParams } from "@/client/zones/timeline/sending";
import type { ChatCapabilities } from "@/derived/messages/capabilities";
import { useTranslate } from "@/i18n/i18n";
import { planEvent } from "@/shell/requests/chats";
import { useTaken } from "@/shell/requests/request";
import { uiSounds } from "@/shell/ui-sounds";
import { formattedText } from "@/text/formatted-text";
import type { ActionMenuItem } from "@/ui/menus/action-menu-items";
import { PollDialogGate, TodoDialogGate } from "./gates";
import type { PollDraftResult } from "./PollCreateDialog";
import type { TodoDraftResult } from "./TodoCreateDialog";

type Message = SendParams<{ timelineId: string }>;

type Options = {
  caps: Pick<ChatCapabilities, "canPoll" | "canTodo" | "canCreateEvent">;
  chatId: string;
  /** What a poll or a list is written for. */
  place: string;
  /** Where it goes and what it answers by then. */
  target: () => Omit<Message, "poll" | "todo">;
  /** It is on its way: the reply is answered. */
  onSent: () => void;
};

const texts = (lines: readonly string[]) => lines.map((line) => formattedText(line));

/** Polls and to-do lists, from the entry in the menu to the sent message; and new events. */
export function useCreation({ caps, chatId, place, target, onSent }: Options) {
  const client = ulmera();
  const translate = useTranslate();
  const plan = useTaken(planEvent);
  // One value for both dialogs, so they can't be open together.
  const [shown, setShown] = useState<"poll" | "todo" | null>(null);

  // The target is asked for at the moment of sending, so it reflects the reply as it stands then.
  // `onSent` has to come after that, because it tells the owner that the reply is answered. It
  // doesn't wait for the sending to succeed.
  const send = (content: Pick<Message, "poll" | "todo">) => {
    // What becomes of the message shows in its row.
    void client.timeline.send({ ...target(), ...content });
    uiSounds.messageSent.play();
    onSent();
  };
  // The draft says whether votes are anonymous and the message says whether voters are public,
  // hence the negation.
  const sendComposerPoll = ({ question, options, anonymous, multiple }: PollDraftResult) =>
    send({
      poll: {
        question: formattedText(question),
        options: texts(options),
        multipleChoice: multiple,
        publicVoters: !anonymous,
      },
    });
  // `rights` holds the two switches of the draft, which go into the message under the same names.
  const sendComposerTodo = ({ title, items, ...rights }: TodoDraftResult) =>
    send({ todo: { title: formattedText(title), items: texts(items), ...rights } });

  const dialog = (name: "poll" | "todo") => ({
    open: shown === name,
    onOpenChange: (open: boolean) => setShown(open ? name : null),
  });
  const menuItems: ActionMenuItem[] = [];
  if (caps.canPoll) {
    menuItems.push({
      kind: "action",
      icon: <ChartNoAxesColumn />,
      label: translate("ulmera.middle.composer.attachPoll"),
      onSelect: () => setShown("poll"),
    });
  }
  if (caps.canTodo) {
    menuItems.push({
      kind: "action",
      icon: <ListChecks />,
      label: translate("ulmera.middle.composer.attachTodo"),
      onSelect: () => setShown("todo"),
    });
  }
  // Needs both the right in this chat and something that takes the request; without a `plan` the
  // entry would have nothing to call.
  if (plan && caps.canCreateEvent) {
    menuItems.push({
      kind: "action",
      icon: <CalendarPlus />,
      label: translate("ulmera.events.newEvent"),
      onSelect: () => plan({ chatId }),
    });
  }
  return {
    menuItems,
    dialogs: (
      <>
        <PollDialogGate {...dialog("poll")} place={place} onCreate={sendComposerPoll} />
        <TodoDialogGate {...dialog("todo")} place={place} onCreate={sendComposerTodo} />
      </>
    ),
  };
}
