/*
 * Shows one tab of what was shared in a chat, sliding in from the right. The content needs the
 * element it scrolls in, so it is drawn only after that element has been mounted and put into
 * state, together with its width in steps. When the content is about to jump to a message,
 * showChat selects the chat and closes the profile and the settings.
 */
import { ArrowLeft } from "lucide-react";
import { motion } from "motion/react";
import { useLayoutEffect, useState } from "react";
import { closeProfilePeek } from "@/derived/people/profile-peek";
import { useTranslate } from "@/i18n/i18n";
import type { InfoTab } from "@/shell/info-tabs";
import { PartPlace } from "@/shell/lazy-part";
import { setSettingsOpen } from "@/shell/navigation/navigation-state";
import { selectChat } from "@/shell/navigation/select-chat";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { LateSpinner } from "@/ui/controls/Spinner";
import { useDialogState } from "@/ui/overlays/dialog-context";
import { PROFILE_SECTION_TRANSITION } from "@/widgets/profile/styles";

type Props = { tab: InfoTab; chatId: string; timelineId: string; onBack: () => void };

/** Pictures keep their size while the window changes by a few pixels. */
const widthStep = 24;

/** The room across an element, in steps; undefined while there is none. */
function useSteppedWidth(element: HTMLElement | null): number | undefined {
  const [width, setWidth] = useState<number>();
  // A layout effect sets the first width before the browser paints. When the element changes, the
  // cleanup drops the old observer before the new element is watched.
  useLayoutEffect(() => {
    if (!element) return;
    // Rounds down to a multiple of 24: widths of 480 to 503 all give 480, and setting the same
    // number again changes nothing for the content. Less than 24 gives 0, which becomes undefined.
    const measure = () =>
      setWidth(Math.floor(element.clientWidth / widthStep) * widthStep || undefined);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [element]);
  return width;
}

/** One kind of what was shared in the chat with a person. */
export function ContentTabView({ tab, chatId, timelineId, onBack }: Props) {
  const translate = useTranslate();
  // A sheet gives the view all its free height and no header of its own; elsewhere the view has a
  // fixed height and a header with the title and the way back.
  const { isSheet } = useDialogState();
  // State and not a ref, because the content and the width need another render once the element is
  // there.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const width = useSteppedWidth(scroller);
  const showChat = () => {
    selectChat(chatId);
    closeProfilePeek();
    setSettingsOpen(false);
  };
  return (
    <motion.div
      initial={{ opacity: 0, x: 24 }}
      animate={{ opacity: 1, x: 0 }}
      transition={PROFILE_SECTION_TRANSITION}
      className={cn("flex min-h-0 flex-col", isSheet ? "flex-1" : "h-144")}
    >
      {!isSheet && (
        <header className="flex h-14 shrink-0 items-center gap-2 px-3">
          <IconButton
            icon={<ArrowLeft />}
            aria-label={translate("ulmera.common.actions.back")}
            onClick={onBack}
          />
          <h2 className="truncate font-bold font-title text-lg">{translate(tab.label)}</h2>
        </header>
      )}
      <div
        ref={setScroller}
        className="flex min-h-0 flex-1 flex-col overflow-y-auto overscroll-contain in-data-sheet:pt-2"
      >
        {scroller && (
          <PartPlace fallback={<LateSpinner className="m-auto size-6" />}>
            <tab.Content
              chatId={chatId}
              timelineId={timelineId}
              scroller={scroller}
              width={width}
              onBeforeJump={showChat}
            />
          </PartPlace>
        )}
      </div>
    </motion.div>
  );
}
