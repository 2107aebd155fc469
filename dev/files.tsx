import { type FormEvent, StrictMode, useEffect } from "react";
import { createRoot } from "react-dom/client";
import { clientAtom, type UlmeraClient } from "@/client/current-client";
import { cancelSave, saveMediaFile } from "@/client/files/save-media-file";
import { transfers } from "@/client/files/transfers";
import { useMediaUrl } from "@/client/files/use-media-url";
import { World } from "@/client/world/world";
import { MediaZone } from "@/client/zones/media-zone";
import { currentSession, iamClient, useSession } from "@/identity/identity";
import { useValue } from "@/lib/store/hooks";
import { createRpcClients } from "@/wire/rpc-clients";
import { createRpcTransport } from "@/wire/rpc-transport";

/** As much of a client as files need: nothing is synchronised, only what is chosen here is known. */
function startClient(): () => void {
  const world = new World();
  const url = new URL("/ws", location.href.replace("http", "ws")).href;
  const getToken = () => currentSession.get()?.access_token;
  const transport = createRpcTransport({ url, auth: { getToken } });
  const media = new MediaZone(world, createRpcClients(transport).media);
  const withTelemetryContext = <Result,>(_: object, work: () => Result) => work();
  const stores = { ...world.tables, connection: world.connection };
  const client = { stores, media, withTelemetryContext };
  clientAtom.set(client as unknown as UlmeraClient);
  return () => {
    clientAtom.set(null);
    transport.close();
  };
}

/** What a browser test drives the page with. */
const page = { iamClient };
declare global {
  var filesPage: typeof page;
}
globalThis.filesPage = page;

function FilesPage() {
  const { user } = useSession();
  const userId = user?.id;
  useEffect(() => (userId ? startClient() : undefined), [userId]);
  const client = useValue(clientAtom);
  return (
    <main>
      <h1>{user ? `Files of ${user.email}` : "Signed out"}</h1>
      {client && <FileList client={client} />}
      <Transfers />
    </main>
  );
}

function FileList({ client }: { client: UlmeraClient }) {
  const files = useValue(client.stores.files);
  const upload = async (event: FormEvent<HTMLInputElement>) => {
    for (const blob of event.currentTarget.files ?? []) {
      const sha256 = new Uint8Array(
        await crypto.subtle.digest("SHA-256", await blob.arrayBuffer()),
      );
      await client.media.upload({ blob, sha256, mime: blob.type, fileName: blob.name });
    }
  };
  return (
    <>
      <input type="file" aria-label="Upload" onChange={(event) => void upload(event)} />
      <ul aria-label="Files">
        {[...files].map(([fileId, { fileName }]) => (
          <FileRow key={fileId} fileId={fileId} fileName={fileName} />
        ))}
      </ul>
    </>
  );
}

function FileRow({ fileId, fileName }: { fileId: string; fileName: string }) {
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
  const rows = useValue(transfers);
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
