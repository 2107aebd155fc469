import { isRecord } from "@/lib/is-record";
import { derived } from "@/lib/store/derived";
import type { Readable } from "@/lib/store/value-store";
import { settingsBlob, updateSettingsBlob } from "../settings/settings-blob";

/** How the user likes the folders of the chat list, on all their devices. */
export type FolderUiPrefs = {
  readonly archiveHidden: boolean;
  readonly contactsHidden: boolean;
  /** Where the folders stand: above the list or beside it. */
  readonly layout: "top" | "left";
};

function readPrefs(ui: unknown): FolderUiPrefs {
  const stored = isRecord(ui) && isRecord(ui.folders) ? ui.folders : {};
  return {
    archiveHidden: Boolean(stored.archiveHidden),
    contactsHidden: Boolean(stored.contactsHidden),
    layout: stored.layout === "left" ? "left" : "top",
  };
}

export const folderUiPrefs: Readable<FolderUiPrefs> = derived(
  () => readPrefs(settingsBlob.get().ui),
  (a, b) =>
    a.archiveHidden === b.archiveHidden &&
    a.contactsHidden === b.contactsHidden &&
    a.layout === b.layout,
);

/** A change that can't be saved is taken back by the next settings that the service sends. */
export function updateFolderPrefs(change: Partial<FolderUiPrefs>): void {
  void updateSettingsBlob((blob) => {
    // Older builds kept the folders in `sections`.
    const { sections: _, ...ui } = isRecord(blob.ui) ? blob.ui : {};
    return { ...blob, ui: { ...ui, folders: { ...readPrefs(ui), ...change } } };
  }).catch(() => {});
}

export const setArchiveHidden = (archiveHidden: boolean): void =>
  updateFolderPrefs({ archiveHidden });
export const setContactsHidden = (contactsHidden: boolean): void =>
  updateFolderPrefs({ contactsHidden });
export const setFolderLayout = (layout: FolderUiPrefs["layout"]): void =>
  updateFolderPrefs({ layout });
