import { useCallback, useEffect, useRef, useState } from "react";
import type { IamResult } from "@/identity/iam-error";

type Load<Row> = () => Promise<IamResult<{ data?: Row[] } | null>>;
type State<Row> = { rows?: readonly Row[]; error?: unknown };

/**
 * Rows that the service lists, asked for when the screen shows. Until new ones come the old ones stay.
 * `load` has to be the same function each time.
 */
export function useList<Row>(load: Load<Row>) {
  const [state, setState] = useState<State<Row>>({});
  const newest = useRef(0);
  const isShown = useRef(false);
  const reload = useCallback(async () => {
    // What was asked for may have signed the user out.
    if (!isShown.current) return;
    const number = ++newest.current;
    const { data, error } = await load().catch((failure: unknown) => ({
      data: null,
      error: failure,
    }));
    if (number !== newest.current) return;
    setState(error ? { error } : { rows: data?.data ?? [] });
  }, [load]);
  useEffect(() => {
    isShown.current = true;
    void reload();
    return () => {
      isShown.current = false;
      newest.current++;
    };
  }, [reload]);
  return { ...state, reload };
}
