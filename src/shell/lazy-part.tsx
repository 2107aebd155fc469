import { CloudOff } from "lucide-react";
import { type ComponentType, use, useEffect, useState } from "react";
import { toast } from "sonner";
import { translate, useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import { EmptyState } from "@/ui/controls/EmptyState";
import { loadPart, MissingPart } from "./stale-code";

type Load<Props> = () => Promise<ComponentType<Props>>;

/** Loads a component when it is first drawn; a try that failed can be forgotten for a new one. */
class PartLoader<Props> {
  readonly #load: Load<Props>;
  #loading: Promise<ComponentType<Props> | MissingPart> | undefined;
  #missing: MissingPart | undefined;

  constructor(load: Load<Props>) {
    this.#load = load;
  }

  get hasBegun(): boolean {
    return this.#loading !== undefined;
  }

  /** A hook: whoever draws the part waits in their `Suspense`. */
  use(): ComponentType<Props> | MissingPart {
    this.#loading ??= loadPart(this.#load).catch((error) => {
      if (!(error instanceof MissingPart)) throw error;
      this.#missing = error;
      return error;
    });
    return use(this.#loading);
  }

  forget(part: MissingPart): void {
    if (this.#missing !== part) return;
    this.#missing = undefined;
    this.#loading = undefined;
  }
}

/** A component whose code loads when it is first drawn. Where it can't be had, it says why. */
export function lazyPart<Props extends object>(load: Load<Props>): ComponentType<Props> {
  const loader = new PartLoader(load);
  return (props) => <LazyPart loader={loader} props={props} />;
}

type LoaderProps<Props> = { loader: PartLoader<Props>; props: Props };

function LazyPart<Props extends object>({ loader, props }: LoaderProps<Props>) {
  const [, drawAgain] = useState({});
  const Part = loader.use();
  if (!(Part instanceof MissingPart)) return <Part {...props} />;
  return <Missing loader={loader} part={Part} onRetry={() => drawAgain({})} />;
}

type MissingProps = {
  loader: { forget: (part: MissingPart) => void };
  part: MissingPart;
  onRetry: () => void;
};

function Missing({ loader, part, onRetry }: MissingProps) {
  const translate = useTranslate();
  // Whoever comes back finds no old failure but a new try.
  useEffect(() => () => loader.forget(part), [loader, part]);
  const retry = () => {
    loader.forget(part);
    onRetry();
  };
  return (
    <div role="alert" className="m-auto grid justify-items-center">
      <EmptyState icon={<CloudOff />} title={translate(part.text)} />
      <Button variant="secondary" onClick={retry}>
        {translate("common.actions.retry")}
      </Button>
    </div>
  );
}

type DialogProps = { open: boolean; onOpenChange?: (open: boolean) => void };

/** A dialog whose code loads when it first opens. Where it can't be had, it says why and closes. */
export function lazyDialog<Props extends DialogProps>(load: Load<Props>): ComponentType<Props> {
  const loader = new PartLoader(load);
  return (props) => (props.open || loader.hasBegun) && <LazyDialog loader={loader} props={props} />;
}

function LazyDialog<Props extends DialogProps>({ loader, props }: LoaderProps<Props>) {
  const Part = loader.use();
  const { onOpenChange } = props;
  useEffect(() => {
    if (!(Part instanceof MissingPart)) return;
    toast.error(translate(Part.text), { id: Part.text });
    loader.forget(Part);
    onOpenChange?.(false);
  }, [Part, loader, onOpenChange]);
  return Part instanceof MissingPart ? null : <Part {...props} />;
}
