/*
 * Builds a card from a frame, padded content and a footer that react to one another through CSS
 * alone. Card publishes its size as a data attribute on a named group, and the other two read it
 * from there, so size is set once, on Card.
 */
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";

type Props = ComponentProps<"div"> & { size?: "default" | "sm" };

/** A raised block; a picture at its head or foot reaches its edges. */
export function Card({ size = "default", className, ...props }: Props) {
  // Padding here is vertical only; the sides are left to the children, which lets a direct img
  // span the full width.
  return (
    <div
      data-slot="card"
      data-size={size}
      className={cn(
        "group/card flex flex-col overflow-hidden rounded-2xl bg-card [--on:hsl(var(--card))] text-card-foreground text-sm inset-ring-1 inset-ring-foreground/8 has-[>img:first-child]:pt-0 has-[>img:last-child]:pb-0 has-data-[slot=card-footer]:pb-0",
        "[&>img:first-child]:rounded-t-2xl [&>img:last-child]:rounded-b-2xl",
        size === "sm" ? "gap-3 py-3" : "gap-4 py-4",
        className,
      )}
      {...props}
    />
  );
}

export function CardContent({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="card-content"
      className={cn("px-4 group-data-[size=sm]/card:px-3", className)}
      {...props}
    />
  );
}

export function CardFooter({ className, ...props }: ComponentProps<"div">) {
  // Card finds this slot name and drops its bottom padding, so the footer's tint reaches the lower
  // edge.
  return (
    <div
      data-slot="card-footer"
      className={cn(
        "flex items-center gap-2 border-border border-t bg-background/45 p-4 group-data-[size=sm]/card:p-3",
        className,
      )}
      {...props}
    />
  );
}
