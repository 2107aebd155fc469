import { type PageFacts, readPageFacts } from "./page-facts";
import { fetchPublicPage } from "./public-web";

/** What the service finds out about linked pages. */
export class WebPages {
  readonly #known = new Map<string, PageFacts>();

  /** Without `fetches` nothing is asked of the web. */
  constructor(readonly fetches: boolean) {}

  /** Says what an address holds, in place of the web. */
  set(url: string, page: PageFacts): void {
    this.#known.set(new URL(url).href, page);
  }

  /** The page's own words about itself; null when there are none or it can't be had. */
  async read(url: string, stopping: AbortSignal): Promise<PageFacts | null> {
    const known = this.#known.get(url);
    if (known || !this.fetches) return known ?? null;
    try {
      const html = await fetchPublicPage(url, stopping);
      return html === null ? null : readPageFacts(html);
    } catch {
      // Pages that are down, slow or out of bounds are common; the link then has no card.
      return null;
    }
  }
}
