// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { CallParticipantSchema } from "@proto/ulmera/v1/domain/call_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { joinCall, leaveCall, showCall } from "@/shell/requests/calls";
import { TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { ChatCallStrip } from "./ChatCallStrip";
import { registerMicToggle } from "./call-mic";

afterEach(cleanup);

/**
 * One participant with no fields set is enough, as the test looks at buttons and taps.
 */
const draw = (isJoined: boolean) =>
  render(
    <TooltipProvider>
      <ChatCallStrip chatId="chat" roster={[create(CallParticipantSchema)]} isJoined={isJoined} />
    </TooltipProvider>,
  );

/**
 * The strip counts only pointers of type "touch"; two calls in a row fall well within its 300 ms.
 */
const tap = (target: Element) => fireEvent.pointerUp(target, { pointerType: "touch" });

test("a call lets people in, and those who are in it back to it and out", () => {
  new TestClient();
  const { container } = draw(false);
  // Before anybody takes the requests the title is a plain span and `CallButton` draws nothing.
  expect(screen.queryAllByRole("button")).toEqual([]);

  const asked: string[] = [];
  const taker = (name: string) => () => void asked.push(name);
  act(() => {
    joinCall.take(taker("join"));
    leaveCall.take(taker("leave"));
    showCall.take(taker("show"));
  });
  const [title, join] = screen.getAllByRole("button");
  title?.click();
  join?.click();
  // `splice(0)` also empties the list, so the next check starts from none.
  expect(asked.splice(0)).toEqual(["join", "join"]);

  const strip = container.querySelector("[data-slot=header-strip]") as Element;
  // The first tap is only remembered; the second one enters.
  tap(strip);
  expect(asked).toEqual([]);
  tap(strip);
  expect(asked.splice(0)).toEqual(["join"]);
  // Two presses of a button are no double tap on the strip.
  tap(join as Element);
  tap(join as Element);
  expect(asked).toEqual([]);

  // The takers stay in place; only the drawing is replaced.
  cleanup();
  draw(true);
  registerMicToggle(taker("mute"));
  for (const button of screen.getAllByRole("button")) button.click();
  registerMicToggle(null);
  // The order is that of the page: microphone, title, then the button that leaves.
  expect(asked).toEqual(["mute", "show", "leave"]);
});
