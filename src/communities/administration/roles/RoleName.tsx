import type { CSSProperties } from "react";
import { roleColor } from "@/derived/chats/roles";

/** A role's name after its dot, both in its colour if it has one. */
export function RoleName({ role }: { role: { readonly name: string; readonly color: number } }) {
  const colour = roleColor(role.color);
  return (
    <span className="flex min-w-0 items-center gap-3 font-semibold text-sm">
      <span
        aria-hidden="true"
        style={{ backgroundColor: colour }}
        className="size-2.5 shrink-0 rounded-full bg-muted-foreground"
      />
      <span
        style={colour ? ({ "--c": colour } as CSSProperties) : undefined}
        className={colour ? "ink truncate" : "truncate"}
      >
        {role.name}
      </span>
    </span>
  );
}
