/** After a turn of the wheel the page still moves for a moment. */
export const momentumMs = 150;
const scrollKeys = ["ArrowUp", "ArrowDown", "PageUp", "PageDown", "Home", "End", " "];

/** Whether the user is moving a list: a finger lies on it, or it still runs on from the last push. */
export class UserScroll {
  #isHeld = false;
  #runsUntil = 0;

  get isRunning(): boolean {
    return this.#isHeld || performance.now() < this.#runsUntil;
  }

  /** `onMove` is called whenever the user moves the list, or lets it go, with the key that does so. */
  watch(container: HTMLElement, signal: AbortSignal, onMove: (key?: string) => void): void {
    const move = (key?: string) => {
      this.#runsUntil = performance.now() + momentumMs;
      onMove(key);
    };
    const drag = () => {
      this.#isHeld = true;
      move();
    };
    // A finger that only tapped moved nothing, though what it pressed may grow.
    const letGo = () => {
      if (!this.#isHeld) return;
      this.#isHeld = false;
      move();
    };
    const options = { passive: true, signal };
    container.addEventListener("wheel", () => move(), options);
    container.addEventListener("touchmove", drag, options);
    container.addEventListener("touchend", letGo, options);
    container.addEventListener("touchcancel", letGo, options);
    container.addEventListener(
      "pointerdown",
      ({ target }) => {
        // Nothing but the scroll bar lies in the container itself.
        if (target === container) move();
      },
      options,
    );
    container.addEventListener(
      "keydown",
      ({ key, target }) => {
        if (scrollKeys.includes(key) && target === container) move(key);
      },
      options,
    );
  }

  /** The list moved: momentum goes on for as long as it does. */
  goOn(): void {
    if (this.isRunning) this.#runsUntil = performance.now() + momentumMs;
  }

  /** What comes now isn't the user's doing any more. */
  end(): void {
    this.#runsUntil = 0;
  }
}
