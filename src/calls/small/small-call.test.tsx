// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { callStateStore, setCallMinimized } from "@/derived/calls/call-session";
import { mediaRoomStore } from "@/media/media-room";
import { MadeUpRoom } from "@/media/testing/made-up-room";
import { participantStatsSlot } from "@/shell/slots/calls";
import { TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { ConfirmProvider } from "@/ui/overlays/ConfirmProvider";
import { dockId } from "./MinimizedCallCard";
import { SmallCall } from "./SmallCall";

test("a press on the card brings the call back, one on its statistics doesn't", () => {
  new TestClient();
  participantStatsSlot.fill(({ onClose }) => (
    <button type="button" onClick={onClose}>
      Close
    </button>
  ));
  mediaRoomStore.set(new MadeUpRoom({ identity: "anna", name: "Anna" }));
  setCallMinimized(true);
  // The dock has to be in the page before the first render. Otherwise useDock would look again
  // only after its delay, and the card wouldn't be there yet for the next lines.
  const dock = document.createElement("div");
  dock.id = dockId;
  document.body.append(dock);
  render(
    <TooltipProvider>
      <ConfirmProvider>
        <SmallCall title="Hikes" onLeave={() => {}} />
      </ConfirmProvider>
    </TooltipProvider>,
  );
  // Anna is alone and sends nothing, so she fills the card as the first participant.
  fireEvent.contextMenu(screen.getByRole("button", { name: /^Anna/ }));
  fireEvent.click(screen.getByRole("menuitemcheckbox", { name: "Statistics" }));
  // React passes clicks up the component tree, even out of portals, so this one could reach the
  // card's own handler. That the call stays minimized shows that it doesn't.
  fireEvent.click(screen.getByText("Close"));
  expect(screen.queryByText("Close")).toBeNull();
  expect(callStateStore.get().isMinimized).toBe(true);
  // The section is a region because it has a label. Its handler is there only while it is docked.
  fireEvent.click(screen.getByRole("region", { name: "Hikes" }));
  expect(callStateStore.get().isMinimized).toBe(false);
});
