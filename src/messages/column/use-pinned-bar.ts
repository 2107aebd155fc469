/*
 * Drives the bar that shows one pinned message at a time. `cursor` counts back from the newest pin
 * and picks `current`, from which the preview is derived; clicks and steps move the cursor and
 * send the list to a message through `show`. Without pins the result is null, but only after all
 * hooks have run.
 */
import { useCallback, useState } from "react";
import { ulmera } from "@/client/current-client";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import { pinnedByTimeline } from "@/derived/messages/pinned";
import { isSameRecord } from "@/lib/same";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import {
  clearRightPanel,
  openPinnedPanel,
  rightPanel,
  setPinnedActive,
} from "@/shell/navigation/right-panel";
import { rightPanelSlot } from "@/shell/slots/right-panel";
import { messagePreview } from "@/text/previews";
import { firstVisualFile, hasCodeEntity } from "@/text/quote-preview";
import type { PinnedBarModel } from "./PinnedBar";

/** The pinned messages of the chat, one at a time: the newest first, then each older one. */
export function usePinnedBar(
  { chatId, timelineId }: ComposerTarget,
  jumpTo: (msgId: bigint) => Promise<void>,
): PinnedBarModel | null {
  const { stores } = ulmera();
  const pins = useRow(pinnedByTimeline, timelineId)?.messages ?? [];
  const total = pins.length;
  /** 0 is the newest. */
  const [cursor, setCursor] = useState(0);
  // Unpinning can leave the cursor past the end. React renders again at once with 0, and until
  // then `at` falls back to the newest pin. The first condition prevents an endless loop when
  // there are no pins.
  if (cursor > 0 && cursor >= total) setCursor(0);
  const at = (place: number) => pins[total - 1 - place] ?? pins.at(-1);
  const current = at(cursor);

  const shown = useDerived(
    () => {
      if (!current) return { text: "", file: null, isCode: false };
      const window = stores.windows.get(timelineId);
      const id = String(current.msgId);
      const texts = {
        pollQuestion: window?.polls.get(id)?.question?.text,
        todoTitle: window?.todos.get(id)?.title?.text,
      };
      return {
        text: messagePreview(current, stores.files, texts),
        file: firstVisualFile(current, stores.files),
        isCode: hasCodeEntity(current),
      };
    },
    [current, timelineId, stores],
    isSameRecord,
  );
  const hasPanel = useValue(rightPanelSlot.filling) !== null;
  const panel = useValue(rightPanel);
  const listOpen = panel?.kind === "pinned" && panel.chatId === chatId;

  const show = useCallback(
    (msgId: bigint) => {
      setPinnedActive(msgId);
      return jumpTo(msgId);
    },
    [jumpTo],
  );
  if (!current) return null;

  const step = (by: 1 | -1) => {
    // Adding `total` keeps the remainder from going negative: of 5 pins, stepping by -1 from
    // cursor 0 gives 4, the oldest.
    const next = (cursor + by + total) % total;
    setCursor(next);
    // Looked up by `next`, since `cursor` keeps its old value until the next render.
    const message = at(next);
    if (message) void show(message.msgId);
  };
  return {
    ...shown,
    index: total - cursor,
    total,
    // Goes to the pin on show and then moves the bar to the next older one, so repeated clicks
    // walk back through all pins and start over.
    onClick: () => {
      void show(current.msgId);
      if (total > 1) setCursor((cursor + 1) % total);
    },
    onPrev: () => step(1),
    onNext: () => step(-1),
    onToggleList: hasPanel
      ? () => (listOpen ? clearRightPanel() : openPinnedPanel(chatId, current.msgId))
      : undefined,
    listOpen,
  };
}
