import { CloudOff } from "lucide-react";
import {
  type ComponentType,
  lazy,
  type ReactElement,
  type ReactNode,
  Suspense,
  useEffect,
} from "react";
import { toast } from "sonner";
import { translate, useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { type Readable, ValueStore } from "@/lib/store/value-store";
import { Button } from "@/ui/controls/Button";
import { EmptyState } from "@/ui/controls/EmptyState";
import { useOpenedOnce } from "@/ui/overlays/use-opened-once";
import { whenReachable } from "./reachable";
import { loadPart, loadStartPart, MissingPart, withTexts } from "./stale-code";
import { reloadNewest } from "./web-app/updates";

type Load<Props> = () => Promise<ComponentType<Props>>;

/** What stands in for a part that can't be had; `tryAgain` makes the next drawing load it anew. */
type StandIn<Props> = ComponentType<{ part: MissingPart; tryAgain: () => void; props: Props }>;

/** A component of its own file. */
export type LazyPart<Props> = ComponentType<Props> & {
  /** Brings the code before somebody comes to the part: it is then drawn at once. */
  load(): Promise<unknown>;
  /** Changes when the code has come. Whoever reads it outside of the `Suspense` shows it at once. */
  readonly arrival: Readable<unknown>;
};

type Loads<Props> = {
  /** Ahead of its use: nobody waits for it. */
  readonly ahead: Load<Props>;
  /** Somebody has come to it. */
  readonly wanted: Load<Props>;
};

class PartLoader<Props extends object> {
  readonly #loads: Loads<Props>;
  readonly #StandIn: StandIn<Props>;
  readonly part: ValueStore<ComponentType<Props>>;
  hasBegun = false;

  constructor(loads: Loads<Props>, StandIn: StandIn<Props>) {
    this.#loads = loads;
    this.#StandIn = StandIn;
    this.part = new ValueStore(this.#lazyPart());
  }

  readonly load = (): Promise<ComponentType<Props>> => this.#loadBy(this.#loads.ahead);

  /** The part itself takes the place of what waits: `PartPlace` tells why. */
  async #loadBy(load: Load<Props>): Promise<ComponentType<Props>> {
    const part = await load();
    this.hasBegun = true;
    this.part.set(part);
    return part;
  }

  #lazyPart(): ComponentType<Props> {
    return lazy(async () => {
      this.hasBegun = true;
      try {
        return { default: await this.#loadBy(this.#loads.wanted) };
      } catch (error) {
        if (error instanceof MissingPart) return { default: this.#standInFor(error) };
        throw error;
      }
    });
  }

  #standInFor(part: MissingPart): ComponentType<Props> {
    const StandIn = this.#StandIn;
    const failed = this.part.get();
    const tryAgain = () => {
      if (this.part.get() !== failed) return;
      this.hasBegun = false;
      this.part.set(this.#lazyPart());
    };
    return (props) => {
      useEffect(() => (part.remedy === "retry" ? whenReachable(tryAgain) : undefined), []);
      return <StandIn part={part} tryAgain={tryAgain} props={props} />;
    };
  }
}

/** A component whose code loads when it is first drawn, in a `PartPlace`. Where it can't be had, it says why. */
export function lazyPart<Props extends object>(load: Load<Props>): LazyPart<Props> {
  return partWith(laterLoads(load));
}

/**
 * The same for a part of the first screens. What a file with a `startPart` loads has its texts at the
 * start, so keep other parts out of it.
 */
export function startPart<Props extends object>(load: Load<Props>): LazyPart<Props> {
  return partWith({ ahead: load, wanted: () => loadStartPart(load) });
}

const laterLoads = <Props,>(load: Load<Props>): Loads<Props> => ({
  ahead: () => withTexts(load),
  wanted: () => loadPart(load),
});

function partWith<Props extends object>(loads: Loads<Props>): LazyPart<Props> {
  const loader = new PartLoader(loads, MissingHere);
  return Object.assign((props: Props) => <LoadedPart loader={loader} props={props} />, {
    load: loader.load,
    arrival: loader.part,
  });
}

type PlaceProps = {
  /** Stands there until the code has come. */
  fallback?: ReactNode;
  /** The part itself: it has to be seen from here. */
  children: ReactElement;
};

const nothingComes: Readable<unknown> = new ValueStore(null);

/**
 * Where a part stands, in place of a `Suspense`: what has waited in one React shows 300 ms late. Put an
 * element with a `key` inside of it, not around it: a deferred change then keeps what was there until
 * the next part is ready.
 */
export function PartPlace({ fallback, children }: PlaceProps) {
  const { arrival = nothingComes } = children.type as Partial<LazyPart<never>>;
  useValue(arrival);
  return <Suspense fallback={fallback}>{children}</Suspense>;
}

type DialogProps = { open: boolean; onOpenChange?: (open: boolean) => void };

/** A dialog whose code loads when it first opens. Where it can't be had, it says why and closes. */
export function lazyDialog<Props extends DialogProps>(load: Load<Props>): LazyPart<Props> {
  const loader = new PartLoader(laterLoads(load), MissingDialog);
  return Object.assign((props: Props) => <LoadedDialog loader={loader} props={props} />, {
    load: loader.load,
    arrival: loader.part,
  });
}

type LoadedPartProps<Props extends object> = { loader: PartLoader<Props>; props: Props };

function LoadedPart<Props extends object>({ loader, props }: LoadedPartProps<Props>) {
  const Part = useValue(loader.part);
  return <Part {...props} />;
}

/** Reads the part outside of the `Suspense`, as `PartPlace` does. */
function LoadedDialog<Props extends DialogProps>({ loader, props }: LoadedPartProps<Props>) {
  const Dialog = useValue(loader.part);
  // A dialog that closes goes away by itself; one that was never open needs no place.
  const wasOpened = useOpenedOnce(props.open);
  if (!props.open && !(wasOpened && loader.hasBegun)) return null;
  return (
    <Suspense>
      <Dialog {...props} />
    </Suspense>
  );
}

const reload = () => void reloadNewest({ isAskedFor: true });

function MissingHere({ part, tryAgain }: { part: MissingPart; tryAgain: () => void }) {
  const translate = useTranslate();
  // Whoever comes back finds no old failure but a new try.
  useEffect(() => tryAgain, [tryAgain]);
  return (
    <div role="alert" className="m-auto grid justify-items-center">
      <EmptyState icon={<CloudOff />} title={translate(part.text)} />
      {part.remedy && (
        <Button variant="secondary" onClick={part.remedy === "retry" ? tryAgain : reload}>
          {translate(part.remedy === "retry" ? "common.actions.retry" : "ulmera.app.reload")}
        </Button>
      )}
    </div>
  );
}

type MissingDialogProps = { part: MissingPart; tryAgain: () => void; props: DialogProps };

function MissingDialog({ part, tryAgain, props: { onOpenChange } }: MissingDialogProps) {
  useEffect(() => {
    const action = { label: translate("ulmera.app.reload"), onClick: reload };
    toast.error(translate(part.text), {
      id: part.text,
      action: part.remedy === "reload" ? action : undefined,
    });
    if (!onOpenChange) return;
    onOpenChange(false);
    tryAgain();
  }, [part, tryAgain, onOpenChange]);
  return null;
}
