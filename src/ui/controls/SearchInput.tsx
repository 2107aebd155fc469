/*
 * Puts a search icon and a bare input into one rounded box. `className` styles the box; the other
 * props go to the input and can replace its defaults, such as `autoComplete`.
 */
import { Search } from "lucide-react";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { fieldText } from "./styles";

/** Searches what stands below it; quieter than the fields of a form. */
export function SearchInput({ className, ...props }: ComponentProps<"input">) {
  // The input hides its own outline, so the box shows the focus through `focus-within`.
  return (
    <div
      data-slot="search-input"
      className={cn(
        "flex h-10 in-data-sheet:h-11 w-full min-w-0 items-center gap-2.5 rounded-xl bg-tint-hover px-3 focus-within:inset-ring-1 focus-within:inset-ring-focus-border",
        className,
      )}
    >
      <Search aria-hidden="true" className="size-4 shrink-0 text-muted-foreground" />
      <input
        type="search"
        enterKeyHint="search"
        autoComplete="off"
        className={cn(
          "h-full min-w-0 flex-1 bg-transparent shadow-none! outline-hidden placeholder:text-muted-foreground [&::-webkit-search-cancel-button]:hidden",
          fieldText,
        )}
        {...props}
      />
    </div>
  );
}
