import { iamClient } from "@/identity/identity";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { clientAtom } from "../current-client";
import { forgetSavedPaths } from "../files/saved-paths";
import { forgetTransfers } from "../files/transfers";
import { type ClientWork, clientWork, startClientWork } from "../tasks/client-work";
import type { Notify } from "../tasks/notices";
import { createAuthAdapter } from "./auth-adapter";
import type { HeadlessClient } from "./headless-client";
import { createGuestClient, createSignedInClient, type GuestPass } from "./page-clients";
import { appPassRejectionHandler } from "./pass-rejection";

export type BootOptions = {
  notify: Notify;
  /** What other rooms run while somebody is signed in. */
  work?: readonly ClientWork[];
};

type Running = {
  client: HeadlessClient;
  /** Null for a guest. */
  userId: string | null;
  endWork(): void;
};

/** The page's one client: that of the signed-in user, or a guest's in its place. */
let running: Running | null = null;
/** Resolves when nothing is left on the disk of the users before. */
let wiped: Promise<unknown> = Promise.resolve();
/** Gives the signed-in user a client of their own, and takes it away. */
let followSession = (): void => {};

/** Lets the page have a client whenever somebody is signed in. To be called once. */
export function bootClient({ notify, work = [] }: BootOptions): void {
  const auth = createAuthAdapter(iamClient);
  const onAuthLost = appPassRejectionHandler(iamClient, auth, notify);

  followSession = () => {
    // A guest's call goes on whatever becomes of the session.
    if (running?.userId === null) return;
    const userId = auth.getSelfId();
    if (running && running.userId !== userId) signOut(running);
    if (running) return;
    void appTelemetry.setAccount(userId);
    if (userId === null) return;
    const client = createSignedInClient(userId, auth, { onAuthLost, notify });
    enter({ client, userId, endWork: startClientWork(client, [...clientWork, ...work]) });
    wiped.then(() => client.start()).catch(startFailed);
  };
  auth.onChange(followSession);

  window.addEventListener("pagehide", () => void running?.client.stop());
  window.addEventListener("pageshow", ({ persisted }) => {
    // The browser kept the page, but its client was stopped for good.
    if (persisted) location.reload();
  });
}

/** Puts a guest in the place of whoever has the page. */
export function startGuestClient({
  onAuthLost,
  ...pass
}: GuestPass & { onAuthLost(): void }): HeadlessClient {
  if (running) void leave(running).stop();
  void appTelemetry.setAccount(pass.selfId);
  const client = createGuestClient(pass, (reason) => {
    appTelemetry.event("auth.session.lost", { reason, guest: true });
    const error = new Error(`guest pass unusable (${reason})`);
    appTelemetry.capture(error, { handled: true, groupKey: "auth.session.lost" });
    onAuthLost();
  });
  enter({ client, userId: null, endWork: () => {} });
  client.start().catch(startFailed);
  return client;
}

/** The guest leaves; whoever is signed in has the page again. */
export function disposeClient(): void {
  if (!running) return;
  void leave(running).stop();
  void appTelemetry.setAccount(null);
  followSession();
}

function enter(next: Running): void {
  running = next;
  clientAtom.set(next.client);
}

function leave({ client, endWork }: Running): HeadlessClient {
  endWork();
  running = null;
  clientAtom.set(null);
  return client;
}

/** Leaves nothing for the next user, neither in the page nor on the disk. */
function signOut(leaving: Running): void {
  const client = leave(leaving);
  forgetTransfers();
  forgetSavedPaths();
  wiped = Promise.all([wiped, client.signOut()]).catch((error) => {
    appTelemetry.capture(error, { handled: true, groupKey: "client.signOut" });
  });
}

function startFailed(error: unknown): void {
  appTelemetry.capture(error, { handled: true, groupKey: "client.start" });
  console.warn("[ulmera] client.start failed", error);
}
