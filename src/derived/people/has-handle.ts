import { clientAtom } from "@/client/current-client";
import { derived } from "@/lib/store/derived";
import { useValue } from "@/lib/store/hooks";
import { recordOf } from "@/text/records";

const hasHandle = derived(() => {
  const stores = clientAtom.get()?.stores;
  return Boolean(stores && recordOf(stores.users, stores.selfId.get())?.handle);
});

/** Whether the user has chosen a handle: until then nothing else is asked of them. */
export const useHasHandle = (): boolean => useValue(hasHandle);
