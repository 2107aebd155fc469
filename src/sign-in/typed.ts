import { useEffectEvent, useLayoutEffect } from "react";
import { currentSession } from "@/identity/identity";
import { ValueStore } from "@/lib/store/value-store";

/**
 * What was typed last on these screens: the next one begins with it, and password managers learn
 * whose new password it is. Forgotten with the sign-in, so that the next person doesn't see it.
 */
export const typed = { address: new ValueStore(""), inviteCode: new ValueStore("") };

currentSession.listen((session) => {
  if (!session) return;
  typed.address.set("");
  typed.inviteCode.set("");
});

/**
 * Fills a field once more when its screen shows. Until then the last screen could be typed on, also
 * while this one was being drawn with what had been typed before.
 */
export function useLastTyped(fill: () => void): void {
  const onShow = useEffectEvent(fill);
  useLayoutEffect(() => onShow(), []);
}

/** What fills a field that takes only e-mail addresses. */
export const typedEmail = (): string => {
  const address = typed.address.get();
  return address.includes("@") ? address : "";
};
