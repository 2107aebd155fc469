/*
 * Runs the work it is given and passes on its result or error, but records nothing and hands out
 * one shared, empty operation.
 */
import type { DesktopOperation, DesktopTelemetry } from "./types";

const silentOperation: DesktopOperation = {
  carrier: {},
  run: (work) => work(),
  progress() {},
  end() {},
};

/** For hosts that tell nobody anything. */
export const silentTelemetry: DesktopTelemetry = {
  start: () => silentOperation,
  run: async (_name, work) => work(),
  event() {},
  state: () => () => {},
  capture() {},
  log() {},
  flush: async () => {},
  shutdown: async () => {},
};
