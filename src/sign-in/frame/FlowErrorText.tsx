import { cn } from "@/ui/cn";

type Props = {
  text: string | undefined;
  /** The next try runs: the line leaves its place free, so that the card doesn't jump. */
  isRetrying?: boolean;
};

/** Why the last try didn't work, in one line under the form. */
export function FlowErrorText({ text, isRetrying = false }: Props) {
  if (!text) return null;
  return (
    <p
      role="alert"
      className={cn(
        "text-balance text-center text-destructive-text text-sm",
        isRetrying && "invisible",
      )}
    >
      {text}
    </p>
  );
}
