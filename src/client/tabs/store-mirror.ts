import { TabRole } from "@/wire/phases";
import { MirrorCopy } from "./mirror-copy";
import type { MirrorOptions } from "./mirror-messages";
import { MirrorSource } from "./mirror-source";

/** The master tells what it knows, the others copy it. Gives the function that ends this. */
export function startStoreMirror(role: TabRole, options: MirrorOptions): () => void {
  if (role === TabRole.Unknown) return () => {};
  const side = role === TabRole.Master ? new MirrorSource(options) : new MirrorCopy(options);
  side.start();
  return () => side.stop();
}
