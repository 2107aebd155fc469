/*
 * Gives the shell's dialogs a common shape and registers them as soon as the module is imported.
 * `read` turns a store into the text of an address parameter, or null when the dialog is closed;
 * `apply` goes the other way, and `state` is what the router sync listens to for changes.
 */
import {
  closeProfilePeek,
  openProfilePeek,
  profilePeekUserId,
} from "@/derived/people/profile-peek";
import type { ValueStore } from "@/lib/store/value-store";
import { isUuidText } from "@/schema/ids";
import {
  clearJoinSecret,
  isInviteSecret,
  openJoinSecret,
  pendingJoinSecretStore,
} from "../links/join-secret";
import {
  CREATE_KINDS,
  closePeerSettings,
  navigationState,
  openPeerSettings,
  peerSettingsChatIdAtom,
  setCreatePeerOpen,
  setSettingsOpen,
} from "../navigation/navigation-state";
import { type AddressDialog, registerAddressDialog } from "./address-dialogs";

/** A dialog about one thing, whose id is all there is to know. */
const dialogAbout = (
  key: AddressDialog["key"],
  shownId: Omit<ValueStore<string | null>, "set">,
  open: (id: string) => void,
  close: () => void,
  isId = isUuidText,
): AddressDialog => ({
  key,
  state: shownId,
  read: () => shownId.get(),
  // The text comes from an address and may be anything. An unfit one closes the dialog, so that no
  // earlier id stays open under it.
  apply: (text) => (isId(text) ? open(text) : close()),
  close,
});

/** The dialogs whose state the shell itself holds. */
const shellDialogs: readonly AddressDialog[] = [
  {
    key: "settings",
    state: navigationState,
    read() {
      const { isSettingsOpen, settingsCategory = "" } = navigationState.get();
      return isSettingsOpen ? settingsCategory : null;
    },
    // Mirrors read: a parameter without a value opens the settings with no category.
    apply: (category) => setSettingsOpen(true, category || undefined),
    close: () => setSettingsOpen(false),
    hasPages: true,
  },
  dialogAbout("edit", peerSettingsChatIdAtom, openPeerSettings, closePeerSettings),
  {
    key: "new",
    state: navigationState,
    read() {
      const { isCreatePeerOpen, createPeerKind } = navigationState.get();
      return isCreatePeerOpen ? createPeerKind : null;
    },
    apply(text) {
      // "castle" matches no kind, so the form is closed rather than opened with an unknown one.
      const kind = CREATE_KINDS.find((candidate) => candidate === text);
      setCreatePeerOpen(kind !== undefined, kind);
    },
    close: () => setCreatePeerOpen(false),
    hasPages: true,
    isPassing: true,
    isBesideChat: true,
  },
  dialogAbout("profile", profilePeekUserId, openProfilePeek, closeProfilePeek),
  {
    ...dialogAbout("join", pendingJoinSecretStore, openJoinSecret, clearJoinSecret, isInviteSecret),
    isPassing: true,
  },
];

// Has to happen before useRouterSync collects the states to listen to, which it does once per
// mount.
for (const dialog of shellDialogs) registerAddressDialog(dialog);
