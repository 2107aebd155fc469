/*
 * Gives the message composer a small chat to work in. `ComposerPage` lets the user pick a chat,
 * and `OpenChat` holds what a full message view would: the reply, the edited row, the thread and
 * the dropped files. Buttons on the rows set that state, the composer receives it as props, and
 * its callbacks clear it again. The message list shows texts, entities and files plainly, so that
 * the outcome of sending can be read from the page.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { FormattedText } from "@proto/ulmera/v1/domain/timeline_pb";
import { type FormEvent, useEffect, useState } from "react";
import { ulmera } from "@/client/current-client";
import { MessageComposer } from "@/composer/send/MessageComposer";
import { DEFAULT_CHAT_CAPABILITIES } from "@/derived/messages/capabilities";
import type { MessageRow } from "@/derived/messages/message-row";
import { useTimelineRows } from "@/derived/messages/timeline-rows";
import { iamClient } from "@/identity/identity";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { chatTitle } from "@/text/chat-names";
import { Button } from "@/ui/controls/Button";
import { Input } from "@/ui/controls/Input";

export function SignInForm() {
  const signIn = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    // Must come before the `await`: `currentTarget` is empty once the event has been handled.
    const form = new FormData(event.currentTarget);
    const [email, password] = [String(form.get("email")), String(form.get("password"))];
    await iamClient.flow.start({ kind: "signin", email, password });
  };
  return (
    <form className="m-auto flex gap-2" onSubmit={(event) => void signIn(event)}>
      <Input name="email" aria-label="Email" autoComplete="username" />
      <Input name="password" aria-label="Password" type="password" />
      <Button type="submit">Sign in</Button>
    </form>
  );
}

/** The chats of a user, and in the open one the composer below plain messages. */
export function ComposerPage() {
  const { stores } = ulmera();
  const chats = useDerived(() => [...stores.chats.entries()], [stores]);
  const selfId = useValue(stores.selfId);
  const [chatId, setChatId] = useState<string>();
  // Undefined until a chat is chosen, and again if its row goes away, which closes the open chat.
  const chat = useRow(stores.chats, chatId);
  return (
    <>
      <nav aria-label="Chats" className="flex gap-1 overflow-x-auto p-2">
        {chats.map(([id, each]) => (
          <Button
            key={id}
            size="xs"
            variant={id === chatId ? "secondary" : "ghost"}
            onClick={() => setChatId(id)}
          >
            {chatTitle(each, stores.users, selfId)}
          </Button>
        ))}
      </nav>
      {chat && chatId && <OpenChat key={chatId} chat={chat} chatId={chatId} />}
    </>
  );
}

/** The part of a message view that the composer talks to. */
function OpenChat({ chat, chatId }: { chat: Chat; chatId: string }) {
  const client = ulmera();
  const { timeline, chats } = client;
  const timelineId = uuidToString(chat.timelineId) as string;
  // These rows include messages still on their way. Such a row has a `sendState`, and the page
  // offers no editing for it.
  const rows = useTimelineRows(client, timelineId);
  // A reply is kept as an id and looked up in the rows on each render, so the composer sees the
  // current row, or null if it is gone. An edit keeps the row itself.
  const [replyToId, setReplyToId] = useState<bigint | null>(null);
  const [editingRow, setEditingRow] = useState<MessageRow | null>(null);
  const [dropped, setDropped] = useState<readonly File[]>([]);
  // The message whose thread is written to, or undefined for the chat itself. While it is set, the
  // composer may not keep drafts, and the next click on any Thread button goes back to the chat.
  const [rootId, setRootId] = useState<bigint>();
  // The chat is shown and its timeline opened together, and the chat is hidden when the component
  // goes. `StrictMode` repeats this in development, so hiding and showing again must be harmless.
  useEffect(() => {
    // Offline, what is there already is shown.
    chats.show(chatId).catch(() => {});
    timeline.open(timelineId).catch(() => {});
    return () => void chats.hide(chatId);
  }, [chats, timeline, chatId, timelineId]);

  // Editing and replying exclude each other here, so beginning an edit drops the reply. The result
  // says whether there was a row: if the user has no sent message of their own, `onEditLast`
  // passes undefined, any edit ends, and the answer is false.
  const edit = (row: MessageRow | undefined) => {
    setEditingRow(row ?? null);
    setReplyToId(null);
    return row !== undefined;
  };
  const thread = { threadRootMsgId: rootId };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: files are dropped on the whole chat
    <section
      className="grain relative flex min-h-0 flex-1 flex-col"
      onDragOver={(event) => event.preventDefault()}
      onDrop={(event) => {
        // Without this the browser would open the dropped file in place of the page.
        event.preventDefault();
        // Copied into an array, because the list of a drop is emptied after the event. A second
        // drop replaces files that the composer hasn't cleared yet.
        setDropped([...event.dataTransfer.files]);
      }}
    >
      <ul aria-label="Messages" className="flex flex-1 flex-col gap-1 overflow-y-auto p-4">
        {rows.map((row) => (
          <li key={row.key} data-entities={entitiesOf(row.message.text)}>
            <span className="whitespace-pre-wrap">{row.message.text?.text}</span>
            {row.pendingAttachments?.map(({ name }) => (
              <i key={name}> [{name}]</i>
            ))}
            {row.message.fileIds.map((id) => (
              <FileName key={uuidToString(id)} fileId={uuidToString(id)} />
            ))}
            {row.message.reply && <i> ↩ {row.message.reply.quote?.text}</i>}
            <Button size="xs" variant="link" onClick={() => setReplyToId(row.msgId)}>
              Reply
            </Button>
            {!row.sendState && (
              <Button size="xs" variant="link" onClick={() => edit(row)}>
                Edit
              </Button>
            )}
            <Button
              size="xs"
              variant="link"
              onClick={() => setRootId(rootId ? undefined : row.msgId)}
            >
              Thread
            </Button>
          </li>
        ))}
      </ul>
      <div className="px-(--island-pad) pb-[max(var(--island-pad),var(--safe-bottom))]">
        <MessageComposer
          target={{ chatId, timelineId, ...thread }}
          caps={{ ...DEFAULT_CHAT_CAPABILITIES, canDraft: !rootId }}
          replyToMessageId={replyToId}
          replyRow={rows.find(({ msgId }) => msgId === replyToId) ?? null}
          editingRow={editingRow}
          onClearReply={() => setReplyToId(null)}
          onClearEditing={() => setEditingRow(null)}
          onEditAgain={edit}
          onDelete={({ msgId }) => {
            // The edit ends first, so the composer doesn't hold on to a row that is about to go.
            setEditingRow(null);
            void timeline.delete(timelineId, [msgId]);
          }}
          onEditLast={() => edit(rows.findLast(({ isOwn, sendState }) => isOwn && !sendState))}
          droppedFiles={dropped}
          onClearDroppedFiles={() => setDropped([])}
        />
      </div>
    </section>
  );
}

/**
 * Puts the formatting into an attribute that a test can compare. An entity of case `x` at offset 2
 * with length 5 becomes `x 2 5`, and several are joined by commas. Without a text it is empty.
 */
const entitiesOf = (text: FormattedText | undefined): string =>
  text?.entities.map(({ kind, offset, length }) => `${kind.case} ${offset} ${length}`).join() ?? "";

/**
 * A component for each file, so that each can follow its own row. Until the row is there, the
 * brackets stay empty.
 */
function FileName({ fileId }: { fileId: string | null }) {
  return <i> [{useRow(ulmera().stores.files, fileId)?.fileName}]</i>;
}
