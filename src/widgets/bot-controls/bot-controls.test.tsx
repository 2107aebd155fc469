// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { ButtonStyle, MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { randomUuid } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { BotComponents } from "./BotComponents";

/**
 * The async `act` waits until promises settled by the click have had their effect on the page.
 */
const press = (name: string) => act(async () => fireEvent.click(screen.getByText(name)));

test("a bot hears of one press at a time; its links open at once, if they lead to the web", async () => {
  const client = new TestClient();
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  const button = (id: string, url?: string) => ({
    id,
    kind: { case: "button" as const, value: { label: id, url, style: ButtonStyle.PRIMARY } },
  });
  // Each label is the button's id, so `press` can find it. The last two have an address and so
  // never reach `submitInteraction`.
  const components = [
    button("a"),
    button("b"),
    button("page", "https://x.test"),
    button("run", "javascript:1"),
  ];
  // Holds the first submission open until `answer()` is called; until then "a" is pending.
  let answer = () => {};
  client.timeline.submitInteraction.mockReturnValueOnce(
    new Promise<void>((done) => {
      answer = done;
    }),
  );
  const message = create(MessageSchema, { components: [{ components }] });
  render(<BotComponents message={message} timelineId={randomUuid()} />);
  const [a, b] = screen.getAllByRole("button");
  // Both clicks share one `act`, so "b" may not be drawn as disabled yet: the ref in
  // `useInteractions` has to turn it away.
  await act(async () => {
    if (a && b) for (const one of [a, b]) fireEvent.click(one);
  });
  // Buttons with an address stay enabled while "a" is pending.
  await press("page");
  await press("run");
  expect(open.mock.calls.map(([url]) => url)).toEqual(["https://x.test/"]);
  await act(async () => answer());
  // The lock is gone after the answer, so the one "b" in the list comes from this press.
  await press("b");
  const pressed = client.timeline.submitInteraction.mock.calls.map(([one]) => one.componentId);
  expect(pressed).toEqual(["a", "b"]);
});
