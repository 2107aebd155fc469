import { parseJson } from "@/lib/parse-json";
import type { ApiOperation } from "./api-paths";
import { type IamAnswer, type OperationInput, operationBody, operationUrl } from "./operation";

export type IamRequest = {
  method: string;
  url: string;
  headers: Headers;
  body?: string;
  /** Wants the access token of the session. */
  bearer?: boolean;
};
export type SendRequest = (request: IamRequest) => Promise<Response>;

/** A line that is gone says nothing: a request without an answer by then has failed. */
export const requestPatienceMs = 20_000;

export const sendRequest: SendRequest = ({ url, method, headers, body }) =>
  fetch(url, { method, headers, body, signal: AbortSignal.timeout(requestPatienceMs) });

/** Sends the operations of the table. It fails with an exception only when no answer arrives. */
export class IamHttpClient {
  constructor(
    readonly baseUrl: string,
    private readonly send: SendRequest = sendRequest,
  ) {}

  async ask(
    operation: ApiOperation,
    input: OperationInput | undefined,
    headers: Record<string, string>,
  ): Promise<IamAnswer> {
    const body = operationBody(operation, input);
    const request: IamRequest = {
      method: operation.method,
      url: operationUrl(this.baseUrl, operation, input),
      headers: new Headers(headers),
      body,
      bearer: operation.bearer,
    };
    if (body !== undefined) request.headers.set("Content-Type", "application/json");
    const response = await this.send(request);
    return {
      ok: response.ok,
      status: response.status,
      headers: response.headers,
      // Nothing where the answer is empty, or the page of a proxy.
      body: parseJson(await response.text()),
    };
  }
}
