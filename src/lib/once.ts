/** The work runs at the first call; every later one only gets that run's result. */
export function once<Result>(work: () => Result): () => Result {
  let run: { result: Result } | undefined;
  return () => {
    run ??= { result: work() };
    return run.result;
  };
}
