/*
 * Finds a card by the "home-" id that Block in HubMasonry gives its outer element, scrolls to it
 * and lays a temporary ring over it.
 */
import { prefersStillness, smoothScroll } from "@/ui/stillness";
import type { HubBlockId } from "./signals";

const HOME_FLASH_DELAY_MS = 350;
const durationMs = 900;

/** Brings a card into view and draws a ring round it for a moment. */
export function flashHomeBlock(id: HubBlockId): void {
  const block = document.getElementById(`home-${id}`);
  // A card that isn't mounted is passed over silently.
  if (!block) return;
  block.scrollIntoView({ behavior: smoothScroll(), block: "center" });
  const ring = document.createElement("div");
  ring.ariaHidden = "true";
  ring.className =
    "pointer-events-none absolute inset-0 rounded-2xl opacity-0 inset-ring-2 inset-ring-accent";
  block.append(ring);
  // Counted from the call, the ring starts at 350 ms, is fully visible at 350 + 0.25 × 900 = 575
  // ms and is gone at 1250 ms. Its opacity-0 class hides it during the delay.
  const flash = ring.animate(
    [
      { opacity: 0, transform: prefersStillness() ? "none" : "scale(1.03)" },
      { opacity: 1, transform: "none", offset: 0.25 },
      { opacity: 0, transform: "none" },
    ],
    { delay: HOME_FLASH_DELAY_MS, duration: durationMs, easing: "ease-out" },
  );
  // A cancelled animation never fires finish, so both handlers are needed to get the ring out of
  // the card.
  flash.onfinish = flash.oncancel = () => ring.remove();
}
