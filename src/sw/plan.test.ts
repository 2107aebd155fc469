/*
 * Checks where the worker answers a request from, by a table of addresses, for a page at the root
 * of its origin and one icon as the only kept file.
 */
import { expect, test } from "vitest";
import { answerFor } from "./plan";

test.each([
  ["/", "navigate", "page"],
  ["/join/secret?x=1", "navigate", "page"],
  ["/v1/dev/mailbox", "navigate", "network"],
  ["/__media/file.png", "navigate", "network"],
  ["/pwa-192x192.png?again", "no-cors", "kept"],
  ["/assets/Settings-x1.js", "cors", "code"],
  ["/assets/deep/x.js", "cors", "network"],
  ["/assets/ring.mp3", "cors", "network"],
  ["/v1/config", "cors", "network"],
  ["https://elsewhere.test/assets/x.js", "cors", "network"],
])("%s (%s) is answered from: %s", (path, mode, answer) => {
  const request = { method: "GET", mode, url: new URL(path, "https://ulmera.test").href };
  const isKept = (url: string) => url === "https://ulmera.test/pwa-192x192.png";
  expect(answerFor(request, "https://ulmera.test/", isKept)).toBe(answer);
  // The method is looked at first, so a POST goes to the network whatever its address.
  expect(answerFor({ ...request, method: "POST" }, "https://ulmera.test/", isKept)).toBe("network");
});
