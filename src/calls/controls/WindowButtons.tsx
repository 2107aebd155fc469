/*
 * Draws the buttons that change how much of the screen the call takes: one hands over to the
 * caller's onMinimize, the other switches the page in and out of fullscreen. The fullscreen state
 * isn't kept here but read from the document whenever fullscreenchange fires, so leaving by the
 * Escape key changes the icon as well.
 */
import { Maximize, Minimize, Minimize2 } from "lucide-react";
import { useSyncExternalStore } from "react";
import { useTranslate } from "@/i18n/i18n";
import { BarButton, BarGroup } from "../BarButton";

function subscribe(wake: () => void): () => void {
  document.addEventListener("fullscreenchange", wake);
  return () => document.removeEventListener("fullscreenchange", wake);
}

const useIsFullscreen = () =>
  useSyncExternalStore(subscribe, () => document.fullscreenElement !== null);

function toggleFullscreen(): void {
  // The root element fills the screen, so what is drawn outside the call's own element still
  // shows.
  const change = document.fullscreenElement
    ? document.exitFullscreen()
    : document.documentElement.requestFullscreen();
  change.catch(() => {}); // The browser has its reasons, and the button shows how it is.
}

type Props = { onMinimize?: () => void; hasFullscreen: boolean };

/** How much of the screen the call takes. */
export function WindowButtons({ onMinimize, hasFullscreen }: Props) {
  const t = useTranslate();
  const isFullscreen = useIsFullscreen();
  // When neither condition holds the group gets no children, which is what empty:hidden is for.
  return (
    <BarGroup className="ml-2 empty:hidden">
      {onMinimize && (
        <BarButton
          icon={<Minimize2 />}
          title={t("ulmera.calls.controls.minimize")}
          onClick={onMinimize}
        />
      )}
      {hasFullscreen && document.fullscreenEnabled && (
        <BarButton
          icon={isFullscreen ? <Minimize /> : <Maximize />}
          title={t(
            isFullscreen
              ? "ulmera.calls.controls.exitFullscreen"
              : "ulmera.calls.controls.fullscreen",
          )}
          onClick={toggleFullscreen}
        />
      )}
    </BarGroup>
  );
}
