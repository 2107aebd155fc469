import { hashWith, sameText } from "../../core/secrets";
import type { Step } from "./steps";

const attempts = 5;
const resendAfterMs = 30_000;

/** A code that was sent and is waited for. Code and link are kept as hashes only. */
export type Challenge = {
  step: Step;
  channel: "email" | "sms";
  code: string;
  /** Empty but in the flow that the link of a mail leads to. */
  linkToken: string;
  attemptsLeft: number;
  resendAtMs: number;
};

/** What a flow keeps of a code. `secret` is what its hash needs beside it: the token of the flow. */
export const makeChallenge = (
  secret: string,
  code: string,
  sent: Pick<Challenge, "step" | "channel">,
  now: number,
): Challenge => ({
  ...sent,
  code: hashWith(secret, code),
  linkToken: "",
  attemptsLeft: attempts,
  resendAtMs: now + resendAfterMs,
});

/** Whether this is the code, or the token of the link beside it. */
export const answersChallenge = (
  { code, linkToken }: Challenge,
  secret: string,
  given: { code: string; token: string },
): boolean =>
  given.code
    ? sameText(hashWith(secret, given.code.trim()), code)
    : sameText(hashWith(secret, given.token), linkToken);
