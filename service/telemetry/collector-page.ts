/*
 * Renders the collected telemetry as a page of foldable entries. The records are read through
 * `list`, narrowed by kind, cut to the newest and turned into HTML one by one, with the details as
 * indented JSON.
 */
import { escapeHtml, serveOwnPage } from "../http/own-page";
import type { HttpHandler } from "../http/server";
import type { TelemetryRecord } from "./records";

const shown = 200;

/** Error reports bring their whole story as text. */
function readable(value: unknown): unknown {
  try {
    return typeof value === "string" ? JSON.parse(value) : value;
  } catch {
    // Text that isn't JSON makes the parser throw and is shown as it came.
    return value;
  }
}

function recordHtml(record: TelemetryRecord): string {
  const { kind, name, scope, resource, body, ...rest } = record;
  const details = JSON.stringify({ ...rest, body: readable(body) }, null, 2);
  // `||` rather than `??`, because a log without a name carries an empty string and should fall
  // through to its event name or body.
  const title = name || String(record.attributes["event.name"] ?? body ?? "");
  return `
    <details>
      <summary><b>${escapeHtml(title)}</b> <span>${kind} · ${escapeHtml(String(resource["service.name"]))} · ${escapeHtml(scope)}</span></summary>
      <pre>${escapeHtml(details)}</pre>
    </details>`;
}

/** Shows what pages and desktop apps have told, the newest first. `?kind=log` shows only such. */
export const serveCollected = (
  names: () => readonly string[],
  list: () => readonly TelemetryRecord[],
): HttpHandler =>
  serveOwnPage(names, (search) => {
    const wanted = search.get("kind");
    // The list begins with the oldest, so it is cut from the end before it is turned: of 250
    // records, those at 50 to 249 stay and 249 comes first.
    const records = list()
      .filter(({ kind }) => !wanted || kind === wanted)
      .slice(-shown)
      .reverse();
    return {
      title: "Telemetry",
      intro: "What the apps tell of themselves ends here. Reload the page for new records.",
      data: { records },
      entries: records.map(recordHtml),
    };
  });
