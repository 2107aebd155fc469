/**
 * The one owner of the page's steps back. An overlay that Back should close gets a history entry
 * of its own with the same address; the entry's state lists the overlays open at that time.
 *
 * States: resting, or returning (a Back was asked for and its pop hasn't come yet). Whatever would
 * write to the history waits while returning, because the browser counts the step from wherever
 * the page is when it takes it. After each pop the stack decides anew: an entry whose top layer is
 * closed, or one above the route that the router wants, is left by one more Back.
 */
export type LayerStack = {
  /** Makes an overlay the top layer; `close` is called when Back leaves its entry. */
  open: (id: string, close: () => void, kind?: LayerKind) => void;
  /** The overlay closed by itself: its entry is left. */
  release: (id: string) => void;
  /** The user is led elsewhere and wants to see it: the dialogs on top close, down to what is none. */
  leadElsewhere: () => void;
  /** The listener is called before anything closes for that. Gives the function that ends it. */
  onLedElsewhere: (listener: () => void) => () => void;
  /** Goes back until the router's entry with this index shows, through the layers above it. */
  backTo: (routerIndex: number) => void;
  /** Runs at once, or when a running step back has arrived. The router pushes through this. */
  afterBack: (run: () => void) => void;
  /** Runs when what closes in this turn has left the history too, and the router knows. */
  afterClosing: (run: () => void) => void;
};

/**
 * What becomes of a layer when the user is led elsewhere: a dialog closes, an editor or a recorder keeps
 * what it has, with all that lies below. A place (a search, a selection) goes only with its address.
 */
export type LayerKind = "dialog" | "editor" | "place";

export type PageHistory = {
  address: () => string;
  /** The state object of the current entry. */
  state: () => unknown;
  /** Adds an entry with the same address. */
  push: (state: object) => void;
  /** Changes the state of the current entry. */
  replace: (state: object) => void;
  back: () => void;
  /** The listener is called after every move through the history. */
  onPop: (listener: () => void) => void;
};

type Layer = {
  close: () => void;
  kind: LayerKind;
  /** Opened while returning: its entry comes after the pop, which must not close it. */
  isWaiting: boolean;
  /** The router's entry that it lies over, and its address. */
  routerIndex?: number;
  address?: string;
};

const layersKey = "ulmera:layers";
/** A Back that finds no earlier entry brings no pop. */
const lostPopMs = 1000;

/** The layers of an entry, oldest first, and the index that the router gave it. */
function readEntry(state: unknown): { layers: readonly string[]; routerIndex?: number } {
  const { [layersKey]: layers, idx } = (state ?? {}) as Record<string, unknown>;
  return {
    layers: Array.isArray(layers) ? layers : [],
    routerIndex: typeof idx === "number" ? idx : undefined,
  };
}

