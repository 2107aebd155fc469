// @vitest-environment happy-dom
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { HandleAvailability } from "@proto/ulmera/v1/rpc/user_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { navigationState, setCreatePeerOpen } from "@/shell/navigation/navigation-state";
import { openHub } from "@/shell/navigation/select-chat";
import { idOf, makeUser, TestClient } from "@/shell/testing/test-client";
import { UlmeraError } from "@/wire/ulmera-error";
import { CreatePeerDetailsForm } from "./CreatePeerDetailsForm";
import type { NewChatKind } from "./kinds";
import { keepPlan, planFor } from "./plan";

let client: TestClient;
const boris = makeUser({ displayName: "Boris" });

// Each test starts with an open flow and a server that calls every address free, unless the test
// answers otherwise.
beforeEach(() => {
  vi.useFakeTimers();
  client = new TestClient();
  const answer = { verdict: HandleAvailability.AVAILABLE, untilMs: null };
  client.users.checkHandle.mockResolvedValue(answer);
  openHub();
  setCreatePeerOpen(true, "group");
});
// The form is unmounted first, while its client is still set.
afterEach(() => {
  cleanup();
  clientAtom.set(null);
  vi.useRealTimers();
});

/**
 * Wires the form to the plan as the flow does. Nothing renders it again when the plan changes, so
 * only a new mount reads what was kept.
 */
const show = (kind: NewChatKind) =>
  render(
    <CreatePeerDetailsForm
      kind={kind}
      invitees={[boris]}
      details={planFor(kind).details}
      onChange={(details) => keepPlan({ kind, step: "details", people: [boris], details })}
    />,
  );
/**
 * The pause within act lets delayed work that the change starts, such as the address check, finish
 * before the next step.
 */
async function type(label: string, value: string) {
  fireEvent.change(screen.getByLabelText(label), { target: { value } });
  await act(() => vi.advanceTimersByTimeAsync(400));
}
/**
 * Advancing by zero still lets pending promises run, so validation and the mocked answer are
 * through when this resolves.
 */
const submit = () =>
  act(async () => {
    fireEvent.click(screen.getByRole("button", { name: "Create" }));
    await vi.advanceTimersByTimeAsync(0);
  });

test.each(["group", "forum"] as const)("a new %s is made as typed, and shown", async (kind) => {
  const chatId = client.addChat({ kind: kind === "forum" ? ChatKind.FORUM : ChatKind.GROUP });
  client.chats.create.mockResolvedValue(chatId);
  show(kind);
  await type("Title", "  Pier crew ");
  await type("Public address", "@pier_crew ");
  // The address is asked for once, and already without the @ and the space.
  expect(client.users.checkHandle.mock.calls).toEqual([["pier_crew", null, true]]);
  if (kind === "forum") await type("Description", " Lamps ");
  else expect(screen.queryByLabelText("Description")).toBeNull();
  await submit();
  // A group has no description field, so its about is undefined; toEqual would also accept a
  // missing key.
  expect(client.chats.create.mock.calls).toEqual([
    [
      {
        kind,
        title: "Pier crew",
        about: kind === "forum" ? "Lamps" : undefined,
        handle: "pier_crew",
        avatarFileId: null,
        inviteUserIds: [idOf(boris)],
      },
    ],
  ]);
  // A group becomes the selected chat, whereas a forum opens its topics and leaves no chat
  // selected.
  expect(navigationState.get()).toMatchObject({
    isCreatePeerOpen: false,
    selectedChatId: kind === "forum" ? null : chatId,
    forumId: kind === "forum" ? chatId : null,
  });
});

test("going back a step and on again loses nothing", async () => {
  const { unmount } = show("forum");
  await type("Title", "Pier crew");
  await type("Description", "Lamps");
  // The second form shares nothing with the first but the plan, so the texts can only come from
  // there.
  unmount();
  show("forum");
  const values = ["Title", "Description"].map((label) => screen.getByLabelText(label));
  expect(values).toMatchObject([{ value: "Pier crew" }, { value: "Lamps" }]);
});

test("nothing is sent without a name, with a broken address, or one that somebody has", async () => {
  show("group");
  await type("Public address", "1st");
  // Both complaints come from the schema in one go: the title is empty and the address begins with
  // a digit.
  await submit();
  expect(screen.getByText("Title is required")).toBeTruthy();
  expect(screen.getByText("Must start with a latin letter.")).toBeTruthy();
  const taken = { verdict: HandleAvailability.OCCUPIED, untilMs: null };
  // The answer has to change before the next address is typed, since typing is what asks for it.
  // "first" keeps the rules, so now the verdict alone disables the button.
  client.users.checkHandle.mockResolvedValue(taken);
  await type("Title", "Pier crew");
  await type("Public address", "first");
  expect(screen.getByText("This username is already taken.")).toBeTruthy();
  expect(screen.getByRole("button", { name: "Create" })).toHaveProperty("disabled", true);
  expect(client.chats.create).not.toHaveBeenCalled();
});

const refusal = (detail: MessageInitShape<typeof DomainErrorSchema>["detail"]) =>
  new UlmeraError(9, "refused", create(DomainErrorSchema, { detail }));
// Each row gives an error, its text and whether that belongs to the address field. A wait of 90
// seconds is told as 2 min, and an unknown error gets the general text.
test.each([
  [
    refusal({ case: "handle", value: { kind: { case: "taken", value: {} } } }),
    "This username is already taken.",
    true,
  ],
  [
    refusal({ case: "rateLimit", value: { retryAfterSeconds: 90 } }),
    "You can change your address once a day, try again in 2 min",
    false,
  ],
  [new Error("odd"), "Could not create", false],
])("a refusal stands where it belongs: %s", async (error, text, isAboutAddress) => {
  client.chats.create.mockRejectedValue(error);
  show("group");
  await type("Title", "Pier crew");
  await type("Public address", "pier_crew");
  await submit();
  const field = screen.getByLabelText("Public address").closest("[data-slot=field]");
  // getByText throws when the text is missing, so the rows with false also prove that it is shown,
  // only elsewhere.
  expect(field?.contains(screen.getByText(text))).toBe(isAboutAddress);
  // A refusal leaves the flow open, so that the user can change something and try again.
  expect(navigationState.get().isCreatePeerOpen).toBe(true);
});
