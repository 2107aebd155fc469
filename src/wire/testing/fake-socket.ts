/*
 * Stands in for a WebSocket in tests, with the test playing the server. Frames sent by the code
 * under test are decoded, recorded and handed to a replaceable callback, while the test fires the
 * socket's handlers itself to open it, drop it or deliver frames.
 */
import type { MessageInitShape } from "@bufbuild/protobuf";
import { type Frame, type FrameSchema, Kind } from "@proto/wsproto/transport/v1/transport_pb";
import { decodeFrame, encodeFrame, WSRPC_SUBPROTOCOL } from "../frames";
import type { WireSocket } from "../wire-socket";

/** A socket whose other end is the test. */
export class FakeSocket implements WireSocket {
  binaryType = "";
  protocol = WSRPC_SUBPROTOCOL;
  onopen: ((event: object) => void) | null = null;
  onmessage: ((event: object) => void) | null = null;
  onclose: ((event: object) => void) | null = null;
  onerror: ((event: object) => void) | null = null;
  /** Answers frames as they are sent. */
  onFrame: (frame: Frame) => void = () => {};
  sent: Frame[] = [];
  closedWith: number | null = null;

  send(data: Uint8Array<ArrayBuffer>): void {
    // Recorded before the callback runs, so an answer given from within it already finds the frame
    // in `sent`.
    const frame = decodeFrame(data) as Frame;
    this.sent.push(frame);
    this.onFrame(frame);
  }

  /** Refuses the codes that browsers refuse. */
  close(code = 1000): void {
    if (code !== 1000 && code < 3000) throw new Error("InvalidAccessError");
    // Fires no close event; a test that wants one calls `drop`. After a refused code such as 1002,
    // `closeSocket` tries again without one, and 1000 is recorded.
    this.closedWith = code;
  }

  open(): void {
    this.onopen?.({});
  }

  drop(): void {
    this.onclose?.({});
  }

  receive(frame: MessageInitShape<typeof FrameSchema>): void {
    this.onmessage?.({ data: encodeFrame(frame).buffer });
  }

  /** Ends a call, after an answer if there is one. */
  end(streamId: number, code = 0, payload?: Uint8Array): void {
    // An empty payload still is an answer and is sent; only a missing one is left out.
    if (payload) this.receive({ streamId, kind: Kind.MSG, payload });
    this.receive({ streamId, kind: Kind.END, status: { code, message: "told by the server" } });
  }

  get kinds(): Kind[] {
    return this.sent.map((frame) => frame.kind);
  }
}
