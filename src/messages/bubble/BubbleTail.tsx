/** The tip of the last bubble of a run, on the side of who wrote it. */
export const BubbleTail = () => (
  <svg aria-hidden="true" className="bubble-tail" width="11" height="20" viewBox="0 0 11 20">
    <path d="M11 0v20H1.2C-.1 20-.4 18.6.7 18 6.8 14.6 10.6 9 11 0Z" />
  </svg>
);
