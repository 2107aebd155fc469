// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { type Bot, BotSchema } from "@proto/ulmera/v1/rpc/bot_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { ValueStore } from "@/lib/store/value-store";
import { makeUser, TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { ConfirmProvider } from "@/ui/overlays/ConfirmProvider";
import { BotsSection } from "./BotsSection";
import { commandsToSend } from "./bot-commands";

// The client sits in a module-wide atom, so without this one test's client would still be there in
// the next.
afterEach(() => {
  cleanup();
  clientAtom.set(null);
});

// The first row shows trimming and lower case, the second that a blank name drops its row and
// leaves an empty list. In the third the hyphen is outside the allowed characters, which makes the
// whole result null.
test.each([
  [[" Build ", "run it "], [{ name: "build", description: "run it" }]],
  [["  ", "no name"], []],
  [["re-build", ""], null],
])("the command %j is sent as %j", ([name = "", description = ""], sent) => {
  expect(commandsToSend([{ name, description }])).toEqual(sent);
});

test("a bot's token is seen until its dialog closes, and said to be copied only when it was", async () => {
  const client = new TestClient();
  const myBots = new ValueStore<readonly Bot[] | null>([
    create(BotSchema, { user: makeUser({ displayName: "Weather", handle: "weather_bot" }) }),
  ]);
  // Has to come before the render, as the section finds its list and the create call here.
  Object.assign(client.asClient(), { bots: { myBots, create: client.bots.create } });
  client.bots.create.mockResolvedValue({ token: "secret-1" });
  // The clipboard refuses, so the test can see that no success is claimed.
  const writeText = vi.fn().mockRejectedValue(new Error("refused"));
  vi.stubGlobal("navigator", { ...navigator, clipboard: { writeText } });
  render(
    <TooltipProvider>
      <ConfirmProvider>
        <BotsSection />
      </ConfirmProvider>
    </TooltipProvider>,
  );
  // The opening button and the dialog's submit share the name "Create bot"; the last match is the
  // one in the dialog. The async act lets pending promises settle before the next check.
  const press = (name: string) =>
    act(async () => fireEvent.click(screen.getAllByRole("button", { name }).at(-1) as HTMLElement));
  const type = (name: string, value: string) =>
    fireEvent.change(screen.getByRole("textbox", { name }), { target: { value } });
  await press("Create bot");
  type("Name", " Tide  table ");
  type("Username", "@tides");
  await press("Create bot");
  expect(screen.getByRole("alert").textContent).toMatch(/must end with “bot”/);
  type("Username", "@TideBOT");
  await press("Create bot");
  // The double space became one, the "@" is gone, the capitals stayed and the empty bio is
  // undefined.
  expect(client.bots.create.mock.calls).toEqual([
    [{ displayName: "Tide table", handle: "TideBOT", bio: undefined }],
  ]);
  expect(screen.getByText("secret-1")).toBeTruthy();
  await press("Copy token");
  expect(writeText).toHaveBeenCalledWith("secret-1");
  expect(screen.queryByText("Token copied")).toBeNull();
  // After the refused copy the token has to remain readable, so that it can still be copied by
  // hand.
  expect(screen.getByText("secret-1")).toBeTruthy();
});
