const widths = [
  ["42%", "78%"],
  ["24%", "60%"],
  ["54%", "90%"],
];

/** A list that is still loading: rows in the shape of the real ones. */
export function LoadingRows() {
  return (
    <div data-slot="loading-rows" aria-hidden="true">
      {widths.map(([name, text]) => (
        <div key={name} className="shimmer flex h-15 items-center gap-3 rounded-xl">
          <span className="size-11 shrink-0 rounded-full bg-tint-pressed" />
          <span className="grid flex-1 gap-2">
            <span className="h-2.5 rounded-full bg-tint-pressed" style={{ width: name }} />
            <span className="h-2.5 rounded-full bg-tint-pressed" style={{ width: text }} />
          </span>
        </div>
      ))}
    </div>
  );
}
