import { type Brings, introduce } from "@/shell/brings";

/** What all folders of screens bring. Whoever adds one adds nothing here. */
const found = import.meta.glob<Brings>(["../**/brings.{ts,tsx}", "!../shell/brings.ts"], {
  eager: true,
  import: "brings",
});

const all = Object.values(found);
for (const brings of all) introduce(brings);

export const roomWork = all.flatMap(({ work = [] }) => work);
export const roomMounts = all.flatMap(({ mounts = [] }) => mounts);
