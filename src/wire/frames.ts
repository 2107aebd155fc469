import { create, fromBinary, type MessageInitShape, toBinary } from "@bufbuild/protobuf";
import { type Frame, FrameSchema } from "@proto/wsproto/transport/v1/transport_pb";

/** Asked for by the client and confirmed by the service when the socket opens. */
export const WSRPC_SUBPROTOCOL = "wsrpc.v1";

/** Bytes that each end of a stream may send before it gets credit; never announced. */
export const DEFAULT_INITIAL_WINDOW = 262_144;

/** Call header with the deadline in milliseconds. */
export const TIMEOUT_HEADER = "ws-timeout-ms";

/** One WebSocket message is one frame. */
export const encodeFrame = (frame: MessageInitShape<typeof FrameSchema>): Uint8Array<ArrayBuffer> =>
  toBinary(FrameSchema, create(FrameSchema, frame));

/** Null for a message that is no frame: both ends drop it. */
export function decodeFrame(bytes: Uint8Array): Frame | null {
  try {
    return fromBinary(FrameSchema, bytes);
  } catch {
    return null;
  }
}

export const methodPath = (method: { name: string; parent: { typeName: string } }): string =>
  `/${method.parent.typeName}/${method.name}`;
