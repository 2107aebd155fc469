import type { Plugin } from "vite";

const descriptor = /\bfileDesc\("([A-Za-z0-9+/=]+)"/;

/**
 * The generated schema describes itself in base64, in which compression finds no name twice. The same
 * bytes as plain text are a third smaller on the line; the page encodes them when it starts.
 */
export function compactSchema(): Plugin {
  return {
    name: "compact-schema",
    apply: "build",
    enforce: "pre",
    transform(code, id) {
      if (!/\/proto\/gen\/.*_pb\.ts$/.test(id)) return null;
      return code.replace(descriptor, (_, encoded: string) => {
        const bytes = Buffer.from(encoded, "base64").toString("latin1");
        return `fileDesc(/*@__PURE__*/ btoa(${JSON.stringify(bytes)})`;
      });
    },
  };
}
