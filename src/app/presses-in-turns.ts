type Turn = { skipTransition(): void; readonly finished: Promise<unknown> };

/**
 * While one screen turns into the next, pictures of both lie over the page and take every press. Who
 * presses then means what they see: the turn ends at once, and the press goes to what is there.
 */
export function keepPressesInTurns(): void {
  addEventListener("click", async ({ target, clientX, clientY }) => {
    const { activeViewTransition: turn } = document as { activeViewTransition?: Turn | null };
    if (!turn || target !== document.documentElement) return;
    turn.skipTransition();
    await turn.finished;
    const pressed = document.elementFromPoint(clientX, clientY);
    if (pressed instanceof HTMLElement) pressed.click();
  });
}
