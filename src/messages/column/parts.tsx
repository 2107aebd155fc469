import { type ChatBrings, introduce } from "@/shell/brings";
import { SelectionAccentFilter } from "../bubble/entry";

/**
 * What the folders that draw messages bring, and those of what people do with them. They load with
 * the first chat, not with the app. Whoever adds one adds nothing here.
 */
const found = import.meta.glob<ChatBrings>("../*/chat-brings.{ts,tsx}", {
  eager: true,
  import: "brings",
});

const all = Object.values(found);
for (const brings of all) introduce(brings);
const mounts = [SelectionAccentFilter, ...all.flatMap(({ mounts = [] }) => mounts)];

/** What stands once beside the open chat: viewers and dialogs of its messages. */
export const PartMounts = () =>
  mounts.map((Mount, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
    <Mount key={index} />
  ));
