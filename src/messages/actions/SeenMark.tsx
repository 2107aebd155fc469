/*
 * Shows a line saying that a message was seen, once the others' read position in its timeline has
 * reached it. It follows that position in the store, so the line can appear while the menu is
 * open.
 */
import { CheckCheck } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { ContextMenuPanel } from "@/ui/menus/ContextMenu";
import type { MessageKey } from "./readers";

/** Below the menu of an own message: the other person has read it. */
export function SeenMark({ message: { timelineId, msgId } }: { message: MessageKey }) {
  const translate = useTranslate();
  // With no known position it is 0, below the id of any sent message, and nothing is shown.
  const readTo = useRow(ulmera().stores.othersRead, timelineId) ?? 0n;
  // Read up to 40, message 40 is marked and 41 isn't.
  if (msgId > readTo) return null;
  return (
    <ContextMenuPanel>
      <p className="flex min-h-9 items-center gap-3 px-2.5 in-data-sheet:min-h-12 in-data-sheet:gap-4 in-data-sheet:px-4 in-data-sheet:text-base">
        <CheckCheck aria-hidden="true" className="size-4 stroke-2 text-info in-data-sheet:size-5" />
        {translate("ulmera.middle.bubble.context.seen")}
      </p>
    </ContextMenuPanel>
  );
}
