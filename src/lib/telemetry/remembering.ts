const longestKnown = 64;
const mostKnown = 500;

/**
 * The same work, done once for each short text: names of events and their members come again all the
 * time, each with every message that arrives.
 */
export function remembering<Result>(work: (text: string) => Result): (text: string) => Result {
  const known = new Map<string, Result>();
  return (text) => {
    if (text.length > longestKnown) return work(text);
    let result = known.get(text);
    if (result === undefined) {
      result = work(text);
      if (known.size >= mostKnown) known.clear();
      known.set(text, result);
    }
    return result;
  };
}
