/**
 * Draws pulsing shapes where a panel's content will be: a head with icon and title, a large
 * picture with two lines under it, and four bars of differing width. It takes no props, keeps no
 * state and is hidden from screen readers.
 */
const bar = "rounded-full bg-tint-pressed";

/** The outline of a panel whose view is still loading. */
export const RightPanelSkeleton = () => (
  <div aria-hidden="true" className="flex animate-pulse flex-col gap-4 px-5">
    <div className="flex h-16 items-center gap-3">
      <span className={`size-5 ${bar}`} />
      <span className={`h-3 w-28 ${bar}`} />
    </div>
    <div className="flex flex-col items-center gap-3">
      <span className="size-24 rounded-[32%] bg-tint-pressed" />
      <span className={`mt-1 h-3.5 w-40 ${bar}`} />
      <span className={`h-2.5 w-24 ${bar}`} />
    </div>
    <div className="mt-3 flex flex-col gap-3">
      {["w-full", "w-5/6", "w-full", "w-2/3"].map((width, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they never change
        <span key={index} className={`h-9 rounded-xl bg-tint-rest ${width}`} />
      ))}
    </div>
  </div>
);
