import { type Brings, introduce } from "@/shell/brings";
import { SelectionAccentFilter } from "../bubble/entry";

/**
 * The folders that draw what messages hold, and what people do with it. They load with the first
 * chat, not with the app, so they bring no work. Whoever adds one adds nothing here.
 */
const entries = import.meta.glob<{ brings?: Brings }>(
  ["../*/entry.{ts,tsx}", "!../{bubble,column,forward,list,panel}/entry.{ts,tsx}"],
  { eager: true },
);

const all = Object.values(entries).flatMap(({ brings }) => brings ?? []);
for (const brings of all) introduce(brings);
const mounts = [SelectionAccentFilter, ...all.flatMap(({ mounts = [] }) => mounts)];

/** What stands once beside the open chat: viewers and dialogs of its messages. */
export const PartMounts = () =>
  mounts.map((Mount, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
    <Mount key={index} />
  ));
