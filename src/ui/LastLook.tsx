import { Component, createRef, type ReactNode } from "react";

type Props = {
  /** The id of what is shown here. */
  of: string;
  /** There is nothing left to draw it from. */
  isGone: boolean;
  children: ReactNode;
};

type State = { of: string; wasThere: boolean };

/** What React is about to take away, and how far each part of it was scrolled. */
type Look = { nodes: ChildNode[]; scrolled: [Element, ScrollToOptions][] };

const isOver = ({ isGone }: Props, { wasThere }: State) => isGone && wasThere;

function lookOf(box: Element): Look {
  const scrolled = [...box.querySelectorAll("*")]
    .filter(({ scrollTop, scrollLeft }) => scrollTop !== 0 || scrollLeft !== 0)
    .map((part): Look["scrolled"][number] => {
      return [part, { top: part.scrollTop, left: part.scrollLeft, behavior: "instant" }];
    });
  return { nodes: [...box.childNodes], scrolled };
}

/**
 * What is gone stays here as it looked last, until this goes too: a chat that somebody is put out of
 * slides away with its messages. A class, because no hook runs before the page is changed.
 */
export class LastLook extends Component<Props, State> {
  readonly #box = createRef<HTMLDivElement>();
  override state: State = { of: this.props.of, wasThere: false };

  static getDerivedStateFromProps({ of, isGone }: Props, last: State): State {
    return { of, wasThere: !isGone || (last.wasThere && last.of === of) };
  }

  override getSnapshotBeforeUpdate(props: Props, state: State): Look | null {
    const box = this.#box.current;
    const wasOver = isOver(props, state);
    if (!box || wasOver === isOver(this.props, this.state)) return null;
    if (!wasOver) return lookOf(box);
    box.replaceChildren();
    return null;
  }

  override componentDidUpdate(_props: Props, _state: State, look: Look | null) {
    if (!look) return;
    this.#box.current?.append(...look.nodes);
    for (const [part, place] of look.scrolled) part.scrollTo(place);
  }

  override render() {
    const isKept = isOver(this.props, this.state);
    return (
      <div
        ref={this.#box}
        inert={isKept}
        // What comes back to the page would fade in anew.
        className={isKept ? "contents **:animate-none! **:transition-none!" : "contents"}
      >
        {!isKept && this.props.children}
      </div>
    );
  }
}
