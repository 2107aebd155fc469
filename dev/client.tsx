/*
 * Boots the real client on a bare page, without the app's interface, and leaves it to a browser
 * test through a global. `ClientPage` shows the sign-in form until `clientAtom` holds a client,
 * then the chats, and below them the timeline of the chosen one. What is drawn comes from the
 * client's stores, while clicks and forms only call the client's operations, so a result is seen
 * once the stores have it.
 */
import { create } from "@bufbuild/protobuf";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { FormattedTextSchema, type Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { type FormEvent, StrictMode, useEffect, useState } from "react";
import { createRoot } from "react-dom/client";
import { bootClient } from "@/client/boot/boot-client";
import { clientAtom, type UlmeraClient } from "@/client/current-client";
import type { ClientNotice } from "@/client/tasks/notices";
import { iamClient, useSession } from "@/identity/identity";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";

/** What a browser test drives the page with. */
const page = { iamClient, clientAtom, notices: [] as ClientNotice["kind"][] };
declare global {
  var clientPage: typeof page;
}
// Set before the client boots, so that a test can reach the notices from the first one on.
globalThis.clientPage = page;
// Only the kind of a notice is kept, in the order of arrival.
bootClient({ notify: ({ kind }) => page.notices.push(kind) });

/**
 * The heading follows the session and the body follows the client. They are separate sources, so
 * one can change a moment before the other.
 */
function ClientPage() {
  const { user } = useSession();
  const client = useValue(clientAtom);
  return (
    <main>
      <h1>{user ? `Chats of ${user.email}` : "Signed out"}</h1>
      {client ? <Chats client={client} /> : <SignInForm />}
    </main>
  );
}

function SignInForm() {
  const signIn = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    // The form is read before the first `await`, because `currentTarget` is empty once the event
    // has been handled.
    const form = new FormData(event.currentTarget);
    const [email, password] = [String(form.get("email")), String(form.get("password"))];
    await iamClient.flow.start({ kind: "signin", email, password });
  };
  return (
    <form onSubmit={(event) => void signIn(event)}>
      <input name="email" aria-label="Email" autoComplete="username" />
      <input
        name="password"
        aria-label="Password"
        type="password"
        autoComplete="current-password"
      />
      <button type="submit">Sign in</button>
    </form>
  );
}

function Chats({ client }: { client: UlmeraClient }) {
  const { stores, role } = client;
  const chats = useDerived(() => stores.chats.byId(), [stores]);
  const { sync } = useValue(stores.connection);
  const [chatId, setChatId] = useState<string>();
  // The row is looked up by id on each render instead of being kept from the click, so the
  // timeline gets the chat as the store has it now. Nothing is open until an id is chosen.
  const chat = useRow(stores.chats, chatId);
  return (
    <>
      <p role="status">{`${role}, ${sync}`}</p>
      <ul aria-label="Chats">
        {[...chats].map(([id, { title }]) => (
          <li key={id}>
            <button type="button" onClick={() => setChatId(id)}>
              {title}
            </button>
          </li>
        ))}
      </ul>
      {chat && chatId && <Timeline key={chatId} client={client} chatId={chatId} chat={chat} />}
    </>
  );
}

/**
 * Mounted with the chat's id as its key, so another chat begins with a fresh component and an
 * empty message field.
 */
function Timeline({ client, chatId, chat }: { client: UlmeraClient; chatId: string; chat: Chat }) {
  const { stores, chats, timeline } = client;
  const timelineId = uuidToString(chat.timelineId) as string;
  // Until the window of this timeline is in the store, the list is simply empty.
  const messages = useRow(stores.windows, timelineId)?.messages ?? [];
  // Wakes the page whenever one of them changes.
  useDerived(() => stores.pendingMessages.byId(), [stores]);
  // The chat is shown and its timeline opened on mount, and the chat is hidden on the way out. In
  // development `StrictMode` runs this twice, as show, hide, show, so the operations have to bear
  // repetition.
  useEffect(() => {
    // Offline, what is there already is shown.
    chats.show(chatId).catch(() => {});
    timeline.open(timelineId).catch(() => {});
    return () => void chats.hide(chatId);
  }, [chats, timeline, chatId, timelineId]);

  const send = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    const field = event.currentTarget.elements.namedItem("text") as HTMLInputElement;
    // The text is taken before the field is cleared on the next line. The other order would send
    // an empty message.
    const text = create(FormattedTextSchema, { text: field.value });
    field.value = "";
    // Not awaited: a message on its way is listed from the pending ones, with its state before the
    // text.
    void timeline.send({ target: { timelineId }, text });
  };
  return (
    <>
      <ul aria-label="Messages">
        {messages.map((message) =>
          message.text ? (
            <MessageRow key={String(message.msgId)} client={client} message={message} />
          ) : null,
        )}
        {stores.pendingByTimeline(timelineId).map(({ randomId, request, state }) => (
          <li key={randomId}>{`${state}: ${request.text?.text}`}</li>
        ))}
      </ul>
      <form onSubmit={send}>
        <input name="text" aria-label="Message" />
        <button type="submit">Send</button>
      </form>
    </>
  );
}

/**
 * A component for each message, so that each can follow the row of its own sender with a hook.
 */
function MessageRow({ client, message }: { client: UlmeraClient; message: Message }) {
  const sender = useRow(client.stores.users, uuidToString(message.senderUserId));
  return <li>{`${sender?.displayName}: ${message.text?.text}`}</li>;
}

createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <ClientPage />
  </StrictMode>,
);
