/*
 * Compares the rows with those seen before whenever the list changes. What is new or changed is
 * highlighted for a while or, if the list is scrolled down, queued until the caller reports the
 * top.
 */
import { type RefObject, useCallback, useEffect, useRef, useState } from "react";
import type { NotificationRow } from "@/derived/notifications/rows";
import { uuidToString } from "@/schema/ids";
import { SeenRows } from "./today";

const highlightMs = 2600;

export const rowId = ({ notification }: NotificationRow): string =>
  uuidToString(notification.id) ?? "";

const none: ReadonlySet<string> = new Set();

/**
 * Points out rows that come while the user looks. Those that come above what they are reading wait
 * until the list is back at its top.
 */
export function useFreshRows(
  rows: readonly NotificationRow[],
  list: RefObject<HTMLElement | null>,
) {
  // One instance for as long as the component lives; a new one would have nothing to compare with.
  const [seen] = useState(() => new SeenRows(Date.now()));
  const [fresh, setFresh] = useState(none);
  const [queued, setQueued] = useState(none);
  const timers = useRef(new Set<ReturnType<typeof setTimeout>>());

  // Each batch has its own timer and takes only its own ids away, so a later batch keeps its full
  // time.
  const highlight = useCallback((ids: Iterable<string>) => {
    const added = [...ids];
    setFresh((last) => new Set([...last, ...added]));
    const timer = setTimeout(() => {
      timers.current.delete(timer);
      setFresh((last) => new Set([...last].filter((id) => !added.includes(id))));
    }, highlightMs);
    timers.current.add(timer);
  }, []);

  useEffect(() => {
    const stamped = rows.map((row) => ({
      id: rowId(row),
      updatedAtMs: row.notification.updatedAtMs,
    }));
    const ids = seen.freshAmong(stamped);
    if (ids.length === 0) return;
    const isScrolled = (list.current?.scrollTop ?? 0) > 2;
    if (isScrolled) setQueued((last) => new Set([...last, ...ids]));
    else highlight(ids);
  }, [rows, seen, list, highlight]);

  // Stops the timers still running when the component goes, so none sets state afterwards.
  useEffect(() => {
    const running = timers.current;
    return () => {
      for (const timer of running) clearTimeout(timer);
      running.clear();
    };
  }, []);

  const showQueued = useCallback(() => {
    // ScrollFadeArea also calls this at the top with nothing waiting; a timer would then run for
    // nothing.
    if (queued.size === 0) return;
    highlight(queued);
    setQueued(none);
  }, [queued, highlight]);

  return { fresh, queuedCount: queued.size, showQueued };
}
