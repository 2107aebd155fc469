// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { ActivityType } from "@proto/ulmera/v1/domain/activity_pb";
import { CallParticipantSchema } from "@proto/ulmera/v1/domain/call_pb";
import { PresenceSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { clearCallTalkers, setCallTalkers } from "@/derived/calls/talkers";
import { idOf, makeUser, TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { CallRosterList } from "./CallRosterList";

// Goes through one list in order: the short form, the expanded one, and then the ring of whoever
// speaks. The later steps build on the expanded list.
test("a long list shows its beginning, who speaks, and who plays what", async () => {
  const { stores } = new TestClient();
  const users = Array.from({ length: 7 }, (_, index) =>
    makeUser({ displayName: `Person ${index + 1}` }),
  );
  for (const user of users) stores.users.setKey(idOf(user), user);
  // The defaults only satisfy the type checker; seven users exist, so both ids are real.
  const [first = "", second = ""] = users.map(idOf);
  // The game in front comes second on purpose. The first row must still read "Go +1", which proves
  // that the order of the activities doesn't decide.
  const games = [{ name: "Chess" }, { name: "Go", foreground: true }];
  stores.presence.setKey(
    first,
    create(PresenceSchema, {
      activities: games.map((game) => ({ ...game, type: ActivityType.PLAYING })),
    }),
  );
  const roster = users.map(({ id }) => create(CallParticipantSchema, { userId: id }));
  const call = { callId: "call", roster, isStage: false, isJoined: true };
  // Stands for opening the chat. It would be called if the click on the button bubbled up to the
  // surrounding element.
  const openRow = vi.fn();
  render(
    <TooltipProvider>
      {/* biome-ignore lint/a11y: stands for the row of the chat */}
      <div onClick={openRow}>
        <CallRosterList call={call} isSelected={false} />
      </div>
    </TooltipProvider>,
  );
  // A function, because the rows have to be read from the page anew after each step.
  const people = () => screen.getAllByRole("listitem").map(({ textContent }) => textContent);
  expect(people()).toHaveLength(5);
  expect(people()[0]).toContain("Go +1");
  fireEvent.click(screen.getByRole("button", { name: "+2 more" }));
  expect(people()).toHaveLength(7);
  expect(screen.queryByRole("button")).toBeNull();
  expect(openRow).not.toHaveBeenCalled();

  // Finds whoever has a ring by the presence of the attribute, and goes up to the list item
  // because the name stands beside the avatar, not in it.
  const talking = () =>
    [...document.querySelectorAll("[data-talking]")].map((ring) => ring.closest("li")?.textContent);
  // Person 2 speaks and not the first, so a ring that simply went to the top row would fail here.
  act(() => setCallTalkers("call", [second]));
  await waitFor(() => expect(talking()).toEqual([expect.stringContaining("Person 2")]));
  act(() => clearCallTalkers("call"));
  await waitFor(() => expect(talking()).toEqual([]));
});
