/*
 * Draws four bars 6 units apart, each delayed 0.13 s more than the last: index 3 sits at x 18 and
 * waits 0.39 s.
 */
import "./stream-bars.css";

const bars = [0, 1, 2, 3];

/** Sound that is streamed without a picture. */
export const StreamBarsIcon = () => (
  <svg width="24" height="24" viewBox="0 0 24 24" fill="currentColor" aria-hidden="true">
    {bars.map((index) => (
      <rect
        key={index}
        x={index * 6}
        width="3"
        height="24"
        className="stream-bar"
        style={{ animationDelay: `${index * 0.13}s`, transformBox: "fill-box" }}
      />
    ))}
  </svg>
);
