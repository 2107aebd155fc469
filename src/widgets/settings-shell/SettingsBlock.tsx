import { type ReactNode, useId } from "react";

type Props = {
  title: string;
  description?: string;
  /** Stands at the end of the heading. */
  control?: ReactNode;
  children: ReactNode;
};

/** A part of a settings page under its own heading. */
export function SettingsBlock({ title, description, control, children }: Props) {
  const id = useId();
  return (
    <section aria-labelledby={id}>
      <header className="mb-3 flex items-center justify-between gap-4">
        <div className="min-w-0">
          <h3 id={id} className="font-semibold text-sm">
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

/** The tinted ground of the controls in a block. */
export function SettingsPanel({ children }: { children: ReactNode }) {
  return <div className="rounded-2xl bg-tint-rest px-[16px]">{children}</div>;
}
