/*
 * Puts the identity part together: its tables, its shared objects and the one function that serves
 * its requests. The engine and the access tokens come from outside; settings, mailbox and sessions
 * are made here and handed to the handlers. Requests go to the mailbox page or to `IdentityHttp`,
 * and mails from both requests and notices end in the same mailbox.
 */
import type { Engine } from "../core/engine";
import type { HttpHandler } from "../http/server";
import type { ServiceOptions } from "../options";
import { accountHandlers } from "./account";
import { accountLayout } from "./accounts";
import { attemptLayout } from "./attempts";
import { authFlowHandlers } from "./auth-flow/auth-flow";
import { authFlowLayout } from "./auth-flow/flow-store";
import { deletionHandlers } from "./deletion";
import { deviceHandlers, deviceLayout } from "./devices";
import { emailChangeHandlers, emailChangeLayout } from "./email-change";
import { IdentityHttp } from "./http";
import { incidentHandlers, incidentLayout } from "./incidents";
import { inviteHandlers, inviteLayout } from "./invites";
import { Mailbox } from "./mailbox";
import { mailboxPath, serveMailbox } from "./mailbox-page";
import { noticeMail } from "./notice-mails";
import { configHandlers, makeSettings, type Settings } from "./public-config";
import { factorLayout } from "./security-flow/factors";
import { securityFlowIndexes, securityFlowLayout } from "./security-flow/flow-store";
import { securityFlowHandlers } from "./security-flow/security-flow";
import { Sessions, sessionLayout } from "./sessions";
import { type AccessTokens, tokenLayout } from "./tokens";

/** The tables of accounts and everything around them. */
export const identityLayout = [
  tokenLayout,
  accountLayout,
  attemptLayout,
  sessionLayout,
  authFlowLayout,
  emailChangeLayout,
  deviceLayout,
  incidentLayout,
  securityFlowLayout,
  factorLayout,
  inviteLayout,
].join("\n");

/** Who people are: accounts, sessions, and every way to sign in. Answers all paths under /v1/. */
export class Identity {
  readonly engine: Engine;
  readonly tokens: AccessTokens;
  readonly settings: Settings;
  readonly sessions: Sessions;
  readonly mailbox: Mailbox;
  readonly http: IdentityHttp;
  readonly serve: HttpHandler;
  /** Where mails lead that no request has caused. */
  appUrl = "";

  constructor(engine: Engine, tokens: AccessTokens, options: ServiceOptions) {
    this.engine = engine;
    // Run at each start and apart from `identityLayout`, so it needs the tables to exist already.
    engine.database.exec(securityFlowIndexes);
    this.tokens = tokens;
    // One object shared by the configuration, the security flows, the mailbox page and the HTTP
    // layer, so a change to it reaches them all.
    this.settings = makeSettings(options);
    this.mailbox = new Mailbox((line) => engine.print(line));
    this.sessions = new Sessions(engine, tokens);
    // Gets `this` while the constructor is still running, as does `authFlowHandlers`. The fields
    // they use have to be set above this line.
    this.http = new IdentityHttp(
      this,
      configHandlers(this.settings),
      accountHandlers(this.sessions),
      emailChangeHandlers,
      deletionHandlers,
      authFlowHandlers(this),
      deviceHandlers,
      incidentHandlers,
      inviteHandlers,
      securityFlowHandlers(this.settings),
    );
    // Notices arise in the engine without a request, so there is no `Ask` to queue their mail and
    // it is delivered directly.
    engine.sendNotices = (notices) => {
      for (const { userId, notification } of notices) {
        const mail = noticeMail(engine, userId, notification, this.appUrl);
        // Some notices give no mail.
        if (mail) this.mailbox.deliver(mail, engine.clock.now());
      }
    };
    const showMailbox = serveMailbox(this.mailbox, this.settings);
    this.serve = (request, response) => {
      // The query is cut off first, so "?to=" doesn't hide the path.
      const isMailbox = request.url?.split("?")[0] === mailboxPath;
      // The mailbox page is chosen before `IdentityHttp` sees the request, so interceptions don't
      // reach it.
      (isMailbox ? showMailbox : this.http.serve)(request, response);
    };
  }
}
