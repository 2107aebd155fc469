/*
 * Builds what tests about files need in place of a running client. `fakeClient` takes its tables
 * from a new `World`, so each call starts with state of its own, and adds a source of addresses
 * that fetches nothing. `fileWith` and `pendingMessage` make records to put into such tables;
 * fields given for an attachment override the defaults.
 */
import { create } from "@bufbuild/protobuf";
import { MediaFileSchema } from "@proto/ulmera/v1/domain/media_pb";
import { SendMessageRequestSchema } from "@proto/ulmera/v1/rpc/timeline_pb";
import { TableStore } from "@/lib/store/table-store";
import { ValueStore } from "@/lib/store/value-store";
import { PendingState, SyncPhase } from "@/wire/phases";
import type { UlmeraClient } from "../../current-client";
import type { PendingAttachment, PendingMessage } from "../../queue/pending-message";
import { World } from "../../world/world";

/** A client whose files lie at "https://files.test/file/variant". */
export function fakeClient() {
  const { tables, connection } = new World();
  const stores = {
    ...tables,
    connection,
    pendingMessages: new TableStore<PendingMessage>(),
    syncPhase: new ValueStore(SyncPhase.Idle),
  };
  const media = {
    downloadUrl: async (fileId: string, kind: string) => `https://files.test/${fileId}/${kind}`,
  };
  // Runs the work at once and ignores the context; its result or error passes straight through.
  const withTelemetryContext = <Result>(_: object, work: () => Result) => work();
  // The cast hides that just these three members exist: code that reads another one gets
  // undefined.
  return { stores, media, withTelemetryContext } as unknown as UlmeraClient & {
    stores: typeof stores;
  };
}

export const fileWith = (variants: string[], fileName = "photo.png") =>
  create(MediaFileSchema, { fileName, variants: variants.map((kind) => ({ kind })) });

/** An outgoing message with files. */
export const pendingMessage = (
  randomId: string,
  attachments: Partial<PendingAttachment>[],
  state = PendingState.Pending,
): PendingMessage => ({
  trace: {},
  randomId,
  timelineId: "timeline",
  state,
  error: null,
  queuedAtMs: 0,
  request: create(SendMessageRequestSchema),
  attachments: attachments.map((attachment, index) => ({
    name: `${index}.png`,
    mime: "image/png",
    size: 100,
    kind: "photo",
    progress: 0,
    ...attachment,
  })),
});
