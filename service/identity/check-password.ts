import type { Account } from "./accounts";
import type { Ask } from "./ask";
import { countAttempt, forgetAttempts } from "./attempts";
import { knownDevice } from "./devices";
import { reportIncident } from "./incidents";
import { passwordMatches, requireRoomForPassword } from "./passwords";

const failuresOfIncident = 5;

/**
 * Whether the password is the account's. For what was `typed` and is nobody's the answer takes just as
 * long: nothing tells who has an account.
 *
 * Browsers that the account knows have tries and a turn of their own: whoever guesses elsewhere, or tries
 * passwords without end, keeps nobody out of their account.
 */
export async function checkPassword(
  ask: Ask,
  account: Account | undefined,
  password: string,
  typed = "",
): Promise<boolean> {
  const device = account && ask.look((tx) => knownDevice(tx, account.id, ask.deviceToken));
  const who = device ?? (ask.me || ask.client.ip);
  requireRoomForPassword(who);
  const subject = device ?? account?.id ?? typed;
  const tries = ask.transact((tx) => countAttempt(tx, subject));
  const isRight = await passwordMatches(password, account?.password ?? "", who);
  if (isRight) ask.transact((tx) => forgetAttempts(tx, subject));
  else if (account && tries === failuresOfIncident) {
    ask.transact((tx) => reportIncident(tx, ask, account.id, "failed_sign_ins"));
  }
  return isRight;
}
