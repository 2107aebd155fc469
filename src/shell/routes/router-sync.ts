import { CHAT_LIST_PATH, canonicalAppUrl, isPassed } from "./app-location";

/** The time in which whatever changes on the screen belongs to the step before. */
export const ROUTER_SYNC_COOLDOWN_MS = 400;

type Router = {
  /** The entry keeps which address lies below it: a reload forgets everything else. */
  navigate(url: string, options: { replace: boolean; below?: string }): void;
  back(): void;
};

type Screen = {
  /** The address of what the screen shows. */
  read(): string;
  /** Shows an address. */
  apply(url: string): Promise<void>;
  now(): number;
};

export type RouterSync = {
  /** The browser is at this address, at this place in its history, above what the entry kept. */
  onLocation(url: string, historyIndex: number, below?: string): void;
  /**
   * The browser left a layer, an entry of its own at the same place: below it stands the address from
   * before the layer, and what was written since is gone.
   */
  onUncovered(url: string): void;
  /** Something changed on the screen. */
  sync(): void;
  /** The user presses something: what changes now doesn't belong to the address that came before. */
  onPress(): void;
};

/**
 * Keeps the address and the screen alike. Addresses come from the browser (Back, a link, a reload)
 * and are applied to the screen; what changes on the screen is written into the address. The sync
 * tells its own navigations by a list of the addresses that it wrote and hasn't seen come back.
 */
export function createRouterSync(router: Router, screen: Screen): RouterSync {
  /** By index in the history: the address last seen or written there. */
  const entries = new Map<number, string>();
  let echoes: string[] = [];
  /** Where the page is, or will be when the echoes have come. */
  let current: string | null = null;
  let index = 0;
  let runningApplies = 0;
  /** What the screen shows while an address still has to be looked up. */
  let meanwhile: string | null = null;
  let cooldownEnd = 0;
  let isCoolingFromApply = false;

  const navigate = (url: string, replace: boolean) => {
    echoes.push(url);
    current = url;
    if (!replace) index++;
    entries.set(index, url);
    router.navigate(url, { replace, below: entries.get(index - 1) });
  };

  const apply = async (url: string) => {
    runningApplies++;
    const applied = screen.apply(url);
    meanwhile = screen.read();
    // What can't be shown isn't: the address then says what the screen shows instead.
    await applied.catch(() => {});
    runningApplies--;
    if (runningApplies === 0) meanwhile = null;
    cooldownEnd = screen.now() + ROUTER_SYNC_COOLDOWN_MS;
    isCoolingFromApply = true;
    sync();
  };

  const sync = () => {
    if (current === null) return;
    const url = screen.read();
    // The link stays in the address while it is looked up: a reload must not lose it.
    if (url === current || url === meanwhile) return;
    const isSameStep =
      runningApplies > 0 ||
      screen.now() < cooldownEnd ||
      canonicalAppUrl(url) === canonicalAppUrl(current);
    if (isSameStep) {
      navigate(url, true);
    } else if (index > 0 && entries.get(index - 1) === url) {
      echoes.push(url);
      current = url;
      index--;
      router.back();
    } else if (isPassed(current, url)) {
      // A new chat takes the place of the form that made it.
      navigate(url, true);
    } else {
      navigate(url, false);
      cooldownEnd = screen.now() + ROUTER_SYNC_COOLDOWN_MS;
      isCoolingFromApply = false;
    }
  };

  return {
    onLocation(url, historyIndex, below) {
      const echo = echoes.indexOf(url);
      if (echo >= 0) {
        echoes = echoes.slice(echo + 1);
        // While more are on their way, the page is already somewhere else.
        if (echoes.length > 0) return;
      }
      index = historyIndex;
      entries.set(index, url);
      if (below !== undefined && !entries.has(index - 1)) entries.set(index - 1, below);
      const isFirst = current === null;
      const isKnown = echo >= 0 || url === current;
      echoes = [];
      current = url;
      if (isKnown) return;
      if (isFirst && index === 0 && canonicalAppUrl(url) !== CHAT_LIST_PATH) {
        // Somebody who came by a link gets the chat list behind it.
        navigate(CHAT_LIST_PATH, true);
        navigate(url, false);
      }
      void apply(url);
    },
    onUncovered(url) {
      // Steps of ours that are on their way bring the right address.
      if (current !== null && url !== current && echoes.length === 0) navigate(current, true);
    },
    sync,
    onPress() {
      // Else a chat opened right after Back would take the place of the list, and Back leave the app.
      if (isCoolingFromApply) cooldownEnd = 0;
    },
  };
}
