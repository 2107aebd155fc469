import { create } from "@bufbuild/protobuf";
import {
  type Activity,
  type Application,
  ApplicationSchema,
} from "@proto/ulmera/v1/domain/activity_pb";
import type { ActivityService } from "@proto/ulmera/v1/rpc/activity_pb";
import { idOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid } from "../core/refusals";
import { nameOf } from "../core/texts";
import type { Transaction } from "../core/transaction";
import { requireFile } from "../records/file-refs";

const MOST = 20;
const NAME = 128;
const LONGEST_KEY = 256;

/**
 * The program that a client means. Versions with another icon are programs of their own: nobody changes
 * what others see of theirs.
 */
function applicationOf(
  tx: Transaction,
  clientKey: string,
  hash: string,
  name: string,
): Application {
  if (clientKey.length + hash.length > LONGEST_KEY) throw invalid("the program's name is too long");
  const key = JSON.stringify([clientKey.toLowerCase(), hash]);
  const known = tx.tables.applications.first("key = ?", key);
  if (known) return known;
  const application = create(ApplicationSchema, { id: idOf(tx.newId()), name: nameOf(name, NAME) });
  tx.tables.applications.put(application, key);
  return application;
}

/** What people's programs say about what they do. */
export const activityMethods: Handlers<typeof ActivityService> = {
  setActivity({ tx, me }, { activities }) {
    if (activities.length > MOST) throw invalid(`nobody does more than ${MOST} things at once`);
    const needsIcon: string[] = [];
    const resolved = activities.map((activity): Activity => {
      const { clientAppKey, clientIconHash } = activity;
      const name = nameOf(activity.name, NAME);
      if (!clientAppKey) return { ...activity, name, applicationId: undefined };
      const application = applicationOf(tx, clientAppKey, clientIconHash, name);
      if (clientIconHash && !application.iconFileId) needsIcon.push(clientAppKey);
      return { ...activity, name, applicationId: application.id };
    });
    tx.outcome.activities.push({ userId: me, activities: resolved });
    tx.outcome.presence.push(me);
    return { resolved, needsIcon: [...new Set(needsIcon)] };
  },

  setApplicationIcon({ tx }, { clientAppKey, name, iconFile, iconHash }) {
    if (!clientAppKey || !iconHash || !iconFile) throw invalid("an icon belongs to a program");
    const application = applicationOf(tx, clientAppKey, iconHash, name);
    if (application.iconFileId) return {};
    const file = requireFile(tx, iconFile);
    if (!file.mime.startsWith("image/")) throw invalid("an icon is a picture");
    const key = JSON.stringify([clientAppKey.toLowerCase(), iconHash]);
    tx.tables.applications.put({ ...application, iconFileId: file.id }, key);
    return {};
  },

  getApplications({ tx }, { applicationIds }) {
    const { applications, files } = tx.tables;
    const found = applicationIds.flatMap((id) => applications.get(idText(id)) ?? []);
    return {
      applications: found,
      iconFiles: found.flatMap(({ iconFileId }) => files.get(idText(iconFileId)) ?? []),
    };
  },
};
