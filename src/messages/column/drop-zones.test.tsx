// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import type { ChatCapabilities } from "@/derived/messages/capabilities";
import { useFileDrop } from "./DropOverlay";

// Each row renders its own `main`, and `getByRole` fails when an earlier one is still in the
// document.
afterEach(cleanup);

const all = { canAttachPhotoVideo: true, canAttachFile: true, canAttachMusic: true };
const photosOnly = { ...all, canAttachFile: false, canAttachMusic: false };

/**
 * Only the three attachment rights are given, hence the cast. The callback stays empty because
 * these tests drag and never drop.
 */
function View({ rights }: { rights: Partial<ChatCapabilities> }) {
  const { handlers, overlay } = useFileDrop(rights as ChatCapabilities, () => {});
  return <main {...handlers}>{overlay}</main>;
}

test.each([
  ["a photo", ["image/png"], all, ["Send as media", "Send as file"]],
  ["a text", ["text/plain"], all, ["Send as file"]],
  ["files that Safari says nothing about", [], all, ["Send as media", "Send as file"]],
  ["these, where only photos are allowed", [], photosOnly, ["Send as media"]],
])("%s can be let go where they may be sent", (_, types, rights, zones) => {
  render(<View rights={rights} />);
  // No types means no items, yet `types: ["Files"]` below still announces files. That is the case
  // in which every zone the rights allow is offered.
  const items = types.map((type) => ({ kind: "file", type }));
  fireEvent.dragOver(screen.getByRole("main"), { dataTransfer: { types: ["Files"], items } });
  const shown = screen.queryAllByText(/^Send as/);
  // Compares the order too: media has to come before file.
  expect(shown.map((zone) => zone.textContent)).toEqual(zones);
});
