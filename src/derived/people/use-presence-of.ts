import { useEffect, useId } from "react";
import { ulmera } from "@/client/current-client";

/** Somebody who scrolls past a person doesn't look at them. */
const lookMs = 200;

/** Follows whether these people are there, for as long as the page shows it. */
export function usePresenceOf(userIds: readonly string[]): void {
  const { presence } = ulmera();
  const source = `shown ${useId()}`;
  const key = userIds.toSorted().join();
  useEffect(() => {
    const look = () => presence.setInterest(source, key ? key.split(",") : []);
    const timer = setTimeout(look, lookMs);
    return () => clearTimeout(timer);
  }, [presence, source, key]);
  useEffect(() => () => presence.setInterest(source, []), [presence, source]);
}
