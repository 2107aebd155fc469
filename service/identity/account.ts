import { type Account, accountOf, accountView, setPassword } from "./accounts";
import type { Ask } from "./ask";
import { checkPassword } from "./check-password";
import { IdentityError } from "./errors";
import { reportIncident } from "./incidents";
import { readNewPassword } from "./passwords";
import type { Handlers } from "./routes";
import { endSession, endSessions, type Sessions, sessionsOf } from "./sessions";

/** The account of whoever asks. It can be gone while its last access token still lives. */
export function myAccount(ask: Ask): Account {
  const account = ask.look((tx) => accountOf(tx, ask.me));
  if (!account) throw new IdentityError("invalid_token");
  return account;
}

async function changePassword(ask: Ask): Promise<undefined> {
  const newPassword = await readNewPassword(ask, ask.body, "new_password");
  if (!(await checkPassword(ask, myAccount(ask), ask.body.text("current_password")))) {
    throw new IdentityError("invalid_password");
  }
  ask.transact((tx) => {
    setPassword(tx, ask.me, newPassword);
    reportIncident(tx, ask, ask.me, "password_changed");
    if (ask.body.flag("revoke_other_sessions")) endSessions(tx, ask.me, ask.sessionId);
  });
}

const listSessions = (ask: Ask) =>
  ask.look((tx) => ({
    data: sessionsOf(tx, ask.me).map(({ id, deviceName, userAgent, ip, activeAtMs }) => ({
      id,
      device_name: deviceName || null,
      user_agent: userAgent,
      ip,
      last_active_at: new Date(activeAtMs).toISOString(),
      current: id === ask.sessionId,
    })),
  }));

function revokeSession(ask: Ask, sessionId: string): undefined {
  ask.transact((tx) => {
    const session = sessionsOf(tx, ask.me).find(({ id }) => id === sessionId);
    if (!session) throw new IdentityError("not_found");
    endSession(tx, session);
  });
}

const revokeAllSessions = (ask: Ask) =>
  ask.transact((tx) => {
    const spared = ask.body.flag("except_current") ? ask.sessionId : "";
    return { revoked_count: endSessions(tx, ask.me, spared).length };
  });

/** The signed-in user, their password and their sessions. */
export const accountHandlers = (sessions: Sessions): Handlers => ({
  auth: {
    refresh: (ask) =>
      ask.transact((tx) => {
        const refreshed = sessions.refresh(tx, ask.body.text("refresh_token"), ask.client);
        if (refreshed instanceof IdentityError) return refreshed;
        const { account, ...session } = refreshed;
        return { session, user: accountView(tx, accountOf(tx, account) as Account) };
      }),
    currentUser: (ask) => {
      const account = myAccount(ask);
      return ask.look((tx) => ({ user: accountView(tx, account) }));
    },
    signOut: (ask) => revokeSession(ask, ask.sessionId),
    updatePassword: changePassword,
  },
  account: {
    listSessions,
    revokeSession: (ask) => revokeSession(ask, ask.param("session_id")),
    revokeAllSessions,
  },
});
