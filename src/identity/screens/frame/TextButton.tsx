import { cn } from "@/ui/cn";
import { Button, type ButtonProps } from "@/ui/controls/Button";

/** A button that reads as a link; with `asChild` a link. */
export function TextButton({ className, ...props }: ButtonProps) {
  return (
    <Button
      variant="ghost"
      className={cn(
        "relative h-auto whitespace-normal rounded-sm p-0 text-left text-primary-text",
        "hover:bg-transparent hover:underline active:bg-transparent",
        // The finger gets more than the letters.
        "after:-inset-2 after:absolute",
        className,
      )}
      {...props}
    />
  );
}
