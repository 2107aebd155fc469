import type { UlmeraClient } from "@/client/current-client";
import { RecentKeys } from "@/lib/recent-keys";
import { SyncPhase } from "@/wire/phases";
import { fetchNotificationIcon } from "./notification-icon";
import {
  isWindowFocused,
  type SystemNotificationRequest,
  showSystemNotification,
} from "./system-notification";

export type Speech = Omit<SystemNotificationRequest, "icon" | "badge"> & {
  readonly iconFileId: string | null;
  /** What somebody who looks at the app gets instead. */
  readonly whileLooking?: () => void;
};

/** Something that has just come and that the user may have to hear of. */
export type Announcement = {
  /** The same in every tab, and for everything that tells of the same. */
  readonly about: string;
  readonly happenedAtMs: number;
  /** Of what was missed, only the latest of each group counts. */
  readonly group: string;
  /** It came before this tab could tell: whoever looks at the app has it before them. */
  readonly isLate?: boolean;
  /** Worked out when it is said; null when there is nothing left to say. */
  readonly compose: () => Speech | null;
};

/** What comes later than this was missed: the page slept, or had no line. */
const missedAfterMs = 15_000;
/** Nothing more was missed when so long nothing came. */
const quietMs = 2000;
/**
 * Another tab, or another device, may have the user's eyes: it speaks first, or tells that the
 * message is read.
 */
const patienceMs = 700;

/**
 * Tells the user of each thing once: by a sound or a toast while they look at the app, else by a
 * notification of the system, in one of the tabs.
 *
 * live → catching up: something comes that happened a while ago
 * catching up → live: it is quiet again; of what came, the latest is said as far as it is unread
 */
export class Announcer {
  readonly #client: UlmeraClient;
  readonly #said = new RecentKeys();
  #missed: Announcement[] = [];
  #isCatchingUp = false;
  #quiet: ReturnType<typeof setTimeout> | undefined;
  readonly #stopListening: () => void;
  #isOver = false;

  constructor(client: UlmeraClient) {
    this.#client = client;
    this.#stopListening = client.stores.syncPhase.listen(() => {
      if (this.#isCatchingUp) this.#awaitQuiet();
    });
  }

  announce(announcement: Announcement): void {
    if (Date.now() - announcement.happenedAtMs > missedAfterMs) {
      this.#isCatchingUp = true;
      this.#awaitQuiet();
    }
    if (this.#isCatchingUp) this.#missed.push(announcement);
    else if (isWindowFocused()) this.#say([announcement]);
    else setTimeout(() => this.#sayLate(announcement), patienceMs);
  }

  stop(): void {
    this.#isOver = true;
    clearTimeout(this.#quiet);
    this.#stopListening();
  }

  #sayLate(announcement: Announcement): void {
    if (this.#isCatchingUp) this.#missed.push(announcement);
    else this.#say([announcement]);
  }

  #awaitQuiet(): void {
    clearTimeout(this.#quiet);
    // Without a line more may be missing. The next phase begins the wait anew.
    if (this.#client.stores.syncPhase.get() !== SyncPhase.Live) return;
    this.#quiet = setTimeout(() => {
      this.#isCatchingUp = false;
      const latest = new Map(this.#missed.map((missed) => [missed.group, missed]));
      this.#missed = [];
      this.#say([...latest.values()].sort((a, b) => a.happenedAtMs - b.happenedAtMs));
    }, quietMs);
  }

  #say(announcements: readonly Announcement[]): void {
    if (this.#isOver) return;
    const isLooking = isWindowFocused();
    const news = announcements.flatMap((announcement) => {
      const { about, group } = announcement;
      const speech = announcement.compose();
      // A message is heard, and then its mention seen: they are two only to somebody who looks.
      const isNew = speech && this.#said.add(isLooking ? `${about} ${group}` : about);
      return isNew ? { announcement, speech } : [];
    });
    if (!isLooking) {
      for (const { announcement } of news) void this.#notify(announcement);
      return;
    }
    for (const { announcement } of news) {
      // The other tabs then stay silent.
      void this.#client.claimWord(announcement.about).catch(() => {});
    }
    // One sound, however much was missed.
    const fresh = news.filter(({ announcement }) => !announcement.isLate);
    for (const act of new Set(fresh.map(({ speech }) => speech.whileLooking))) act?.();
  }

  async #notify({ about, compose }: Announcement): Promise<void> {
    // Without an answer two tabs may speak: the system shows two notifications of one tag as one.
    const isFirst = await this.#client.claimWord(about).catch(() => true);
    const speech = isFirst && !this.#isOver ? compose() : null;
    if (!speech) return;
    const { iconFileId, whileLooking: _, ...request } = speech;
    const icon = await fetchNotificationIcon(this.#client, iconFileId);
    if (!this.#isOver) showSystemNotification({ ...request, icon });
  }
}
