import type { Application } from "@proto/ulmera/v1/domain/activity_pb";
import type { Presence } from "@proto/ulmera/v1/events/ephemeral_pb";
import { ulmeraOrNull } from "@/client/current-client";
import type { ClientWork } from "@/client/tasks/client-work";
import { TableStore } from "@/lib/store/table-store";
import { uuidToString } from "@/schema/ids";

/** The programs that people are seen to run. The same for every user of the page. */
export const applicationsById = new TableStore<Application>();

const batchPauseMs = 50;
const asked = new Set<string>();
let queue: string[] = [];

async function askForQueue(): Promise<void> {
  const ids = queue;
  queue = [];
  try {
    const applications = await ulmeraOrNull()?.activity.getApplications(ids);
    if (!applications) throw new Error("nobody is signed in");
    for (const application of applications) {
      applicationsById.setKey(uuidToString(application.id) ?? "", application);
    }
  } catch {
    // The next presence that names them asks again.
    for (const id of ids) asked.delete(id);
  }
}

/** Loads programs that aren't known yet; those named within a moment come in one answer. */
export function requestApplications(ids: readonly string[]): void {
  for (const id of ids) {
    if (!id || asked.has(id)) continue;
    asked.add(id);
    if (queue.length === 0) setTimeout(() => void askForQueue(), batchPauseMs);
    queue.push(id);
  }
}

const applicationIdsOf = ({ activities }: Presence) =>
  activities.flatMap(({ applicationId }) => uuidToString(applicationId) ?? []);

/** Loads the programs that people run. */
export const watchActivityApplications: ClientWork = ({ stores: { presence } }) =>
  presence.subscribe((_, userId) => {
    const changed = userId === undefined ? [...presence.values()] : [presence.get(userId)];
    requestApplications(changed.flatMap((one) => (one ? applicationIdsOf(one) : [])));
  });
