/*
 * Decides whether a news post suits a client by two tests that must both pass: the platform list,
 * then the minimum version. An empty platform list admits every platform.
 */
import { ClientPlatform, type NewsPost } from "@proto/ulmera/v1/domain/news_pb";

/** The client that shows the news. */
export type NewsContext = { platform: ClientPlatform; appVersion: string };

/** Whether a post is meant for this client. */
export function newsVisibleFor(
  { platforms, minVersion }: Pick<NewsPost, "platforms" | "minVersion">,
  { platform, appVersion }: NewsContext,
): boolean {
  if (platforms.length > 0) {
    // An unspecified platform is refused by any non-empty list, even one that contains it.
    if (platform === ClientPlatform.UNSPECIFIED || !platforms.includes(platform)) return false;
  }
  if (minVersion === "") return true;
  return appVersion !== "" && isVersionAtLeast(appVersion, minVersion);
}

function isVersionAtLeast(version: string, least: string): boolean {
  const [own, asked] = [parseVersionTriple(version), parseVersionTriple(least)];
  // The first differing place decides: 2.10.0 against 2.9.5 differs at place 1, and 10 > 9 passes.
  const place = own.findIndex((part, index) => part !== asked[index]);
  return place < 0 || (own[place] as number) > (asked[place] as number);
}

/** "v2.10" is 2, 10, 0 and "2.3.4-beta" is 2, 3, 4. */
function parseVersionTriple(text: string): number[] {
  const parts = text.trim().replace(/^v/, "").split(".");
  // Suffixes are dropped, so "2.3.4-beta" satisfies a minimum of "2.3.4".
  return [0, 1, 2].map((place) => Number(/^\d+/.exec(parts[place]?.trim() ?? "")?.[0] ?? 0));
}
