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

/** What fills a field that takes only e-mail addresses. */
export const typedEmail = (): string => {
  const address = typed.address.get();
  return address.includes("@") ? address : "";
};
