/*
 * Turns HTTP requests into calls of handlers and their results into JSON. A request first meets
 * the planned interceptions; otherwise its route is found, its body read and an `Ask` built, which
 * is all that a handler gets to see. Handlers may return an answer, return an `IdentityError` or
 * throw one, and each way ends in `send`. Mails wait in the `Ask` until the transaction has
 * succeeded.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import type { Engine } from "../core/engine";
import { addressOf } from "../http/caller-address";
import { safeOriginOf } from "../http/own-hosts";
import type { HttpHandler } from "../http/server";
import { type Answer, type Ask, Fields } from "./ask";
import { errorText, IdentityError, type Language, languageOf, sentCode } from "./errors";
import type { Mail, Mailbox } from "./mailbox";
import type { Settings } from "./public-config";
import { findRoute, type Handlers, makeRoutes, pathParameter, type Route } from "./routes";
import type { AccessTokens } from "./tokens";

/** What a test lets the next requests of a path meet. */
export type Interception = {
  /**
   * The whole path without the query, such as "/v1/config"; it is compared exactly.
   */
  path: string;
  /**
   * Counted down with each request that it meets; at 0 the entry stays in the list but no longer
   * matches.
   */
  times: number;
  /** Without a status the connection just ends. */
  status?: number;
  /**
   * Sent as the code and as the message too; without it the body is empty.
   */
  code?: string;
  retryAfterSeconds?: number;
};

type Parts = { engine: Engine; tokens: AccessTokens; mailbox: Mailbox; settings: Settings };

/**
 * 1,048,576 bytes. A body of exactly this size still passes.
 */
const largestBody = 1024 * 1024;

/** Answers the identity operations over HTTP, in JSON both ways. */
export class IdentityHttp {
  /**
   * Kept by reference, and the settings are read anew for each request, so changed names count at
   * once.
   */
  readonly #parts: Parts;
  readonly #routes: Route[];
  interceptions: Interception[] = [];

  constructor(parts: Parts, ...handlers: Handlers[]) {
    this.#parts = parts;
    this.#routes = makeRoutes(...handlers);
  }

  readonly serve: HttpHandler = (request, response) => {
    // `request.url` holds only path and query; the host is there to make it parse and is never
    // used.
    const url = new URL(request.url ?? "/", "http://host");
    // With several plans for one path, the first that isn't used up goes first.
    const planned = this.interceptions.find(
      ({ path, times }) => times > 0 && path === url.pathname,
    );
    if (planned) {
      planned.times--;
      intercept(planned, response);
    } else {
      void this.#answer(request, response, url);
    }
  };

  async #answer(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    // Declared outside the `try` so that the `catch` can use its language. A failure before it is
    // set, such as a bad token or broken JSON, is answered in Russian.
    let ask: Ask | undefined;
    try {
      const route = findRoute(this.#routes, request.method ?? "", url.pathname);
      if (!route) throw new IdentityError("not_found");
      // The path is known but nothing answers it, which is told apart from a path that doesn't
      // exist.
      if (!route.handler) throw new IdentityError("not_implemented");
      ask = this.#read(request, url, route, await readBody(request));
      // An `IdentityError` that was returned goes this way too, so its transaction stays done.
      send(response, await route.handler(ask), ask.language);
    } catch (error) {
      if (response.destroyed) return; // the caller went away
      if (!(error instanceof IdentityError)) console.error(error);
      // The caller learns nothing of an unexpected error but `server_error`; the error itself goes
      // to the log.
      const known = error instanceof IdentityError ? error : new IdentityError("server_error");
      send(response, known, ask?.language ?? "ru");
    }
  }

