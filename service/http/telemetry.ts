import type { HttpHandler } from "./server";

/** Takes whatever pages record about themselves and keeps none of it. */
export const acceptTelemetry: HttpHandler = (request, response) => {
  request.resume();
  response.writeHead(200).end();
};
