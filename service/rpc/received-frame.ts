import { BinaryReader, WireType } from "@bufbuild/protobuf/wire";
import { type Frame, FrameSchema } from "@proto/wsproto/transport/v1/transport_pb";
import { decodeFrame } from "@/wire/frames";

/** Everything around a frame's message: the name of a method, and headers with a token. */
const ROOM_AROUND_MESSAGE = 32_768;

/**
 * The frame in a message of the socket. Null for what is none, and for one with headers without end: they
 * are all read at once, while everybody waits.
 */
export function receivedFrame(bytes: Uint8Array): Frame | null {
  return hasRoomAround(bytes) ? decodeFrame(bytes) : null;
}

function hasRoomAround(bytes: Uint8Array): boolean {
  const reader = new BinaryReader(bytes);
  let messageBytes = 0;
  const isWithin = () => reader.pos - messageBytes <= ROOM_AROUND_MESSAGE;
  try {
    while (reader.pos < reader.len && isWithin()) {
      const [field, type] = reader.tag();
      const isMessage =
        field === FrameSchema.field.payload.number && type === WireType.LengthDelimited;
      if (isMessage) messageBytes += reader.bytes().length;
      else reader.skip(type, field);
    }
  } catch {
    return false;
  }
  return isWithin();
}
