/*
 * Boots the client and renders a bare page of chats, their files and the transfers, with a global
 * through which it can be driven from outside. Session, client and rows are read through hooks;
 * without a client only the heading and the transfers are shown. Each chat opens its timeline,
 * flattens its messages into file ids and renders a row per id, where the file can be saved or the
 * save cancelled. Transfers come from a store of their own, not from the client's stores.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { type FormEvent, StrictMode, useEffect } from "react";
import { createRoot } from "react-dom/client";
import { bootClient } from "@/client/boot/boot-client";
import { clientAtom, type UlmeraClient } from "@/client/current-client";
import { cancelSave, saveMediaFile } from "@/client/files/save-media-file";
import { transfers } from "@/client/files/transfers";
import { useMediaUrl } from "@/client/files/use-media-url";
import { iamClient, useSession } from "@/identity/identity";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";

/** What a browser test drives the page with. */
const page = { iamClient };
declare global {
  var filesPage: typeof page;
}
// Set before the page renders, so iamClient can be reached even while nobody is signed in.
globalThis.filesPage = page;
bootClient({ notify() {} });

function FilesPage() {
  const { user } = useSession();
  const client = useValue(clientAtom);
  return (
    <main>
      <h1>{user ? `Files of ${user.email}` : "Signed out"}</h1>
      {client && <Files client={client} />}
      <Transfers />
    </main>
  );
}

function Files({ client }: { client: UlmeraClient }) {
  const chats = useDerived(() => client.stores.chats.byId(), [client]);
  return [...chats].map(([id, chat]) => (
    <ChatFiles key={id} client={client} chatId={id} chat={chat} />
  ));
}

function ChatFiles({ client, chatId, chat }: { client: UlmeraClient; chatId: string; chat: Chat }) {
  const { stores, chats, timeline } = client;
  // The cast takes for granted that a chat has a timeline id. The same id finds the loaded
  // messages and addresses what is sent.
  const timelineId = uuidToString(chat.timelineId) as string;
  // A window that is not there yet reads as an empty list, so the file input is usable before any
  // message has arrived.
  const messages = useRow(stores.windows, timelineId)?.messages ?? [];
  // Both calls start without waiting for each other, and a rejection of either is dropped. The
  // cleanup hides the chat on unmount or when a dependency changes; under StrictMode in
  // development, mounting therefore runs show, hide and show again.
  useEffect(() => {
    // Offline, what is there already is shown.
    chats.show(chatId).catch(() => {});
    timeline.open(timelineId).catch(() => {});
    return () => void chats.hide(chatId);
  }, [chats, timeline, chatId, timelineId]);

  const send = (event: FormEvent<HTMLInputElement>) => {
    for (const blob of event.currentTarget.files ?? []) {
      // An image/png blob goes out as a photo with a local URL. A PDF, or a blob whose type is
      // empty, goes out as a file without one.
      const kind = blob.type.startsWith("image/") ? "photo" : "file";
      const localUrl = kind === "photo" ? URL.createObjectURL(blob) : undefined;
      const media = { blob, kind, localUrl, mime: blob.type, fileName: blob.name } as const;
      // Each chosen blob gets its own call with a list of one, and none is awaited, so several can
      // be under way at once.
      void timeline.sendWithMedia({ target: { timelineId } }, [media]);
    }
  };
  // Keeps message order, then the order within a message: ids [a, b] and [c] become [a, b, c].
  const fileIds = messages.flatMap((message) =>
    message.fileIds.map((id) => uuidToString(id) ?? ""),
  );
  return (
    <>
      <input type="file" multiple aria-label={`Send to ${chat.title}`} onChange={send} />
      <ul>
        {fileIds.map((fileId) => (
          <FileRow key={fileId} client={client} fileId={fileId} />
        ))}
      </ul>
    </>
  );
}

function FileRow({ client, fileId }: { client: UlmeraClient; fileId: string }) {
  // Undefined while the store has no row for the file; the buttons are there regardless.
  const fileName = useRow(client.stores.files, fileId)?.fileName;
  const url = useMediaUrl(fileId, { originalFallback: false });
  return (
    <li>
      {url && <img src={url} alt={fileName} />}
      {fileName}
      <button type="button" onClick={() => saveMediaFile(fileId, fileName)}>
        Save
      </button>
      <button type="button" onClick={() => cancelSave(fileId)}>
        Cancel
      </button>
    </li>
  );
}

function Transfers() {
  const rows = useDerived(() => transfers.byId(), []);
  return (
    <ul aria-label="Transfers">
      {[...rows].map(([key, { kind, name, state, received, total }]) => (
        <li key={key}>{`${kind} ${name}: ${state}, ${received} of ${total}`}</li>
      ))}
    </ul>
  );
}

createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <FilesPage />
  </StrictMode>,
);
