import { hashWith, newCode, newSecret, sameText } from "../../core/secrets";
import type { Step } from "./steps";

const attempts = 5;
const resendAfterMs = 30_000;

/** A code that was sent and is waited for. Code and link are kept as hashes only. */
export type Challenge = {
  step: Step;
  channel: "email" | "sms";
  code: string;
  linkToken: string;
  attemptsLeft: number;
  resendAtMs: number;
};

/** Makes a code. `secret` is what its hash needs beside it: the token of the flow. */
export function makeChallenge(
  secret: string,
  { step, channel }: Pick<Challenge, "step" | "channel">,
  now: number,
): { challenge: Challenge; code: string; linkToken: string } {
  const [code, linkToken] = [newCode(), newSecret()];
  const challenge = {
    step,
    channel,
    code: hashWith(secret, code),
    linkToken: hashWith(secret, linkToken),
    attemptsLeft: attempts,
    resendAtMs: now + resendAfterMs,
  };
  return { challenge, code, linkToken };
}

/** Whether this is the code, or the token of the link beside it. */
export const answersChallenge = (
  { code, linkToken }: Challenge,
  secret: string,
  given: { code: string; token: string },
): boolean =>
  given.code
    ? sameText(hashWith(secret, given.code.trim()), code)
    : sameText(hashWith(secret, given.token), linkToken);
