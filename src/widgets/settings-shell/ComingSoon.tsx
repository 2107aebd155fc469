import type { ReactNode } from "react";

type ItemProps = {
  /** Without it the content is drawn as it is. */
  active?: boolean;
  label?: string;
  badge?: boolean;
  children: ReactNode;
};

/** Something that will be there one day. */
export function ComingSoonItem({ active = true, label, badge = true, children }: ItemProps) {
  if (!active) return children;
  return (
    <div data-slot="coming-soon-item" className="flex items-center gap-2 opacity-60">
      {children}
      {badge && <ComingSoonBadge label={label} />}
    </div>
  );
}

export function ComingSoonBadge({ label = "Soon" }: { label?: string }) {
  return (
    <span
      data-slot="coming-soon-badge"
      className="shrink-0 rounded-full bg-tint-pressed px-2 py-0.5 font-bold text-2xs uppercase tracking-wider"
    >
      {label}
    </span>
  );
}
