// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { ChatEventSchema } from "@proto/ulmera/v1/domain/event_pb";
import { AgendaItemSchema } from "@proto/ulmera/v1/rpc/event_pb";
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { startAgendaSync } from "@/derived/events/agenda";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { ConfirmProvider } from "@/ui/overlays/ConfirmProvider";
import { PeerEventsPage } from "./PeerEventsPage";

afterEach(() => {
  cleanup();
  clientAtom.set(null);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("events stand in the order of their first time, a series with its next one", async () => {
  vi.useFakeTimers({ now: new Date(2026, 4, 8, 9) });
  const client = new TestClient();
  const chatId = client.addChat({ kind: ChatKind.GROUP });
  const at = (month: number, day: number) => BigInt(new Date(2026, month, day, 12).getTime());
  const plan = (title: string, startsAtMs: bigint, rrule = "", inChat = chatId) => {
    const id = randomUuid();
    const fields = { id: uuidFromString(id), chatId: uuidFromString(inChat), durationMin: 90 };
    const event = create(ChatEventSchema, { ...fields, title, startsAtMs, rrule });
    client.stores.events.setKey(id, event);
    return event;
  };
  plan("Picnic", at(4, 12));
  const series = plan("Stand-up", at(1, 20), "FREQ=WEEKLY");
  plan("Quarterly", at(0, 5), "FREQ=WEEKLY;INTERVAL=13");
  plan("Elsewhere", at(4, 10), "", randomUuid());
  const items = [at(4, 8), at(4, 15)].map((occursAtMs) =>
    create(AgendaItemSchema, { event: series, occursAtMs, endsAtMs: occursAtMs + 5_400_000n }),
  );
  client.events.getAgenda.mockResolvedValue({ items, manageableChatIds: [] });
  const stop = startAgendaSync(client.asClient());
  await vi.advanceTimersByTimeAsync(1000);
  // Rows are drawn where somebody sees them.
  for (const height of ["clientHeight", "offsetHeight"] as const) {
    vi.spyOn(HTMLElement.prototype, height, "get").mockReturnValue(600);
  }
  render(
    <TooltipProvider>
      <ConfirmProvider>
        <div data-slot="settings-page-body">
          <PeerEventsPage chatId={chatId} />
        </div>
      </ConfirmProvider>
    </TooltipProvider>,
  );
  expect(screen.getAllByRole("listitem").map(({ textContent }) => textContent)).toEqual([
    // Its next time is further away than the agenda reaches.
    "QuarterlyJanuary 5, 12:00–13:30 · recurring",
    "Stand-upMay 8, 12:00–13:30 · recurring",
    "PicnicMay 12, 12:00–13:30",
  ]);
  // A member only reads.
  expect(screen.queryByRole("button")).toBeNull();
  stop();
});
