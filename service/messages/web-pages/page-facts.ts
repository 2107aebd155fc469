import type { WebPage } from "@proto/ulmera/v1/domain/media_pb";
import { shortened } from "../../core/shortened";

/** What a page says about itself; `photo` is an address. */
export type PageFacts = Pick<WebPage, "siteName" | "title" | "description" | "type"> & {
  photo: string;
};

const named: Record<string, string> = {
  amp: "&",
  lt: "<",
  gt: ">",
  quot: '"',
  apos: "'",
  nbsp: " ",
  ndash: "–",
  mdash: "—",
  hellip: "…",
  laquo: "«",
  raquo: "»",
  ldquo: "“",
  rdquo: "”",
  lsquo: "‘",
  rsquo: "’",
  middot: "·",
  bull: "•",
  copy: "©",
};

function characterOf(whole: string, name: string): string {
  if (!name.startsWith("#")) return named[name.toLowerCase()] ?? whole;
  const code = Number(name.replace(/^#x/i, "0x").replace(/^#/, ""));
  return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : whole;
}

/** Text as a reader sees it: entities are characters, and white space is one blank. */
const plain = (html: string, longest: number): string =>
  shortened(
    html
      .replace(/&(#x[\da-f]{1,6}|#\d{1,7}|\w{2,10});/gi, characterOf)
      .replace(/\s+/g, " ")
      .trim(),
    longest,
  );

/** The attributes of one tag. */
function attributesOf(tag: string): Map<string, string> {
  const found = tag.matchAll(/\s([\w:-]+)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"']+))/g);
  return new Map(
    Array.from(found, ([, name = "", ...values]) => [name.toLowerCase(), values.join("")]),
  );
}

/**
 * Reads what a page's head says to those who show a card of it. The patterns stop at the next "<": a
 * hostile page can't make them look through it again and again.
 */
export function readPageFacts(html: string): PageFacts {
  const facts = new Map<string, string>();
  for (const [tag] of html.matchAll(/<meta\s[^<>]{1,4000}>/gi)) {
    const attributes = attributesOf(tag);
    const name = (attributes.get("property") ?? attributes.get("name") ?? "").toLowerCase();
    const content = attributes.get("content");
    if (name && content && !facts.has(name)) facts.set(name, content);
  }
  const title = facts.get("og:title") ?? /<title[^<>]*>([^<]*)</i.exec(html)?.[1] ?? "";
  return {
    title: plain(title, 300),
    description: plain(facts.get("og:description") ?? facts.get("description") ?? "", 500),
    siteName: plain(facts.get("og:site_name") ?? "", 100),
    // "video.movie" and the like are videos too.
    type: plain(facts.get("og:type") ?? "", 50).replace(/\..*/, ""),
    photo: plain(facts.get("og:image") ?? "", 2000),
  };
}

/** The text of a page in whatever charset it says it is. */
export function decodePage(bytes: Buffer, type: string): string {
  const start = `${type} ${bytes.toString("latin1", 0, 2048)}`;
  const charset = /charset=["']?([\w-]+)/i.exec(start)?.[1] ?? "utf-8";
  try {
    return new TextDecoder(charset).decode(bytes);
  } catch {
    // A charset that nobody knows.
    return bytes.toString("utf8");
  }
}
