let turn: ViewTransition | null = null;

/** The router begins the turns by itself, and only newer browsers tell of one that is under way. */
function watchTurns(): void {
  const begin = document.startViewTransition?.bind(document);
  if (!begin) return;
  document.startViewTransition = (update) => {
    const begun = begin(update);
    turn = begun;
    const end = () => {
      if (turn === begun) turn = null;
    };
    begun.finished.then(end, end);
    // One that comes to nothing, as on a busy machine, shows the next screen all the same.
    begun.ready.catch(() => {});
    return begun;
  };
}

/**
 * While one screen turns into the next, pictures of both lie over the page and take every press. Who
 * presses then means what they see: the turn ends at once, and the press goes to what is there.
 */
export function keepPressesInTurns(): void {
  watchTurns();
  addEventListener("click", async ({ target, clientX, clientY }) => {
    if (!turn || target !== document.documentElement) return;
    turn.skipTransition();
    await turn.finished;
    const pressed = document.elementFromPoint(clientX, clientY);
    if (pressed instanceof HTMLElement) pressed.click();
  });
}