export function createLayerStack(history: PageHistory): LayerStack {
  const registry = new Map<string, Layer>();
  const waiting: (() => void)[] = [];
  const elsewhereListeners = new Set<() => void>();
  let shown = readEntry(history.state());
  let wantedIndex = Number.POSITIVE_INFINITY;
  let isReturning = false;
  let lostPop: ReturnType<typeof setTimeout> | undefined;
  let isCheckPending = false;

  const withLayers = (layers: readonly string[]) => ({
    ...(history.state() as object | null),
    [layersKey]: layers,
  });

  /** The current entry. The router drops our list when it replaces an address: it is put back. */
  const currentEntry = () => {
    const entry = readEntry(history.state());
    const isReplaced =
      entry.layers.length === 0 &&
      entry.routerIndex !== undefined &&
      entry.routerIndex === shown.routerIndex;
    if (isReplaced && shown.layers.length > 0) history.replace(withLayers(shown.layers));
    else shown = entry;
    return shown;
  };

  const tellElsewhere = () => {
    for (const listener of [...elsewhereListeners]) listener();
  };

  const arrive = () => {
    clearTimeout(lostPop);
    isReturning = false;
  };

  const runWaiting = () => {
    while (!isReturning) {
      const run = waiting.shift();
      if (!run) return;
      run();
    }
  };

  const goBack = () => {
    isReturning = true;
    lostPop = setTimeout(() => {
      arrive();
      wantedIndex = Number.POSITIVE_INFINITY;
      runWaiting();
    }, lostPopMs);
    history.back();
  };

  const settle = () => {
    if (isReturning) return;
    const { layers, routerIndex } = currentEntry();
    const top = layers.at(-1);
    const isTopClosed = top !== undefined && !registry.has(top);
    if (isTopClosed || (routerIndex ?? 0) > wantedIndex) {
      goBack();
      return;
    }
    wantedIndex = Number.POSITIVE_INFINITY;
    runWaiting();
  };

  const afterBack = (run: () => void) => {
    waiting.push(run);
    runWaiting();
  };

  const enter = (id: string) => {
    const layer = registry.get(id);
    if (!layer) return;
    layer.isWaiting = false;
    const { layers, routerIndex } = currentEntry();
    layer.routerIndex = routerIndex;
    layer.address = history.address();
    if (layers.at(-1) === id) return;
    const below = layers.filter((other) => other !== id && registry.has(other));
    history.push(withLayers([...below, id]));
    shown = readEntry(history.state());
  };

  /** Not in this turn, so that an overlay that closes and reopens in it keeps its entry. */
  const settleLater = () => {
    if (isCheckPending) return;
    isCheckPending = true;
    setTimeout(() => {
      isCheckPending = false;
      settle();
    });
  };

  history.onPop(() => {
    const isOwnStep = isReturning;
    arrive();
    shown = readEntry(history.state());
    // A notification, a link or the user has put another address in the place of this one.
    const left = [...registry.values()].at(-1)?.address;
    const isNewAddress = history.state() === null && history.address() !== left;
    if (isNewAddress) tellElsewhere();
    const isFurtherOn = ({ routerIndex = 0 }: Layer) => (shown.routerIndex ?? 0) > routerIndex;
    for (const [id, layer] of [...registry].reverse()) {
      if (isNewAddress && layer.kind === "editor") break;
      // Beside a layer that leaves a part of the page free the user may have gone on to other places.
      if (layer.isWaiting || shown.layers.includes(id) || isFurtherOn(layer)) continue;
      registry.delete(id);
      layer.close();
    }
    // A user who goes back to an overlay finds it opened anew. A step of ours and one over its entry
    // would only be in the way of the next Back, and together with it leave the app.
    if (isOwnStep) settle();
    else settleLater();
  });

  return {
    open(id, close, kind = "place") {
      registry.set(id, { close, kind, isWaiting: true });
      // Not in this turn: what uncovers it may also lead the router back, which would close it again.
      setTimeout(() => afterBack(() => enter(id)));
    },
    release(id) {
      if (registry.delete(id)) settleLater();
    },
    leadElsewhere() {
      tellElsewhere();
      for (const { close, kind } of [...registry.values()].reverse()) {
        if (kind !== "dialog") return;
        close();
      }
    },
    onLedElsewhere(listener) {
      elsewhereListeners.add(listener);
      return () => elsewhereListeners.delete(listener);
    },
    backTo(routerIndex) {
      wantedIndex = Math.min(wantedIndex, routerIndex);
      settle();
    },
    afterBack,
    afterClosing(run) {
      // The router hears of a step back after this stack: in a task of its own `run` comes after both.
      waiting.push(() => setTimeout(run));
      settleLater();
    },
  };
}

/** The stack of this page; rules that are tested without one may import it. */
export const historyLayers = createLayerStack({
  address: () => window.location.href,
  state: () => globalThis.window?.history.state,
  push: (state) => window.history.pushState(state, ""),
  replace: (state) => window.history.replaceState(state, ""),
  back: () => window.history.back(),
  onPop: (listener) => globalThis.window?.addEventListener("popstate", listener),
});
