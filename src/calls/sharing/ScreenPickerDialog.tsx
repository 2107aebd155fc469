/*
 * Lets the user choose a window or a screen to share, and the sound that goes with it. The dialog
 * is open as long as the store holds a list of sources; closing it or pressing Cancel goes through
 * cancelScreenPicker. Inside, the tab decides which kind of source is listed and which audio
 * choices fit. The choice leaves through shareSource, with the id, the tab and the audio mode
 * together.
 */
import { AnimatePresence, motion } from "motion/react";
import { useEffect, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import type { ScreenSource } from "@/lib/desktop-channels";
import { useValue } from "@/lib/store/hooks";
import { screenShareEnabledStore } from "@/media/local-media";
import { Button } from "@/ui/controls/Button";
import { SegmentedControl } from "@/ui/controls/SegmentedControl";
import { Dialog, DialogContent } from "@/ui/overlays/Dialog";
import {
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { OverlayLevelContext, overlayLevels } from "@/ui/overlays/overlay-level";
import { useStillShown } from "@/ui/overlays/use-still-shown";
import { checkAppAudioSupport } from "./app-audio";
import { ScreenSourceGrid } from "./ScreenSourceGrid";
import {
  SCREEN_PICKER_TABS,
  type ScreenAudioMode,
  type ScreenPickerTab,
  shareSource,
} from "./screen-picker";
import { cancelScreenPicker, screenPickerSourcesStore } from "./screen-sources";

/** What to share, where the desktop host leaves the choice to the page. */
export function ScreenPickerDialog() {
  // Null means that nobody is asking for a source. An empty list is something else: the dialog is
  // open and has nothing to offer.
  const sources = useValue(screenPickerSourcesStore);
  // Only the content uses this value; whether the dialog is open follows the store directly.
  const shown = useStillShown(sources);
  return (
    <OverlayLevelContext value={overlayLevels.picker}>
      <Dialog open={sources !== null} onOpenChange={cancelScreenPicker}>
        <DialogContent className="h-[84vh] w-[min(1360px,94vw)] gap-0 px-6 py-5 sm:max-w-none">
          <Picker sources={shown ?? []} />
        </DialogContent>
      </Dialog>
    </OverlayLevelContext>
  );
}

/**
 * Where a tab comes from and where it goes. Going forward, the new one moves in from the right and
 * the old one out to the left; going back, the other way round. They are functions because the
 * leaving tab is no longer rendered with new props: it gets the current direction through the
 * custom value of AnimatePresence.
 */
const slides = {
  before: (isForward: boolean) => ({ opacity: 0, x: isForward ? "100%" : "-100%" }),
  shown: { opacity: 1, x: 0 },
  after: (isForward: boolean) => ({ opacity: 0, x: isForward ? "-100%" : "100%" }),
};

/**
 * Sharing sound alone still means choosing a window, so that tab lists windows too.
 */
const kindOn = (tab: ScreenPickerTab): ScreenSource["kind"] =>
  tab === "screen" ? "screen" : "window";

/** A tab that has something to offer, if any has. */
function usefulTab(
  tab: ScreenPickerTab,
  sources: readonly ScreenSource[],
  hasAppAudio: boolean,
): ScreenPickerTab {
  const has = (kind: ScreenSource["kind"]) => sources.some((source) => source.kind === kind);
  // With no sources at all the tab stays. Otherwise two empty tabs would send the user back and
  // forth without end, as the caller switches during rendering.
  if (has(kindOn(tab)) || sources.length === 0) {
    // The tab for sound alone needs support for app audio as well; without that the same windows
    // are shown on the plain window tab.
    return tab === "audio-only" && !hasAppAudio ? "window" : tab;
  }
  // Something is there, but not of this kind. If only screens are offered, the window tab gives
  // way to the screen tab, and the other way round.
  return tab === "screen" ? "window" : "screen";
}

function Picker({ sources }: { sources: readonly ScreenSource[] }) {
  const t = useTranslate();
  const isSharing = useValue(screenShareEnabledStore);
  // False until the check has answered, so the options that need app audio appear only after that.
  const [hasAppAudio, setHasAppAudio] = useState(false);
  const [{ tab, isForward }, setPlace] = useState<{ tab: ScreenPickerTab; isForward: boolean }>({
    tab: "window",
    isForward: true,
  });
  const [audio, setAudio] = useState<ScreenAudioMode>("none");
  // Keeps the whole source and not just its id, so its kind is still known when the list has
  // changed.
  const [selected, setSelected] = useState<ScreenSource | null>(null);

  useEffect(() => void checkAppAudioSupport().then(setHasAppAudio), []);

  // Changes the tab and the direction in one state, so the slide never runs with the direction of
  // an earlier change.
  const openTab = (next: ScreenPickerTab) => {
    const isAhead = SCREEN_PICKER_TABS.indexOf(next) >= SCREEN_PICKER_TABS.indexOf(tab);
    setPlace({ tab: next, isForward: isAhead });
    // The sound of one app goes only with a window: the option is disabled for screens and absent
    // for sound alone. System sound is kept through the change.
    if (next !== "window" && audio === "app") setAudio("none");
  };
  const useful = usefulTab(tab, sources, hasAppAudio);
  // Setting state while rendering makes React render again at once, before the useless tab is
  // seen. It ends there, because usefulTab returns its own result unchanged when asked again with
  // the same sources.
  if (useful !== tab) openTab(useful);

  // A window that was chosen isn't meant any more while screens are shown. One that has left the list
  // still counts: the host looks for it once more.
  const chosenId = selected?.kind === kindOn(tab) ? selected.id : null;
  // Both buttons that share are disabled without a chosen id, and the check here keeps null from
  // reaching shareSource. While a share is running, the second button does the same under another
  // label.
  const share = () => chosenId !== null && shareSource(chosenId, tab, audio);
  const tabTexts = {
    window: t("ulmera.calls.screenPicker.windows"),
    screen: t("ulmera.calls.screenPicker.screens"),
    "audio-only": t("ulmera.calls.screenPicker.audioOnly"),
  };
  return (
    <>
      <DialogHeader>
        <DialogTitle>{t("ulmera.calls.screenPicker.title")}</DialogTitle>
        <DialogDescription>{t("ulmera.calls.screenPicker.description")}</DialogDescription>
      </DialogHeader>
      <div className="mt-4 mb-2 flex flex-wrap justify-between gap-2">
        <SegmentedControl
          aria-label={t("ulmera.calls.screenPicker.title")}
          value={tab}
          options={SCREEN_PICKER_TABS.filter((one) => hasAppAudio || one !== "audio-only").map(
            (value) => ({ value, label: tabTexts[value] }),
          )}
          onChange={openTab}
        />
        {tab !== "audio-only" && (
          <SegmentedControl
            aria-label={t("ulmera.calls.screenPicker.audioSource")}
            value={audio}
            options={[
              { value: "none", label: t("ulmera.calls.screenPicker.audioOff") },
              ...(hasAppAudio
                ? [
                    {
                      value: "app" as const,
                      label: t("ulmera.calls.screenPicker.audioWindow"),
                      disabled: tab === "screen",
                    },
                  ]
                : []),
              { value: "system", label: t("ulmera.calls.screenPicker.audioSystem") },
            ]}
            onChange={setAudio}
          />
        )}
      </div>
      <div className="relative -mx-1 min-h-0 flex-1 overflow-hidden">
        <AnimatePresence initial={false} custom={isForward}>
          <motion.div
            key={tab}
            custom={isForward}
            variants={slides}
            initial="before"
            animate="shown"
            exit="after"
            transition={{ duration: 0.24, ease: [0.4, 0, 0.2, 1] }}
            className="absolute inset-0 flex flex-col overflow-y-auto overscroll-contain p-1"
          >
            <ScreenSourceGrid
              sources={sources.filter(({ kind }) => kind === kindOn(tab))}
              selectedId={chosenId}
              onSelect={(id) => setSelected(sources.find((source) => source.id === id) ?? null)}
              emptyLabel={t("ulmera.calls.screenPicker.empty")}
            />
          </motion.div>
        </AnimatePresence>
      </div>
      <DialogFooter className="pt-4">
        <Button variant="ghost" onClick={cancelScreenPicker}>
          {t("common.actions.cancel")}
        </Button>
        {isSharing && (
          <Button variant="secondary" disabled={chosenId === null} onClick={share}>
            {t("ulmera.calls.screenPicker.changeStream")}
          </Button>
        )}
        <Button disabled={chosenId === null} onClick={share}>
          {t("ulmera.calls.screenPicker.share")}
        </Button>
      </DialogFooter>
    </>
  );
}
