import { BinaryReader, BinaryWriter, WireType } from "@bufbuild/protobuf/wire";
import { SyncRequestSchema } from "@proto/ulmera/v1/events/service_pb";
import { roomFor } from "../core/limits";
import { invalid } from "../core/refusals";
import { unreadable } from "./requests";

/** All streams of some 30,000 chats and topics. */
const MOST_STREAMS = 100_000;
const MOST_BYTES = 5 * 1024 * 1024;

const { number: subscribe } = SyncRequestSchema.field.subscribe;

/**
 * A page asks for all of its streams in one request, which may be longer than any other. It's cut into
 * requests for some of them each, as if they had come so: others are served between them.
 */
export function inParts(request: Uint8Array): Uint8Array[] {
  if (request.length > MOST_BYTES) return [request];
  try {
    const reader = new BinaryReader(request);
    const [kind, type] = request.length > 0 ? reader.tag() : [];
    const isWhole =
      type === WireType.LengthDelimited && reader.uint32() === reader.len - reader.pos;
    const parts = kind === subscribe && isWhole ? [...partsOf(request, reader)] : [];
    return parts.length > 1 ? parts : [request];
  } catch (error) {
    throw unreadable(error);
  }
}

function* partsOf(request: Uint8Array, reader: BinaryReader): Generator<Uint8Array> {
  let start = reader.pos;
  for (let count = 1; reader.pos < reader.len; count++) {
    if (count > MOST_STREAMS) throw invalid(`streams: more than ${MOST_STREAMS} entries`);
    const [field, type] = reader.tag();
    reader.skip(type, field);
    if (count % roomFor.list > 0 && reader.pos < reader.len) continue;
    const streams = request.subarray(start, reader.pos);
    yield new BinaryWriter().tag(subscribe, WireType.LengthDelimited).bytes(streams).finish();
    start = reader.pos;
  }
}
