/*
 * Takes the loading of programs through a failed request, a successful one and a moment when none
 * may follow. Fake timers step over the 50 ms in which ids are gathered. The steps build on each
 * other, because the ids already asked for are remembered between them.
 */
import { create } from "@bufbuild/protobuf";
import { ApplicationSchema } from "@proto/ulmera/v1/domain/activity_pb";
import { PresenceSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import { afterEach, expect, test, vi } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { applicationsById, watchActivityApplications } from "./applications";

afterEach(() => void vi.useRealTimers());

test("programs are asked for once and together, and again only after a failure", async () => {
  vi.useFakeTimers();
  const { activity, asClient, stores } = new TestClient();
  const [chess, editor] = [randomUuid(), randomUuid()];
  // The empty activity names no program and must not add an id to the request.
  const runs = (userId: string, ...ids: string[]) =>
    stores.presence.setKey(
      userId,
      create(PresenceSchema, {
        activities: [{}, ...ids.map((id) => ({ applicationId: uuidFromString(id) }))],
      }),
    );
  runs("anna", chess);
  const stop = watchActivityApplications(asClient());
  runs("boris", chess, editor);
  activity.getApplications.mockRejectedValueOnce(new Error("no line"));
  await vi.advanceTimersByTimeAsync(50);
  // The failure made both ids free to be asked for again, but only chess is seen again, so the
  // second request holds chess alone.
  runs("anna", chess);
  activity.getApplications.mockResolvedValueOnce([
    create(ApplicationSchema, { id: uuidFromString(chess), name: "Chess" }),
  ]);
  await vi.advanceTimersByTimeAsync(50);
  runs("anna", chess);
  await vi.advanceTimersByTimeAsync(50);
  expect(activity.getApplications.mock.calls).toEqual([[[chess, editor]], [[chess]]]);
  expect(applicationsById.get(chess)?.name).toBe("Chess");
  stop();
});
