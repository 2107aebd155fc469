// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { ContactSchema, type User, UserRelationSchema } from "@proto/ulmera/v1/domain/user_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { Users } from "lucide-react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { idOf, makeUser, TestClient } from "@/shell/testing/test-client";
import { PeoplePicker } from "./PeoplePicker";

/**
 * The handles are the names in lower case, so a row reads "Anna@anna" once its picture letter is
 * cut off.
 */
const [anna, boris, vera] = ["Anna", "Boris", "Vera"].map((displayName) =>
  makeUser({ displayName, handle: displayName.toLowerCase() }),
) as [User, User, User];

let client: TestClient;
const onSelect = vi.fn();

beforeEach(() => {
  // The search waits 250 ms after the last letter, and with fake timers each test decides when
  // that pause is over.
  vi.useFakeTimers();
  // All of them are in view.
  vi.spyOn(HTMLElement.prototype, "clientHeight", "get").mockReturnValue(500);
  client = new TestClient();
  onSelect.mockReset();
  // Vera goes in before Anna, so the order Anna, Vera in the tests can't come from the order of
  // insertion. Boris is no contact and can be found only by a search.
  for (const user of [vera, anna]) {
    client.stores.users.setKey(idOf(user), user);
    client.stores.contacts.setKey(idOf(user), create(ContactSchema));
  }
});
afterEach(() => {
  // Unmounting comes first, so that nothing drawn is left when the client is taken away and the
  // real timers return.
  cleanup();
  clientAtom.set(null);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** The rows without the letter in place of the picture. */
const people = () =>
  screen.queryAllByRole("option").map(({ textContent }) => textContent?.slice(1));
/**
 * The default pause equals the typing pause of the search, so the query is sent; a shorter one
 * leaves it waiting.
 */
async function type(value: string, pauseMs = 250) {
  fireEvent.change(screen.getByRole("combobox"), { target: { value } });
  await act(() => vi.advanceTimersByTimeAsync(pauseMs));
}
const picker = (props: Partial<Parameters<typeof PeoplePicker>[0]> = {}) => (
  <PeoplePicker client={client.asClient()} onSelect={onSelect} {...props} />
);

test("contacts come first, then who is found by the last letters", async () => {
  // Each search leaves its resolver here, so the test can answer the queries in any order.
  const answers: ((hits: object[]) => void)[] = [];
  client.users.search.mockImplementation(
    () => new Promise((resolve) => answers.push((hits) => resolve({ hits }))),
  );
  render(picker());
  expect(people()).toEqual(["Anna@anna", "Vera@vera"]);
  await act(() => vi.advanceTimersByTimeAsync(200));
  const [, watched] = client.presence.setInterest.mock.lastCall ?? [];
  expect(watched).toEqual([anna, vera].map(idOf).toSorted());
  // After 100 ms the next text clears the timer, so "b" is never sent; " bor " is sent without its
  // spaces.
  await type("b", 100);
  await type("bo");
  await type(" bor ");
  expect(client.users.search.mock.calls).toEqual([["bo"], ["bor"]]);
  // The answer to "bor" comes first, and its hit without a user is dropped.
  await act(async () => answers[1]?.([{ user: boris }, {}]));
  // The late answer to "bo" belongs to an older generation, so Anna doesn't replace Boris.
  await act(async () => answers[0]?.([{ user: anna }]));
  expect(people()).toEqual(["Boris@boris"]);
  // No time passes, so nothing is sent: Boris stays because his name still fits the longer query.
  await type("bori", 0);
  expect(people()).toEqual(["Boris@boris"]);
  const noOne = () => screen.queryByText("No one found");
  // Boris no longer fits and goes at once, but "No one found" has to wait until this query is
  // answered.
  await type("clara");
  expect([people(), noOne()]).toEqual([[], null]);
  // The third resolver is that of "clara", as "bori" was replaced before its pause ended.
  await act(async () => answers[2]?.([]));
  expect(noOne()).not.toBeNull();
  await type("  ");
  expect(people()).toEqual(["Anna@anna", "Vera@vera"]);
});

// Each row gives the gate, the relation that comes with the hit, the expected text, and whether a
// click chooses the person.
test.each([
  ["dm", { canDm: true, dmInstant: true }, "Boris@boris", true],
  ["dm", { canDm: true }, "BorisBy request — a request will be sent", true],
  ["dm", { canInvite: true }, "BorisDirect messages closed", false],
  ["invite", { canDm: true }, "BorisInvites not allowed", false],
  ["invite", { canInvite: true, blockedByMe: true }, "Borisblocked by you@boris", true],
] as const)("for %s with %o the row says so", async (gate, allowed, text, canChoose) => {
  const relation = create(UserRelationSchema, allowed);
  client.users.search.mockResolvedValue({ hits: [{ user: boris, relation }] });
  render(picker({ gate }));
  await type("bo");
  expect(people()).toEqual([text]);
  fireEvent.click(screen.getByRole("option"));
  expect(onSelect).toHaveBeenCalledTimes(canChoose ? 1 : 0);
});

test("of several people the chosen ones stand above, and can be taken out", async () => {
  render(picker({ selected: [anna] }));
  expect(people()).toEqual(["Vera@vera"]);
  // Taking out calls the same onSelect as choosing, so the owner of the selection has to tell the
  // two apart.
  fireEvent.click(screen.getByRole("button", { name: "Remove Anna" }));
  expect(onSelect).toHaveBeenCalledWith(anna);
});

test("whoever takes people out by keyboard goes on with the next one, then with the search", () => {
  const { rerender } = render(picker({ selected: [anna, vera] }));
  const remove = (name: string) => screen.getByRole("button", { name: `Remove ${name}` });
  // fireEvent.click doesn't move the focus, so it is set by hand as a real key press would have
  // it.
  remove("Vera").focus();
  fireEvent.click(remove("Vera"));
  // The test plays the owner here: the chosen people change only through the selected prop.
  rerender(picker({ selected: [anna] }));
  expect(document.activeElement).toBe(remove("Anna"));
  fireEvent.click(remove("Anna"));
  rerender(picker({ selected: [] }));
  expect(document.activeElement).toBe(screen.getByRole("combobox"));
});

test("the keyboard chooses whom it has marked, also when others come into the list", async () => {
  render(picker());
  const press = (key: string) => fireEvent.keyDown(screen.getByRole("combobox"), { key });
  press("ArrowDown");
  // Boris sorts between the two and moves Vera from the second place to the third; the mark has to
  // follow her, not the place.
  client.stores.users.setKey(idOf(boris), boris);
  client.stores.contacts.setKey(idOf(boris), create(ContactSchema));
  await act(() => vi.advanceTimersByTimeAsync(100));
  expect(people()).toEqual(["Anna@anna", "Boris@boris", "Vera@vera"]);
  press("Enter");
  expect(onSelect.mock.lastCall).toEqual([vera]);
});

test("the search names somebody who is there, also when the list was scrolled away", async () => {
  // The Walkers sort after Anna and Vera, so scrolling down leaves those two far above.
  for (let count = 0; count < 100; count++) {
    const user = makeUser({ displayName: `Walker ${count}` });
    client.stores.users.setKey(idOf(user), user);
    client.stores.contacts.setKey(idOf(user), create(ContactSchema));
  }
  render(picker());
  const list = screen.getByRole("listbox");
  list.scrollTop = 3000;
  fireEvent.scroll(list);
  await act(() => vi.advanceTimersByTimeAsync(200));
  expect(people()).not.toContain("Vera@vera");
  // Anna is still marked, so her row must stay in the document although Vera's next to it is gone;
  // otherwise the id would lead nowhere.
  const marked = screen.getByRole("combobox").getAttribute("aria-activedescendant");
  expect(document.getElementById(marked ?? "")?.textContent).toContain("Anna");
});

test("the keyboard chooses below the search, past whoever can't be chosen, from the top after new words", async () => {
  const hits = [vera, anna, boris].map((user) => ({
    user,
    relation: create(UserRelationSchema, { canInvite: user !== anna }),
  }));
  client.users.search.mockResolvedValue({ hits });
  render(picker({ gate: "invite", actions: [{ label: "New group", icon: Users, onSelect }] }));
  const press = (...keys: string[]) => {
    for (const key of keys) fireEvent.keyDown(screen.getByRole("combobox"), { key });
  };
  // Before any typing the action stands first, and its onSelect is called without a person.
  press("Enter");
  expect(onSelect.mock.lastCall).toEqual([]);
  press("ArrowDown", "ArrowDown");
  await type("a");
  // New words have put the mark back at the top, where ArrowUp is expected to leave it on Vera.
  press("ArrowUp", "Enter");
  expect(onSelect.mock.lastCall).toEqual([vera]);
  // Anna can't be invited and is passed over; the second ArrowDown finds nobody further and stays
  // on Boris.
  press("ArrowDown", "ArrowDown", "Enter");
  expect(onSelect.mock.lastCall).toEqual([boris]);
});
