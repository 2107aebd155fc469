import { type Account, accountView, createAccount, normalEmail } from "./accounts";
import { approveAccess } from "./auth-flow/flow-store";
import type { Interception } from "./http";
import type { Identity } from "./identity";
import type { DeliveredMail } from "./mailbox";
import { hashPassword } from "./passwords";
import type { Settings } from "./public-config";
import { addAuthenticator } from "./security-flow/factors";
import { approveProof } from "./security-flow/proofs";
import { answerCase, type Verdict } from "./security-flow/support";
import { type Client, endSession, type SessionRow, sessionsOf, type TokenSet } from "./sessions";

type Person = { id: string };
export type NewPerson = {
  name: string;
  handle?: string;
  email?: string;
  phone?: string;
  password?: string;
};
/** `session` and `account` are what a client would have got and stored. */
export type SignedInPerson = {
  id: string;
  email: string;
  password: string;
  sessionId: string;
  session: TokenSet;
  account: ReturnType<typeof accountView>;
};

/** Hashing is slow by design, and tests make many people. */
const hashes = new Map<string, Promise<string>>();

const testClient: Client = { deviceName: "", userAgent: "test", ip: "127.0.0.1" };

/** What a test does to the identity service. None of it can be reached from outside. */
export class IdentityControls {
  readonly #identity: Identity;

  constructor(identity: Identity) {
    this.#identity = identity;
  }

  /** A person with a password and a session, without any mail. */
  async createUser(person: NewPerson): Promise<SignedInPerson> {
    const { name, handle, phone, password = "ulmera-demo" } = person;
    const email = person.email ?? `${handle || crypto.randomUUID()}@ulmera.test`;
    const hash = hashes.get(password) ?? hashPassword(password);
    hashes.set(password, hash);
    const fields = { email, phone, name, handle, password: await hash };
    const account = this.#engine.transact((tx) => createAccount(tx, fields));
    return {
      id: account.id,
      email: account.email,
      password,
      account: this.#engine.look((tx) => accountView(tx, account)),
      ...this.createSession(account),
    };
  }

  /** A further session, as on another device. */
  createSession({ id }: Person): { sessionId: string; session: TokenSet } {
    return this.#engine.transact((tx) => {
      const { sessions } = this.#identity;
      const sessionId = sessions.start(tx, id, testClient);
      return { sessionId, session: sessions.firstTokens(tx, sessionId) as TokenSet };
    });
  }

  /** The person's access tokens count as expired from now on. */
  expireTokens(person: Person): void {
    for (const { id, round } of this.#sessionsOf(person)) this.#identity.tokens.expire(id, round);
  }

  tokenLifetime(seconds: number): void {
    this.#identity.sessions.lifetimeSeconds = seconds;
  }

  strictRefresh(on: boolean): void {
    this.#identity.sessions.isStrict = on;
  }

  revokeSession(sessionId: string): void {
    this.#engine.transact((tx) => {
      const sql = "SELECT * FROM sessions WHERE id = ?";
      const session = tx.database.one<SessionRow>(sql, sessionId);
      if (session) endSession(tx, session);
    });
  }

  /** Answers the next requests of a path so; without a status their connection just ends. */
  identityNext(interception: Omit<Interception, "times"> & { times?: number }): void {
    this.#identity.http.interceptions.push({ times: 1, ...interception });
  }

  configure(settings: Partial<Settings>): void {
    Object.assign(this.#identity.settings, settings);
  }

  /** Signing in asks this person for a code after the password. */
  secondFactor({ id }: Person, on: boolean): void {
    this.#engine.transact((tx) => {
      tx.database.run("UPDATE accounts SET secondFactor = ? WHERE id = ?", on ? 1 : 0, id);
    });
  }

  /** Sets up an authenticator app for this person: its secret, and codes for the day it's lost. */
  addAuthenticator({ id }: Person): { secret: string; recoveryCodes: string[] } {
    return this.#engine.transact((tx) => addAuthenticator(tx, id));
  }

  /** Writes to somebody who asked support for help, and may settle their case. */
  answerSupport(caseId: string, text: string, verdict?: Verdict): void {
    const { engine, mailbox } = this.#identity;
    const mail = engine.transact((tx) => answerCase(tx, caseId, text, verdict));
    mailbox.deliver(mail, engine.clock.now());
  }

  /** Passes the check that a `step_up_required` answer named by this token. */
  approveStepUp(securityFlowToken: string): void {
    this.#engine.transact((tx) => approveProof(tx, securityFlowToken));
  }

  approveAccess(email: string): void {
    this.#engine.transact((tx) => approveAccess(tx, normalEmail(email)));
  }

  mailbox(to?: string): DeliveredMail[] {
    return this.#identity.mailbox.list(to);
  }

  get #engine() {
    return this.#identity.engine;
  }

  #sessionsOf({ id }: Pick<Account, "id">): SessionRow[] {
    return this.#engine.look((tx) => sessionsOf(tx, id));
  }
}
