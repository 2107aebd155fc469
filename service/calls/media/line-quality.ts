import { ConnectionQuality } from "@livekit/protocol";

type Stream = { highest: number; due: number; came: number };

/** What is lost of one track on its way from its page. */
export class Losses {
  readonly #streams = new Map<number, Stream>();
  /** Between the last two looks, from 0 to 1. */
  share = 0;

  /** A packet that is sent once more after all comes under its old number. */
  take({ ssrc, sequenceNumber }: { ssrc: number; sequenceNumber: number }): void {
    const stream = this.#streams.get(ssrc);
    if (!stream) {
      this.#streams.set(ssrc, { highest: sequenceNumber, due: 0, came: 0 });
      return;
    }
    stream.came++;
    const ahead = (sequenceNumber - stream.highest) & 0xffff;
    if (ahead >= 0x8000) return;
    stream.due += ahead;
    stream.highest = sequenceNumber;
  }

  weigh(): void {
    let [due, lost] = [0, 0];
    for (const stream of this.#streams.values()) {
      due += stream.due;
      lost += Math.max(0, stream.due - stream.came);
      stream.due = stream.came = 0;
    }
    this.share = due < enoughPackets ? 0 : lost / due;
  }
}

/** Of fewer packets the loss of one says nothing. */
const enoughPackets = 25;
const noticeable = 0.02;
const disturbing = 0.1;

/**
 * How good a line is. `lost`: the share of what should have come. `smaller`: by how many sizes a
 * picture comes smaller than its page has announced it, for want of room on the line.
 */
export function lineQuality(lost: number, smaller: number): ConnectionQuality {
  if (lost >= disturbing || smaller >= 2) return ConnectionQuality.POOR;
  if (lost >= noticeable || smaller === 1) return ConnectionQuality.GOOD;
  return ConnectionQuality.EXCELLENT;
}
