import { cn } from "./cn";

/** An address or a path in one line. It is cut before its last part, which alone tells it apart. */
export function PathText({ path, className }: { path: string; className?: string }) {
  const end = path.search(/[\\/][^\\/]*$/);
  const cut = Math.max(end, 0);
  return (
    <span title={path} className={cn("flex min-w-0 whitespace-pre font-mono text-xs", className)}>
      <span className="min-w-0 truncate">{path.slice(0, cut)}</span>
      <span className="max-w-full shrink-0 truncate">{path.slice(cut)}</span>
    </span>
  );
}
