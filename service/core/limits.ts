/**
 * What a field of each kind holds at most, whatever is asked for: nobody's request makes the others wait.
 * Where less is taken, it's said there.
 */
export const roomFor = {
  /** UTF-16 code units. */
  text: 8192,
  /** Accents and their like on one letter. Scripts need up to five; hundreds stop whoever draws them. */
  marks: 16,
  /** Entries. */
  list: 1000,
  bytes: 1024,
  /** The whole request. Only a page's subscription to all of its streams may be longer. */
  request: 1024 * 1024,
} as const;

/** How often people may do something. Tests change these to meet the refusals. */
export type Limits = {
  /** Messages that one person may send to a timeline within a few seconds. */
  floodAfter: number;
  handleChangesPerDay: number;
  /** How long a released handle is kept from others. */
  handleCooldownDays: number;
  /** To the same person, who hasn't accepted any of them. Whoever begins makes several chats at once. */
  invitationsPerHour: number;
};

export const usualLimits: Limits = {
  floodAfter: Number.POSITIVE_INFINITY,
  handleChangesPerDay: 1,
  handleCooldownDays: 7,
  invitationsPerHour: 10,
};
