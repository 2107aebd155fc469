import type { WebPage } from "@proto/ulmera/v1/domain/media_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { Shelf } from "../../media/shelf";
import { decodePage, readPageFacts } from "./page-facts";
import type { Found, fetchFromWeb } from "./public-web";

/** What is shown of a page beside its address. */
export type PageCard = Partial<
  Pick<WebPage, "siteName" | "title" | "description" | "type" | "photoFileId">
>;

/** Finds out what the cards of linked pages show. */
export class WebPages {
  readonly #known = new Map<string, PageCard>();

  /** Pictures of pages are stored on the shelf. Without `fetchFrom` nothing is asked of the web. */
  constructor(
    readonly shelf: Pick<Shelf, "store">,
    readonly fetchFrom: typeof fetchFromWeb | null,
  ) {}

  /** Says what an address holds, in place of the web. */
  set(url: string, card: PageCard): void {
    this.#known.set(new URL(url).href, card);
  }

  async read(url: string, stopping: AbortSignal): Promise<PageCard> {
    const known = this.#known.get(url);
    if (known) return known;
    const found = await this.#fetch(url, stopping);
    if (!found) return {};
    if (found.type.startsWith("image/")) {
      return { type: "photo", photoFileId: await this.#store(found) };
    }
    if (!/^(text\/html|application\/xhtml\+xml)/.test(found.type)) return {};
    const { photo, ...facts } = readPageFacts(decodePage(found.bytes, found.type));
    const picture = photo && URL.canParse(photo, url) ? new URL(photo, url).href : null;
    const image = picture && (await this.#fetch(picture, stopping));
    return { ...facts, photoFileId: image ? await this.#store(image) : undefined };
  }

  async #fetch(url: string, stopping: AbortSignal): Promise<Found | null> {
    try {
      return (await this.fetchFrom?.(url, stopping)) ?? null;
    } catch {
      // Pages that are down, slow or out of bounds are common: their links have no card.
      return null;
    }
  }

  async #store({ bytes, type, isWhole }: Found): Promise<Uuid | undefined> {
    const mime = /^image\/(jpeg|png|webp|gif)/.exec(type)?.[0];
    if (!mime || !isWhole) return undefined;
    const file = await this.shelf.store("", bytes, { mime, fileName: "" });
    // One that can't be decoded has no smaller versions, and those are what the card shows.
    return file.variants.length > 0 ? file.id : undefined;
  }
}
