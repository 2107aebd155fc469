/*
 * Reports the signed-in user's name to analytics whenever it becomes known or changes, and clears
 * the username at the end.
 */
import { identifyAnalytics, setAnalyticsUsername } from "@/identity/analytics";
import type { UlmeraClient } from "../current-client";

/** Lets analytics know the user by their name. */
export function trackAnalyticsIdentity({ stores }: UlmeraClient): () => void {
  let known = "";
  const follow = () => {
    const user = stores.users.get(stores.selfId.get() ?? "");
    const name = user?.displayName || (user?.handle ? `@${user.handle}` : "");
    // Other changes to users also lead here and must not report the same name again.
    if (!name || name === known) return;
    known = name;
    setAnalyticsUsername(name);
    identifyAnalytics(name, { username: name });
  };
  follow();
  const stops = [stores.users.listen(follow), stores.selfId.listen(follow)];
  return () => {
    for (const stop of stops) stop();
    setAnalyticsUsername(null);
  };
}
