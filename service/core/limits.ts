/** How often people may do something. Tests change these to meet the refusals. */
export type Limits = {
  /** Messages that one person may send to a timeline within a few seconds. */
  floodAfter: number;
  handleChangesPerDay: number;
  /** How long a released handle is kept from others. */
  handleCooldownDays: number;
};

export const usualLimits: Limits = {
  floodAfter: Number.POSITIVE_INFINITY,
  handleChangesPerDay: 1,
  handleCooldownDays: 7,
};
