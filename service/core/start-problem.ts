/** Why the service can't start, in a sentence for whoever starts it. */
export class StartProblem extends Error {
  override readonly name = "StartProblem";
}

/** What the system's own errors mean for somebody who has just typed a command. */
const sentences: Record<string, string> = {
  EADDRINUSE: "The port is taken. Choose another one with --port.",
  EADDRNOTAVAIL: "This machine doesn't have that address. Choose another one with --host.",
  ENOTFOUND: "This machine doesn't know that address. Choose another one with --host.",
  SQLITE_NOTADB: "The stored data is damaged. Choose another directory with --data.",
  SQLITE_CORRUPT: "The stored data is damaged. Choose another directory with --data.",
};

/** The sentence for an error; null for one that is a fault of the service. */
export function sentenceOf(error: unknown): string | null {
  if (error instanceof StartProblem) return error.message;
  const { code, syscall } = error as { code?: unknown; syscall?: unknown };
  // Files have the same code.
  if (code === "EACCES" && syscall === "listen") {
    return "The port may not be used. Choose another one with --port.";
  }
  return sentences[String(code)] ?? null;
}
