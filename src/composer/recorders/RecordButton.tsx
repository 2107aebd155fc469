import { Mic, Video } from "lucide-react";
import { type MouseEvent, type PointerEvent, useEffect, useRef } from "react";
import { useTranslate } from "@/i18n/i18n";
import { IconButton } from "@/ui/controls/IconButton";
import { canRecord } from "./recording-types";

const RECORD_HOLD_MS = 250;

export type RecordMode = "voice" | "video";

type Props = {
  mode: RecordMode;
  onModeChange: (mode: RecordMode) => void;
  canVoice: boolean;
  canVideoNote: boolean;
  disabled?: boolean;
  /** A recording of the current mode begins. */
  onStart: () => void;
  /** The pointer that began it was lifted, wherever that was. */
  onRelease: () => void;
};

type Press = {
  /** Long enough that it records. */
  isHeld: boolean;
  forget: () => void;
};

/** Held down it records; pressed shortly it changes between microphone and camera. */
export function RecordButton({
  mode,
  onModeChange,
  canVoice,
  canVideoNote,
  disabled = false,
  onStart,
  onRelease,
}: Props) {
  const translate = useTranslate();
  const isVoice = mode === "voice";
  const press = useRef<Press | null>(null);
  const newest = useRef({ onStart, onRelease });
  useEffect(() => {
    newest.current = { onStart, onRelease };
  });
  useEffect(
    () => () => {
      // One that records already goes on until the pointer is lifted: the button makes room for others.
      if (!press.current?.isHeld) press.current?.forget();
    },
    [],
  );

  const begin = ({ button, pointerId }: PointerEvent) => {
    if (button !== 0 || press.current) return;
    const timer = setTimeout(() => {
      current.isHeld = true;
      newest.current.onStart();
    }, RECORD_HOLD_MS);
    const release = (event: globalThis.PointerEvent) => {
      if (event.pointerId !== pointerId) return;
      current.forget();
      if (current.isHeld) newest.current.onRelease();
      else if (isVoice ? canVideoNote : canVoice) onModeChange(isVoice ? "video" : "voice");
    };
    const current: Press = {
      isHeld: false,
      forget: () => {
        clearTimeout(timer);
        window.removeEventListener("pointerup", release);
        window.removeEventListener("pointercancel", release);
        press.current = null;
      },
    };
    window.addEventListener("pointerup", release);
    window.addEventListener("pointercancel", release);
    press.current = current;
  };

  const label = isVoice
    ? "ulmera.middle.composer.recordVoice"
    : "ulmera.middle.composer.recordVideoNote";
  return (
    <IconButton
      icon={isVoice ? <Mic /> : <Video />}
      aria-label={translate(label)}
      title={translate("ulmera.middle.composer.recordHint")}
      disabled={disabled || !canRecord() || !(isVoice ? canVoice : canVideoNote)}
      className="touch-none"
      onPointerDown={begin}
      onContextMenu={(event) => event.preventDefault()}
      onClick={(event: MouseEvent) => {
        // Only a click of the keyboard: the pointer's own was dealt with above.
        if (event.detail === 0) onStart();
      }}
    />
  );
}
