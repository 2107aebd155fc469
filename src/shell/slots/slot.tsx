import type { ComponentType } from "react";
import { useValue } from "@/lib/store/hooks";
import { type Readable, type Unsubscribe, ValueStore } from "@/lib/store/value-store";
import { PartPlace } from "../lazy-part";

/**
 * A place in one screen for what another brings. `Slot` draws it, and draws nothing until somebody
 * fills it.
 */
export class SlotPlace<Props extends object> {
  readonly #filling = new ValueStore<ComponentType<Props> | null>(null);
  /** What stands there now. */
  readonly filling: Readable<ComponentType<Props> | null> = this.#filling;

  /** The last one to fill a slot is shown. Gives the function that empties it again. */
  fill(component: ComponentType<Props>): Unsubscribe {
    this.#filling.set(component);
    return () => {
      if (this.#filling.get() === component) this.#filling.set(null);
    };
  }
}

/** What a slot tells whoever fills it. */
export type SlotProps<Place> = Place extends SlotPlace<infer Props> ? Props : never;

/** Draws what fills a slot, with the props that it asks for: `<Slot of={composerSlot} target={target} />`. */
export function Slot<Props extends object>({ of, ...props }: { of: SlotPlace<Props> } & Props) {
  const Filling = useValue(of.filling);
  if (!Filling) return null;
  return (
    <PartPlace>
      {/* TypeScript doesn't know that all props but `of` are those that the filling asks for. */}
      <Filling {...(props as unknown as Props)} />
    </PartPlace>
  );
}
