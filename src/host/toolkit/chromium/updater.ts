import { EventEmitter } from "node:events";
import type { ToolkitUpdater } from "../types/updater";

/** Finds nothing by itself. Tests tell it what there is: `updater.emit("update-available", info)`. */
export class RecordedUpdater extends EventEmitter implements ToolkitUpdater {
  autoDownload = true;
  autoInstallOnAppQuit = true;
  readonly installs: (readonly [isSilent?: boolean, isForceRunAfter?: boolean])[] = [];

  async checkForUpdates(): Promise<null> {
    return null;
  }

  quitAndInstall(isSilent?: boolean, isForceRunAfter?: boolean): void {
    this.installs.push([isSilent, isForceRunAfter]);
  }
}
