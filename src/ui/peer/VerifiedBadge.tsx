import { BadgeCheck } from "lucide-react";
import { cn } from "@/ui/cn";

type Props = { size?: "sm" | "md"; title?: string; className?: string };

/** The mark of verified people and chats; without a title it only decorates. */
export function VerifiedBadge({ size = "sm", title, className }: Props) {
  return (
    <BadgeCheck
      data-slot="verified-badge"
      {...(title ? { role: "img", "aria-label": title } : { "aria-hidden": true })}
      className={cn("shrink-0 text-primary-text", size === "sm" ? "size-3.5" : "size-4", className)}
    >
      {title && <title>{title}</title>}
    </BadgeCheck>
  );
}
