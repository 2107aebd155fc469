import type { ReactNode } from "react";
import { cn } from "@/ui/cn";
import { Badge } from "@/ui/controls/Badge";
import { SettingsBlock, SettingsList } from "@/widgets/settings-shell/SettingsBlock";

type SectionProps = {
  title: string;
  description?: string;
  /** Stands at the right of the title. */
  action?: ReactNode;
  children: ReactNode;
};

/** One subject of the page, with a line above all but the first. */
export const SecuritySection = ({ action, ...block }: SectionProps) => (
  <div className="border-border not-first:border-t not-first:pt-7">
    <SettingsBlock control={action} {...block} />
  </div>
);

type RowsProps<Row> = {
  /** None while the list is on its way or can't be had. */
  rows: readonly Row[] | undefined;
  /** What is said then; nothing for an empty text. */
  missing: string;
  empty: string;
  children: (row: Row) => ReactNode;
};

/** Sessions, devices or events under one another, or a line that says why there are none. */
export function SecurityRows<Row>({ rows, missing, empty, children }: RowsProps<Row>) {
  if (!rows) return missing && <QuietLine>{missing}</QuietLine>;
  if (rows.length === 0) return <QuietLine>{empty}</QuietLine>;
  return <SettingsList>{rows.map(children)}</SettingsList>;
}

type RowProps = {
  icon: ReactNode;
  name: string;
  badges?: ReactNode;
  /** Quiet lines below the name. */
  lines: ReactNode;
  /** What can be done about it. */
  actions?: ReactNode;
};

export const SecurityRow = ({ icon, name, badges, lines, actions }: RowProps) => (
  <li className="flex flex-wrap items-center gap-x-3 gap-y-1 py-3">
    {icon}
    <div className="min-w-0 flex-1 basis-40 text-muted-foreground text-xs">
      <p className="flex flex-wrap items-center gap-x-1.5 gap-y-1 text-foreground">
        <span className="wrap-anywhere font-semibold text-sm">{name}</span>
        {badges}
      </p>
      {lines}
    </div>
    {actions && (
      // The letters of a button without a ground end where the panel's content does.
      <div className="ml-auto flex flex-wrap items-center justify-end gap-1 has-[>[data-variant=ghost]:last-child]:-mr-3">
        {actions}
      </div>
    )}
  </li>
);

const tones = {
  own: "bg-primary-soft text-primary-soft-foreground",
  good: "bg-success-soft text-success-text",
  quiet: "",
};

/** A word about a session or a device. */
export const Tag = ({ tone, children }: { tone: keyof typeof tones; children: ReactNode }) => (
  <Badge variant="quiet" className={cn("font-semibold", tones[tone])}>
    {children}
  </Badge>
);

/** Stands where there is nothing to show. */
export const QuietLine = ({ children }: { children: ReactNode }) => (
  <p className="text-muted-foreground text-sm">{children}</p>
);

export function ErrorLine({ text }: { text: string }) {
  if (!text) return null;
  return (
    <p role="alert" className="mt-2 text-destructive-text text-sm in-[form]:mt-0">
      {text}
    </p>
  );
}

/** Tells that something worked, until the next try. */
export const SuccessLine = ({ children }: { children: ReactNode }) => (
  <p role="status" className="text-sm text-success-text">
    {children}
  </p>
);
