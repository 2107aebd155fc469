import type { SyncEvent } from "@proto/ulmera/v1/events/events_pb";
import { SyncEventSchema } from "@proto/ulmera/v1/events/events_pb";
import { idText } from "../core/ids";
import { bundleFor } from "./bundle";
import type { Tables } from "./tables";

/**
 * A stored event as it's told now, with the records that it names as they are by now: who reads it
 * late learns nothing of the name and picture that somebody has given up.
 */
export function toldEvent(tables: Tables, event: SyncEvent): SyncEvent {
  const change = event.kind.case === "user" ? event.kind.value.kind : undefined;
  if (change?.case === "peerUpdated") {
    change.value.user = tables.users.get(idText(change.value.user?.id));
  }
  event.bundle = bundleFor(tables, SyncEventSchema, event);
  return event;
}
