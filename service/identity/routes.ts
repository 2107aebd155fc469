import { type ApiOperation, iamApi } from "@/identity/api-paths";
import type { Handler } from "./ask";

type Api = typeof iamApi;
/** What answers the operations of the table. Those without a handler aren't available yet. */
export type Handlers = {
  [Group in keyof Api]?: { [Name in keyof Api[Group]]?: Handler };
};

export type Route = { operation: ApiOperation; parts: string[]; handler?: Handler };

export function makeRoutes(...rooms: Handlers[]): Route[] {
  const routes = Object.entries(iamApi).flatMap(([group, operations]) =>
    Object.entries<ApiOperation>(operations).map(([name, operation]): Route => {
      const found = rooms.map((room) => room[group as keyof Api] as Record<string, Handler>);
      const handler = found.find((handlers) => handlers?.[name])?.[name];
      return { operation, parts: operation.path.split("/"), handler };
    }),
  );
  // Two operations may share a path: the one that can answer comes first.
  return routes.sort((a, b) => Number(!a.handler) - Number(!b.handler));
}

const isParameter = (part: string) => part.startsWith("{");

export function findRoute(routes: Route[], method: string, path: string): Route | undefined {
  const given = path.split("/");
  return routes.find(
    ({ operation, parts }) =>
      operation.method === method &&
      parts.length === given.length &&
      parts.every((part, index) => isParameter(part) || part === given[index]),
  );
}

/** What the path says for `{name}`. */
export function pathParameter({ parts }: Route, path: string, name: string): string {
  try {
    return decodeURIComponent(path.split("/")[parts.indexOf(`{${name}}`)] ?? "");
  } catch {
    return ""; // not encoded as it should be: names nothing
  }
}
