import AxeBuilder from "@axe-core/playwright";
import { expect, type Page } from "@playwright/test";

/** Looks at a part of the page for people who use a screen reader, or need contrast. */
export async function expectNoBarriers(page: Page, part = "[aria-label='Ulmera']"): Promise<void> {
  // What still fades in has no contrast yet.
  const barriers = async () => {
    const { violations } = await new AxeBuilder({ page }).setLegacyMode().include(part).analyze();
    return violations.map(({ id, nodes }) => `${id}: ${nodes[0]?.html}`);
  };
  await expect.poll(barriers).toEqual([]);
}
