import type { CSSProperties } from "react";
import { roleColor } from "@/derived/chats/roles";
import { cn } from "@/ui/cn";

/** A role's colour, grey if it has none. */
export const RoleDot = ({ color, className }: { color: number; className?: string }) => (
  <span
    aria-hidden="true"
    style={{ backgroundColor: roleColor(color) }}
    className={cn("inline-block size-2.5 shrink-0 rounded-full bg-muted-foreground", className)}
  />
);

/** A role's name after its dot, both in its colour if it has one. */
export function RoleName({ role }: { role: { readonly name: string; readonly color: number } }) {
  const colour = roleColor(role.color);
  return (
    <span className="flex min-w-0 items-center gap-3 font-semibold text-sm">
      <RoleDot color={role.color} />
      <span
        style={colour ? ({ "--c": colour } as CSSProperties) : undefined}
        className={colour ? "ink truncate" : "truncate"}
      >
        {role.name}
      </span>
    </span>
  );
}
