import type { ComponentType } from "react";
import { useValue } from "@/lib/store/hooks";
import { ValueStore } from "@/lib/store/value-store";

const parts = new ValueStore<readonly ComponentType[]>([]);

export const addAboveRoutes = (part: ComponentType): void => parts.set([...parts.get(), part]);

/** What rooms show over every page, also over one that failed. */
export const AboveRoutes = () =>
  useValue(parts).map((Part, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the list only grows at its end
    <Part key={index} />
  ));
