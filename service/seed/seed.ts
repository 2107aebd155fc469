/*
 * Tells the demo story for every seed but the empty one, then adds the large data if asked.
 */
import type { Seed } from "../options";
import { tellDemo } from "./demo";
import { storeLarge } from "./large";
import type { Ground } from "./world";

/** Fills a new directory. */
export async function plant(seed: Exclude<Seed, "empty">, ground: Ground): Promise<void> {
  await tellDemo(ground);
  if (seed === "large") storeLarge(ground.engine);
}
