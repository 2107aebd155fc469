import { type Brings, introduce } from "@/shell/brings";

/** The entries of all folders of screens. Whoever adds one adds nothing here. */
const entries = import.meta.glob<{ brings?: Brings }>(
  [
    "../{chats,calls,communities,settings}/**/entry.{ts,tsx}",
    // The other folders of these two are parts of an open chat and load with it.
    "../messages/{column,forward,panel}/entry.{ts,tsx}",
    "../composer/send/entry.{ts,tsx}",
    "../identity/screens/*/entry.{ts,tsx}",
  ],
  { eager: true },
);

const all = Object.values(entries).flatMap(({ brings }) => brings ?? []);
for (const brings of all) introduce(brings);

export const roomWork = all.flatMap(({ work = [] }) => work);
export const roomMounts = all.flatMap(({ mounts = [] }) => mounts);
