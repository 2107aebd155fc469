/** The socket supervisor's phase. */
export enum DialPhase {
  Idle = "idle",
  Dialing = "dialing",
  Connected = "connected",
  Waiting = "waiting",
}

/** The sync engine's phase. */
export enum SyncPhase {
  Idle = "idle",
  Hydrated = "hydrated",
  Bootstrapping = "bootstrapping",
  Live = "live",
  Reconnecting = "reconnecting",
}

/** What this tab is among the tabs of one browser profile. */
export enum TabRole {
  Unknown = "unknown",
  Master = "master",
  Slave = "slave",
}

/** The state of an outgoing message. */
export enum PendingState {
  Pending = "pending",
  Accepted = "accepted",
  Rejected = "rejected",
}
