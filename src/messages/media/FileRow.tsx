import type { ReactNode } from "react";

type Props = { icon: ReactNode; title: string; detail: string };

/** A file by its name: what can be done with it, and what it is. */
export const FileRow = ({ icon, title, detail }: Props) => (
  <>
    {icon}
    <span className="min-w-0 flex-1">
      <b className="block truncate font-semibold">{title}</b>
      <small className="block truncate text-xs tabular-nums opacity-(--meta-opacity)">
        {detail || " "}
      </small>
    </span>
  </>
);

/** As wide as the name needs, but on narrow screens no wider than a bubble there. */
export const fileRowStyles = "flex w-66 min-w-full max-w-full items-center gap-3 py-1 text-left";
