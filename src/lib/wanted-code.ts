type Load = <Code>(load: () => Promise<Code>) => Promise<Code>;

let loadBy: Load = (load) => load();

/** Loads code that somebody waits for. What becomes of it when it can't be had, the app decides. */
export const loadWantedCode: Load = (load) => loadBy(load);

export function setCodeLoader(loader: Load): void {
  loadBy = loader;
}
