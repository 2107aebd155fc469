import { join } from "node:path";
import electronLog from "electron-log/node";
import type { LogLevelName } from "@/telemetry/log-levels";

/** What the host does and what goes wrong there, in the log file and in telemetry. */
export type HostLog = (
  namespace: "runtime" | "hotkey",
  level: LogLevelName,
  message: string,
  data?: unknown,
) => void;

const maxBytes = 5 * 1024 * 1024;

/** "main.log", and beside it "main.old.log" with what no longer found room there. */
export class LogFile {
  readonly path: string;
  readonly #isDev: boolean;
  readonly #writer = electronLog.create({ logId: "main" });

  constructor(userData: string, isDev: boolean) {
    this.path = join(userData, "logs", "main.log");
    this.#isDev = isDev;
    const { file, console } = this.#writer.transports;
    file.resolvePathFn = () => this.path;
    file.maxSize = maxBytes;
    file.level = isDev ? "debug" : "info";
    console.level = isDev ? "debug" : false;
  }

  write(level: LogLevelName, line: string, data: unknown = ""): void {
    this.#writer[level](line, data);
  }

  /** What the page prints. A terminal would hold little else. */
  writeFromPage(level: LogLevelName, line: string): void {
    this.#writer.processMessage(
      { date: new Date(), data: [`[page] ${line}`], level },
      { transports: ["file"] },
    );
  }

  /** Only people who try early versions get the long story; developers always do. */
  setVerbose(isVerbose: boolean): boolean {
    if (this.#isDev) return false;
    this.#writer.transports.file.level = isVerbose ? "debug" : "info";
    return true;
  }
}
