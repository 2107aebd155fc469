import type { JoinCallAsGuestResponse } from "@proto/ulmera/v1/rpc/call_pb";
import type { PreviewLinkResponse } from "@proto/ulmera/v1/rpc/invite_pb";
import type { UlmeraClient } from "@/client/current-client";
import { writeCallResumeMuted } from "@/derived/calls/call-resume";
import { ValueStore } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { loadPart } from "@/shell/stale-code";
import { pageLog } from "@/telemetry/page-log";
import { UlmeraError } from "@/wire/ulmera-error";
import { createGuestRpc, type GuestRpc } from "./guest-rpc";
import {
  clearGuestCallSession,
  readGuestCallSession,
  readWaitingGuest,
  saveGuestCallSession,
  saveGuestName,
  saveWaitingGuest,
} from "./guest-storage";

/** What the service has told a guest about the way into the call. */
export type GuestPlace = {
  readonly callId: string;
  readonly timelineId: string;
  readonly livekitToken: string;
  readonly livekitUrl: string;
};

/** What is found behind the link; null until it is known. */
export type LinkPreview = PreviewLinkResponse["kind"] | "invalid" | null;

/** "lost": the line broke. */
type RoomEnd = "left" | "removed" | "lost";
export type CallEnd = RoomEnd | "expired";

export type GuestCallState =
  | { readonly name: "preview"; readonly hasFailed?: boolean }
  | { readonly name: "joining" | CallEnd }
  | { readonly name: "inCall"; readonly place: GuestPlace };

/** Whoever only looks at the link needs no client, and that is most of the app's code. */
const loadClients = () => loadPart(() => import("@/client/boot/boot-client"));
type Clients = Awaited<ReturnType<typeof loadClients>>;

/** Nobody waits longer for the service to hear that a guest has left. */
const longestFarewellMs = 2000;

/**
 * Somebody without an account, in the call behind one link.
 *
 *     preview → joining → inCall → left → preview      the guest leaves, or the room drops them
 *                  ↓         ↓
 *               preview   expired → preview            refused · the pass is no longer good
 *                         removed, lost → preview      a moderator took the guest out · the line was lost
 *
 * After a reload it begins with "joining", as the guest who was in the call before.
 */
export class GuestCall {
  readonly state = new ValueStore<GuestCallState>({ name: "preview" });
  readonly preview = new ValueStore<LinkPreview>(null);
  /** The client that this call gave the page, and what takes it away. */
  #client: UlmeraClient | null = null;
  #disposeClient = () => {};
  /** What has to end before the next join: it speaks in another name. */
  #farewell: Promise<unknown> = Promise.resolve();
  #looking: Promise<void>;
  #isOver = false;

  constructor(
    readonly secret: string,
    private readonly line: GuestRpc = createGuestRpc(),
  ) {
    this.#looking = this.#look();
  }