  #read(request: IncomingMessage, url: URL, route: Route, body: Fields): Ask {
    const { engine, mailbox } = this.#parts;
    // Shared by `transact` and `send` below, and new for each request.
    const mails: Mail[] = [];
    const header = (name: string) => String(request.headers[name] ?? "");
    // Only operations marked `bearer` look at the token. For the others `me` and `sessionId` are
    // empty strings.
    const { userId = "", sessionId = "" } = route.operation.bearer
      ? this.#caller(header("authorization"))
      : {};
    return {
      me: userId,
      sessionId,
      language: this.#language(body, userId, header("accept-language")),
      body,
      query: url.searchParams,
      param: (name) => pathParameter(route, url.pathname, name),
      client: {
        deviceName: header("x-device-name"),
        userAgent: header("user-agent"),
        ip: addressOf(request),
      },
      deviceToken: header("x-device-token"),
      securityProof: header("x-security-proof"),
      securityToken: header("x-security-token"),
      origin: safeOriginOf(request, this.#parts.settings.names),
      // Mails go out after the work has returned, so a throw sends none. They do go out when the
      // work returns an error. Clearing the list in `finally` keeps mails of a failed transaction
      // from leaving with the next one.
      transact(work) {
        try {
          const result = engine.transact(work);
          for (const mail of mails) mailbox.deliver(mail, engine.clock.now());
          return result;
        } finally {
          mails.length = 0;
        }
      },
      look: (at) => engine.look(at),
      send: (mail) => mails.push(mail),
    };
  }

  #caller(authorization: string) {
    const { tokens } = this.#parts;
    // A missing header arrives as an empty string and is read like any other token.
    const caller = tokens.readToken(authorization.replace(/^Bearer /, ""));
    // A token can be readable and yet belong to a session that has ended, hence the second check.
    if (caller?.kind !== "user" || tokens.isRevoked(caller.sessionId)) {
      throw new IdentityError("invalid_token");
    }
    return caller;
  }

  #language(body: Fields, userId: string, ofBrowser: string): Language {
    const settings = userId ? this.#parts.engine.tables.settings.get(userId) : undefined;
    // In order of weight: what this request asks for, what the account has saved, what the browser
    // says. With "de", "en-GB" and "ru" the answer is "en", as "de" gives nothing.
    const wishes = [body.text("locale"), settings?.locale, ofBrowser];
    return wishes.map(languageOf).find((language) => language) ?? "ru";
  }
}

async function readBody(request: IncomingMessage): Promise<Fields> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    // Checked before the chunk is kept, so no more than the limit is ever collected.
    if (size > largestBody) throw new IdentityError("invalid_request");
    chunks.push(chunk);
  }
  // No body counts as no fields, so GET requests and bare POSTs need no special case.
  if (!size) return new Fields({});
  try {
    return new Fields(JSON.parse(Buffer.concat(chunks).toString()));
  } catch {
    throw new IdentityError("invalid_request");
  }
}

/**
 * An empty answer becomes 204, an error its own status, and anything else 200.
 */
function send(response: ServerResponse, answer: Answer, language: Language): void {
  response.setHeader("cache-control", "no-store");
  if (!answer) {
    response.writeHead(204).end();
    return;
  }
  const { status, body } =
    answer instanceof IdentityError ? failure(answer, language) : { status: 200, body: answer };
  // Compared with undefined so that a wait of 0 seconds is still sent.
  if (answer instanceof IdentityError && answer.retryAfterSeconds !== undefined) {
    response.setHeader("retry-after", answer.retryAfterSeconds);
  }
  response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(body));
}

function failure({ code, status, details }: IdentityError, language: Language) {
  const message = errorText(code, language);
  return { status, body: { error: { code: sentCode(code), message, details } } };
}

/**
 * Writes the answer by itself, so a test can use statuses and codes that the service doesn't know.
 */
function intercept({ status, code, retryAfterSeconds }: Interception, response: ServerResponse) {
  if (status === undefined) {
    response.destroy();
    return;
  }
  if (retryAfterSeconds !== undefined) response.setHeader("retry-after", retryAfterSeconds);
  const body = code ? JSON.stringify({ error: { code, message: code } }) : "";
  response.writeHead(status, { "content-type": "application/json" }).end(body);
}
