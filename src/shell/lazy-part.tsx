import { CloudOff } from "lucide-react";
import { type ComponentType, lazy, Suspense, useEffect } from "react";
import { toast } from "sonner";
import { translate, useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { ValueStore } from "@/lib/store/value-store";
import { Button } from "@/ui/controls/Button";
import { EmptyState } from "@/ui/controls/EmptyState";
import { loadPart, MissingPart } from "./stale-code";

type Load<Props> = () => Promise<ComponentType<Props>>;

/** What stands in for a part that can't be had; `tryAgain` makes the next drawing load it anew. */
type StandIn<Props> = ComponentType<{ part: MissingPart; tryAgain: () => void; props: Props }>;

class PartLoader<Props extends object> {
  readonly #load: Load<Props>;
  readonly #StandIn: StandIn<Props>;
  readonly part: ValueStore<ComponentType<Props>>;
  hasBegun = false;

  constructor(load: Load<Props>, StandIn: StandIn<Props>) {
    this.#load = load;
    this.#StandIn = StandIn;
    this.part = new ValueStore(this.#lazyPart());
  }

  #lazyPart(): ComponentType<Props> {
    return lazy(async () => {
      this.hasBegun = true;
      try {
        const part = await loadPart(this.#load);
        this.part.set(part);
        return { default: part };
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
    return (props) => <StandIn part={part} tryAgain={tryAgain} props={props} />;
  }
}

/** A component whose code loads when it is first drawn. Where it can't be had, it says why. */
export function lazyPart<Props extends object>(load: Load<Props>): ComponentType<Props> {
  const loader = new PartLoader(load, MissingHere);
  return (props) => <LoadedPart loader={loader} props={props} />;
}

type DialogProps = { open: boolean; onOpenChange?: (open: boolean) => void };

/** A dialog whose code loads when it first opens. Where it can't be had, it says why and closes. */
export function lazyDialog<Props extends DialogProps>(load: Load<Props>): ComponentType<Props> {
  const loader = new PartLoader(load, MissingDialog);
  return (props) => <LoadedDialog loader={loader} props={props} />;
}

type LoadedPartProps<Props extends object> = { loader: PartLoader<Props>; props: Props };

function LoadedPart<Props extends object>({ loader, props }: LoadedPartProps<Props>) {
  const Part = useValue(loader.part);
  return <Part {...props} />;
}

/** Reads the part outside of the `Suspense`: what waited in there React shows 300 ms late. */
function LoadedDialog<Props extends DialogProps>({ loader, props }: LoadedPartProps<Props>) {
  const Dialog = useValue(loader.part);
  if (!props.open && !loader.hasBegun) return null;
  return (
    <Suspense>
      <Dialog {...props} />
    </Suspense>
  );
}

function MissingHere({ part, tryAgain }: { part: MissingPart; tryAgain: () => void }) {
  const translate = useTranslate();
  // Whoever comes back finds no old failure but a new try.
  useEffect(() => tryAgain, [tryAgain]);
  return (
    <div role="alert" className="m-auto grid justify-items-center">
      <EmptyState icon={<CloudOff />} title={translate(part.text)} />
      <Button variant="secondary" onClick={tryAgain}>
        {translate("common.actions.retry")}
      </Button>
    </div>
  );
}

type MissingDialogProps = { part: MissingPart; tryAgain: () => void; props: DialogProps };

function MissingDialog({ part, tryAgain, props: { onOpenChange } }: MissingDialogProps) {
  useEffect(() => {
    toast.error(translate(part.text), { id: part.text });
    if (onOpenChange) {
      onOpenChange(false);
      tryAgain();
      return;
    }
    // Nobody can close it and ask for it again.
    addEventListener("online", tryAgain);
    return () => removeEventListener("online", tryAgain);
  }, [part, tryAgain, onOpenChange]);
  return null;
}
