/*
 * Plays made-up updater states into `receiveUpdateState`, so that the update screens can be seen
 * without a real update. The settings persist in `updateMockStore`, and its subscriber turns them
 * into states. A mock download counts up on an interval, and at its end writes "downloaded" back
 * into the store, which brings the subscriber round again to report the end.
 */
import { isRecord } from "@/lib/is-record";
import { parseJson } from "@/lib/parse-json";
import { PersistedValue } from "@/lib/store/persisted-value";
import { receiveUpdateState } from "./updates";

const mockPhases = ["downloading", "downloaded", "error"] as const;

/** Plays updates to whoever works on their screens. */
export type UpdateMock = {
  readonly enabled: boolean;
  readonly version: string;
  readonly releaseNotes: string;
  readonly phase: (typeof mockPhases)[number];
};

export const MOCK_INSTALL_DELAY_MS = 3000;
const tickMs = 250;

function parseMock(text: string | null): UpdateMock {
  const stored = parseJson(text);
  // Text that holds no record leaves all four fields undefined, which gives a mock that is off,
  // with version 9.9.9, no notes and the phase "downloaded".
  const { enabled, version, releaseNotes, phase } = isRecord(stored) ? stored : {};
  return {
    enabled: Boolean(enabled),
    version: typeof version === "string" && version.trim() ? version : "9.9.9",
    releaseNotes: typeof releaseNotes === "string" ? releaseNotes : "",
    phase: mockPhases.find((known) => known === phase) ?? "downloaded",
  };
}

export const updateMockStore = new PersistedValue<UpdateMock>("ulmera:dev:update-mock", {
  parse: parseMock,
  format: JSON.stringify,
});

export const patchUpdateMock = (fields: Partial<UpdateMock>): void =>
  updateMockStore.set({ ...updateMockStore.get(), ...fields });

export function playUpdateMock(): void {
  let ticker: ReturnType<typeof setInterval> | undefined;
  let wasEnabled = false;
  updateMockStore.subscribe(({ enabled, phase, ...mock }) => {
    // Each change, even of the notes alone, ends the running count first; otherwise two intervals
    // would report different percentages in turn.
    clearInterval(ticker);
    if (!enabled) {
      // Only a mock that was on goes back to idle. One that was off all along must not overwrite
      // what the host has reported.
      if (wasEnabled) receiveUpdateState({ phase: "idle" });
      wasEnabled = false;
      return;
    }
    wasEnabled = true;
    const state = {
      version: mock.version.trim() || undefined,
      releaseNotes: mock.releaseNotes.trim() || undefined,
      upToDate: false,
    };
    if (phase !== "downloading") {
      receiveUpdateState({ ...state, phase, percent: phase === "downloaded" ? 100 : undefined });
      return;
    }
    let percent = 0;
    receiveUpdateState({ ...state, phase, percent });
    ticker = setInterval(() => {
      // At 5 percent every 250 ms, 19 ticks report 5 to 95. The 20th, after 5 seconds, changes the
      // stored phase instead, and the subscriber then clears this interval and reports 100.
      percent += 5;
      if (percent >= 100) patchUpdateMock({ phase: "downloaded" });
      else receiveUpdateState({ ...state, phase, percent });
    }, tickMs);
  });
}
