import { type ReactNode, useId } from "react";

type Props = {
  title: string;
  /** The title only sorts what stands below it. */
  isCaption?: boolean;
  description?: string;
  /** Stands at the end of the heading. */
  control?: ReactNode;
  children: ReactNode;
};

/** A part of a settings page under its own heading. */
export function SettingsBlock({ title, isCaption = false, description, control, children }: Props) {
  const id = useId();
  return (
    <section aria-labelledby={id}>
      {/* A wide control takes a line of its own beside a long text. */}
      <header className="mb-3 flex flex-wrap items-center gap-x-4 gap-y-2">
        <div className="min-w-0 flex-1 basis-40">
          <h3
            id={id}
            className={
              isCaption
                ? "font-bold text-muted-foreground text-xs uppercase tracking-wider"
                : "font-semibold text-sm"
            }
          >
            {title}
          </h3>
          {description && <p className="text-muted-foreground text-xs">{description}</p>}
        </div>
        {control}
      </header>
      {children}
    </section>
  );
}

const ground = "rounded-2xl bg-tint-rest";

/** The tinted ground of the controls in a block. */
export const SettingsPanel = ({ children }: { children: ReactNode }) => (
  <div className={`${ground} px-[16px]`}>{children}</div>
);

/** The lines run from edge to edge. A border would be lost on the tint. */
const groundOfRows = `${ground} divide-y divide-foreground/7 *:px-[16px]`;

/** The same for settings under one another. */
export const SettingsRows = ({ children }: { children: ReactNode }) => (
  <div className={groundOfRows}>{children}</div>
);

/** Where a name wouldn't fit beside what can be done about it, that stands below. */
const givesNamesRoom = "*:flex-wrap *:justify-end [&>*>.flex-1]:min-w-24";

/** The same for people, links and other things of one kind: each is a list item. */
export const SettingsList = ({ children }: { children: ReactNode }) => (
  <ul className={`${groundOfRows} ${givesNamesRoom}`}>{children}</ul>
);

type PageProps = Pick<Props, "title" | "description" | "control" | "children">;

/** A page about one thing: the header names it already, so only screen readers need the title. */
export const SettingsPageBody = ({ title, description, control, children }: PageProps) => (
  <div className="flex flex-col gap-3">
    <h3 className="sr-only">{title}</h3>
    {(description || control) && (
      <header className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
        <p className="min-w-0 flex-1 basis-40 text-balance text-muted-foreground text-xs">
          {description}
        </p>
        {control}
      </header>
    )}
    {children}
  </div>
);