  /** Takes the guest of this tab back into the call, or on with their way there, if there is one. */
  async resume(): Promise<void> {
    const waiting = readWaitingGuest(this.secret);
    if (waiting !== null) return this.join(waiting);
    const stored = readGuestCallSession(this.secret);
    if (!stored) return;
    const { token, displayName } = stored;
    const hasWorked = await this.#join(displayName, token);
    if (hasWorked || this.#isOver) return;
    // Nobody has asked for it, so nobody has to know that it failed.
    this.state.set({ name: "preview" });
  }

  async join(displayName: string): Promise<void> {
    if (this.state.get().name === "joining") return;
    // Whoever presses a button to join wants to be heard.
    writeCallResumeMuted(false);
    saveWaitingGuest(this.secret, displayName);
    // As the same guest: rights that a moderator took stay taken.
    const token = readGuestCallSession(this.secret)?.token ?? null;
    const hasWorked = await this.#join(displayName, token);
    const isStranger = token !== null && readGuestCallSession(this.secret) === null;
    if (hasWorked || (isStranger && (await this.#join(displayName, null)))) {
      saveGuestName(displayName);
    }
  }

  /** From a card that says how the call ended. */
  backToPreview(): void {
    this.state.set({ name: "preview" });
    this.#looking = this.#look();
  }

  leave(): void {
    const { callId } = this.#place ?? {};
    clearGuestCallSession(this.secret);
    this.state.set({ name: "left" });
    const client = this.#client;
    if (!client || !callId) return;
    const patience = new Promise((resolve) => setTimeout(resolve, longestFarewellMs));
    const left = client.calls.leave(callId).catch(() => {}); // The roster finds out by itself.
    this.#farewell = Promise.race([left, patience]).then(() => this.#dropClient());
  }

  /** The media room is closed, whoever did that. A reload may try to come back. */
  outOfRoom(how: RoomEnd): void {
    if (this.state.get().name !== "inCall") return;
    this.#dropClient();
    this.state.set({ name: how });
  }

  /** The page closes, or shows another link. */
  end(): void {
    this.#isOver = true;
    this.#dropClient();
    this.line.close();
  }

  get #place(): GuestPlace | undefined {
    const state = this.state.get();
    return state.name === "inCall" ? state.place : undefined;
  }

  async #look(): Promise<void> {
    // Anybody may look, but not a guest of this very call.
    this.line.setGuestToken(null);
    try {
      const { kind } = await this.line.rpc.invite.previewLink({ secret: this.secret });
      this.preview.set(kind);
    } catch (error) {
      if (this.#isOver) return;
      pageLog("web", "warn", "[guest-call] preview failed", { error: String(error) });
      this.preview.set("invalid");
    }
  }

  /** With a token as the guest it belongs to, else as a new one. */
  async #join(displayName: string, token: string | null): Promise<boolean> {
    this.state.set({ name: "joining" });
    await Promise.all([this.#farewell, this.#looking]);
    this.line.setGuestToken(token);
    try {
      const clients = await loadClients().finally(() => saveWaitingGuest(this.secret, null));
      const request = { secret: this.secret, displayName };
      const answer = await this.line.rpc.call.joinCallAsGuest(request);
      if (this.#isOver) return false;
      const pass = token ?? new TextDecoder().decode(answer.guestSessionToken);
      this.#enter(clients, answer, pass, displayName);
      return true;
    } catch (error) {
      if (this.#isOver) return false;
      // The call itself turns this guest down, or else the pass is of no more use.
      if (UlmeraError.from(error).scope !== "call") clearGuestCallSession(this.secret);
      pageLog("web", "warn", "[guest-call] join failed", { error: String(error) });
      this.state.set({ name: "preview", hasFailed: true });
      return false;
    }
  }

  #enter(
    { startGuestClient, disposeClient }: Clients,
    answer: JoinCallAsGuestResponse,
    token: string,
    displayName: string,
  ): void {
    const { me, callTimelineId, livekitToken, livekitUrl } = answer;
    const [selfId, callId] = [uuidToString(me?.userId), uuidToString(me?.callId)];
    const timelineId = uuidToString(callTimelineId);
    if (!selfId || !callId || !timelineId) throw new Error("guest join: incomplete answer");
    const client = startGuestClient({
      token,
      selfId,
      timelineId,
      onAuthLost: () => this.#expire(client),
    });
    this.#client = client;
    this.#disposeClient = disposeClient;
    // What a guest may do has to be known even if the next answer is lost: the microphone is on already.
    client.calls.absorbParticipant(me);
    // Fills the client's own tables with the call.
    client.calls.joinAsGuest(this.secret, displayName).catch(() => {});
    saveGuestCallSession(this.secret, { token, selfId, timelineId, displayName });
    const place = { callId, timelineId, livekitToken, livekitUrl };
    this.state.set({ name: "inCall", place });
  }

  #expire(client: UlmeraClient): void {
    if (client !== this.#client) return;
    clearGuestCallSession(this.secret);
    this.#dropClient();
    this.state.set({ name: "expired" });
  }

  #dropClient(): void {
    if (!this.#client) return;
    this.#client = null;
    this.#disposeClient();
  }
}
