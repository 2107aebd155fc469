import { useState } from "react";
import { clientAtom } from "@/client/current-client";
import type { ClientWork } from "@/client/tasks/client-work";
import { iamClient } from "@/identity/identity";
import { distributionMode, releaseCycle } from "@/identity/public-config";
import { appConfig } from "@/lib/app-config";
import { isRecord } from "@/lib/is-record";
import { parseJson } from "@/lib/parse-json";
import { derived } from "@/lib/store/derived";
import { useValue } from "@/lib/store/hooks";
import { tabTexts } from "@/lib/store/kept-texts";
import { PersistedValue } from "@/lib/store/persisted-value";
import { ValueStore } from "@/lib/store/value-store";
import { randomUuid } from "@/schema/ids";
import { pageLog } from "@/telemetry/page-log";

type Mock = { readonly enabled: boolean; readonly remaining: number };

export function parseFriendInvitesMock(text: string | null): Mock {
  const stored = parseJson(text);
  const { enabled, remaining } = isRecord(stored) ? stored : {};
  const isCount = typeof remaining === "number" && remaining >= 0;
  return { enabled: Boolean(enabled), remaining: isCount ? Math.floor(remaining) : 3 };
}

/** For developers: invitations that only look so. Switched by hand in the browser's storage. */
export const friendInvitesMock = new PersistedValue<Mock>("ulmera:dev:friend-invites-mock", {
  parse: parseFriendInvitesMock,
  format: JSON.stringify,
});

/** After a reload the offer stands where it stood: it would push the list of chats up a moment later. */
const keptKey = "ulmera:friend-invites-left";
const parseKept = (text: string | null) => (text && /^\d+$/.test(text) ? Number(text) : null);

/** How many people without an account the user may still invite; null until that is known. */
export const friendInviteQuota = new ValueStore<{ readonly remaining: number | null }>({
  remaining: parseKept(tabTexts.read(keptKey)),
});

function setRemaining(remaining: number | null): void {
  tabTexts.write(keptKey, remaining === null ? null : String(remaining));
  friendInviteQuota.set({ remaining });
}

export const friendInviteLink = (token: string): string =>
  `${appConfig.web.baseUrl.replace(/\/+$/, "")}/#/register?invite=${encodeURIComponent(token)}`;

export async function loadFriendInviteQuota(): Promise<number> {
  const { data, error } = await iamClient.invites.list();
  if (error || !data?.quota) throw error ?? new Error("member invites unavailable");
  const { cap, used, left = 0 } = data.quota;
  pageLog("web", "info", "[friend-invites] quota loaded", { cap, used, left });
  return left;
}

/** Keeps the user's quota from sign-in to sign-out. It is asked for once. */
export const watchFriendInvites: ClientWork = () => {
  let isAsked = false;
  let isOver = false;
  const ensureFriendInviteQuota = async () => {
    const { enabled, remaining } = friendInvitesMock.get();
    if (enabled) return setRemaining(remaining);
    if (isAsked || distributionMode.get() !== "b2c") return;
    isAsked = true;
    // Without an answer nothing is offered.
    const left = await loadFriendInviteQuota().catch(() => null);
    if (!isOver && !friendInvitesMock.get().enabled) setRemaining(left);
  };
  const stops = [
    distributionMode.subscribe(() => void ensureFriendInviteQuota()),
    friendInvitesMock.listen(() => {
      isAsked = false;
      setRemaining(null);
      void ensureFriendInviteQuota();
    }),
  ];
  return () => {
    isOver = true;
    for (const stop of stops) stop();
    setRemaining(null);
  };
};

/** Invites somebody by mail. Gives the link that the mail holds; fails with the service's error. */
export async function createFriendInvite(email: string): Promise<string> {
  const mock = friendInvitesMock.get();
  if (mock.enabled) {
    friendInvitesMock.set({ ...mock, remaining: Math.max(0, mock.remaining - 1) });
    return friendInviteLink(randomUuid());
  }
  const client = clientAtom.get();
  const { data, error } = await iamClient.invites.create({ email });
  if (error || !data?.invite?.invite_token) throw error ?? new Error("invite create failed");
  const { left = 0 } = data.quota ?? {};
  if (client === clientAtom.get()) setRemaining(left);
  pageLog("web", "info", "[friend-invites] invite created", { email, left });
  return friendInviteLink(data.invite.invite_token);
}

const canInvite = derived(
  () =>
    distributionMode.get() === "b2c" &&
    (releaseCycle.get() === "beta" || friendInvitesMock.get().enabled) &&
    (friendInviteQuota.get().remaining ?? 0) > 0,
);

/** For whoever offers to invite a friend. `open` is the state of their `InviteFriendDialogHost`. */
export function useFriendInvites() {
  const [open, setOpen] = useState(false);
  const { remaining } = useValue(friendInviteQuota);
  return { visible: useValue(canInvite), remaining: remaining ?? 0, open, setOpen };
}
