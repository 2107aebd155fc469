// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { useRecorders } from "./use-recorders";

// Stubbed globals would otherwise reach later tests.
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

/**
 * Draws only the button, so the overlay that would open the camera never mounts.
 */
function Recorders({ canVideoNote }: { canVideoNote: boolean }) {
  const { button } = useRecorders({
    place: "chat",
    caps: { canVoice: true, canVideoNote },
    isWriting: false,
    hasAttachments: false,
    target: () => ({ target: { timelineId: "timeline" } }),
    onSent: () => {},
    onDone: () => {},
  });
  return <TooltipProvider>{button}</TooltipProvider>;
}

test("who filmed in one chat can speak in another that takes no round videos", () => {
  new TestClient();
  // canRecord asks for both of these; without them the button would be disabled whatever the mode.
  vi.stubGlobal("MediaRecorder", class {});
  vi.stubGlobal("navigator", { ...navigator, mediaDevices: { getUserMedia: () => {} } });
  const { rerender } = render(<Recorders canVideoNote />);
  const button = () => screen.getByRole<HTMLButtonElement>("button");
  // Lifted before the hold time is over, this counts as a short press and switches to video. The
  // release is heard on the window and needs the same pointerId.
  fireEvent.pointerDown(button(), { button: 0, pointerId: 1 });
  fireEvent.pointerUp(window, { pointerId: 1 });
  const film = button().getAttribute("aria-label");
  // The chosen mode is still video, but the hook falls back to voice here.
  rerender(<Recorders canVideoNote={false} />);
  expect(button().disabled).toBe(false);
  expect(button().getAttribute("aria-label")).not.toBe(film);
});
