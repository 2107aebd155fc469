// @vitest-environment happy-dom
import { cleanup, render, screen, within } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterEach, expect, test, vi } from "vitest";
import { accountDeletion } from "@/identity/account-deletion";
import { AccountDeletionBanner } from "./AccountDeletionBanner";
import { ActiveSessionsSection } from "./ActiveSessionsSection";
import { SecurityDevicesSection } from "./SecurityDevicesSection";
import { browserIconFromUserAgent } from "./user-agents";

// The stubbed fetch is global, so without this one test's answer would reach the next.
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});
/**
 * Takes a function because the body of a response can be read only once: each fetch gets a fresh
 * one.
 */
const answer = (response: () => Response) => vi.stubGlobal("fetch", async () => response());

test("a list of sessions that can't be had isn't an empty one", async () => {
  const error = { code: "server_error", message: "Something went wrong." };
  answer(() => Response.json({ error }, { status: 500 }));
  render(<ActiveSessionsSection />);
  expect((await screen.findByRole("alert")).textContent).toBe("Something went wrong.");
  expect(screen.queryByText("No active sessions.")).toBeNull();
});

test("a deletion that was cancelled on another device is announced no longer", async () => {
  accountDeletion.set({ status: "pending", delete_at: "2030-06-15T12:00:00Z" });
  render(<AccountDeletionBanner />);
  expect(screen.getByRole("status").textContent).toContain("2030");
  // A network error says nothing about the deletion, so the banner has to stay. Only the answer
  // "cancelled" further down may take it away.
  answer(() => Response.error());
  document.dispatchEvent(new Event("visibilitychange"));
  // That nothing changes can't be waited for as an event, so the failed answer gets 10 ms to
  // arrive before the banner is looked for.
  await new Promise((resolve) => setTimeout(resolve, 10));
  expect(screen.queryByRole("status")).not.toBeNull();
  answer(() => Response.json({ status: "cancelled" }));
  document.dispatchEvent(new Event("visibilitychange"));
  await vi.waitFor(() => expect(screen.queryByRole("status")).toBeNull());
});

test("what can be done about a device follows its state", async () => {
  const device = (id: string, more: object) => ({
    id,
    name: id,
    current: false,
    revoked: false,
    ...more,
  });
  // Only the current device offers a change of trust, and which one depends on whether it has a
  // date of trust. The last device has such a date too, but being revoked counts for more and
  // leaves it no buttons.
  const data = [
    device("mine", { current: true }),
    device("trusted", { current: true, trusted_until: "2030-01-01T00:00:00Z" }),
    device("other", {}),
    device("ended", { revoked: true, trusted_until: "2030-01-01T00:00:00Z" }),
  ];
  answer(() => Response.json({ data }));
  render(<SecurityDevicesSection />, { wrapper: MemoryRouter });
  const rows = await screen.findAllByRole("listitem");
  const buttons = rows.map((row) =>
    within(row)
      .queryAllByRole("button")
      .map(({ textContent }) => textContent),
  );
  expect(buttons).toEqual([
    ["Trust", "End sessions"],
    ["Remove trust", "End sessions"],
    ["End sessions"],
    [],
  ]);
  expect(rows[3]?.textContent).toContain("Access ended");
});

// The first one also contains Chrome/ and Safari/, yet Edg/ is matched before them and has no
// icon, so there is no title. With curl/8 no pattern matches, which gives the same result.
test.each([
  ["Chrome/140 Safari/537 Edg/140", undefined],
  ["Chrome/140 Safari/537 OPR/120", "Opera"],
  ["Chrome/140 Safari/537", "Chrome"],
  ["Version/18 Safari/605", "Safari"],
  ["curl/8", undefined],
])("%s has the mark of %s", (userAgent, title) => {
  expect(browserIconFromUserAgent(userAgent)?.title).toBe(title);
});
