import { cn } from "./cn";

/**
 * An address or a path in one line. It is cut before its last part, which alone tells it apart: where not
 * even a letter fits before that one, the rest wraps out of sight.
 */
export function PathText({ path, className }: { path: string; className?: string }) {
  const end = path.search(/[\\/][^\\/]*$/);
  const cut = Math.max(end, 0);
  return (
    <span
      title={path}
      className={cn(
        "flex h-[1lh] min-w-0 flex-row-reverse flex-wrap justify-end overflow-hidden whitespace-pre font-mono text-xs",
        className,
      )}
    >
      <span className="order-1 max-w-max grow basis-[2ch] truncate">{path.slice(0, cut)}</span>
      <span className="max-w-full truncate">{path.slice(cut)}</span>
    </span>
  );
}
