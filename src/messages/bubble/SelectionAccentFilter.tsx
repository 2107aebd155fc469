/** Draws a line round selected bubbles, tail and all, and tints them. Stands once on the page. */
export const SelectionAccentFilter = () => (
  <svg width="0" height="0" className="absolute" aria-hidden="true">
    <title>selection accent filter</title>
    <filter id="msg-selected-accent" x="-20%" y="-20%" width="140%" height="140%">
      <feMorphology in="SourceAlpha" operator="dilate" radius="1.3" result="wide" />
      <feFlood className="sel-edge" />
      <feComposite in2="wide" operator="in" result="edge" />
      <feFlood className="sel-fill" />
      <feComposite in2="SourceAlpha" operator="in" result="tint" />
      <feMerge>
        <feMergeNode in="edge" />
        <feMergeNode in="SourceGraphic" />
        <feMergeNode in="tint" />
      </feMerge>
    </filter>
  </svg>
);
