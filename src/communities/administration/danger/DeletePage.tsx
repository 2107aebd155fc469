import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { Trash2 } from "lucide-react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { selectChat } from "@/shell/navigation/select-chat";
import { Button } from "@/ui/controls/Button";
import { reportRefusal } from "../report-refusal";

const chatTexts = "ulmera.settings.chat.delete";

const textKeys = {
  topic: ["ulmera.settings.topic.delete.title", "ulmera.settings.topic.delete.description"],
  channel: [`${chatTexts}.titleChannel`, `${chatTexts}.descriptionChannel`],
  chat: [`${chatTexts}.titleChat`, `${chatTexts}.descriptionChat`],
} as const;

function textsFor(kind: ChatKind | undefined) {
  if (kind === ChatKind.TOPIC) return textKeys.topic;
  return kind === ChatKind.CHANNEL ? textKeys.channel : textKeys.chat;
}

type Props = { chatId: string; onCancel: () => void; onDeleted: () => void };

/** Deletes the chat for everybody. The page itself is the question. */
export function DeletePage({ chatId, onCancel, onDeleted }: Props) {
  const translate = useTranslate();
  const client = ulmera();
  const kind = useRow(client.stores.chats, chatId)?.kind;
  // The chat is gone a moment before the dialog is.
  const [[title, description]] = useState(() => textsFor(kind));
  const [isDeleting, setDeleting] = useState(false);
  const remove = async () => {
    setDeleting(true);
    try {
      await client.chats.delete(chatId);
      selectChat(null);
      onDeleted();
    } catch (error) {
      reportRefusal("[peer-settings] delete", error);
    }
    setDeleting(false);
  };
  return (
    <div className="mx-auto flex max-w-sm flex-col items-center py-10 text-center">
      <span className="grid size-16 place-items-center rounded-full bg-destructive-soft text-destructive-text">
        <Trash2 aria-hidden="true" className="size-7" />
      </span>
      <h3 className="mt-5 font-bold font-title text-lg">{translate(title)}</h3>
      <p className="mt-1.5 text-pretty text-muted-foreground text-sm">{translate(description)}</p>
      <div className="mt-6 flex gap-2">
        <Button variant="ghost" onClick={onCancel}>
          {translate("ulmera.common.actions.cancel")}
        </Button>
        <Button variant="destructive" disabled={isDeleting} onClick={() => void remove()}>
          {translate(`${chatTexts}.confirm`)}
        </Button>
      </div>
    </div>
  );
}
