import { Component, type ReactNode, type RefObject } from "react";
import type { ListPlace } from "./place";

type Props = {
  place: ListPlace;
  /** The list stands where it opens: from now on the reader's rows must not move. */
  isOpened: boolean;
  rowsRef: RefObject<HTMLDivElement | null>;
  children: ReactNode;
};

/** How the list stood before its rows changed. */
type Before = { anchors: ReturnType<ListPlace["capture"]> | null; hadFocus: boolean };

/**
 * Holds the reader's place while rows come and go. A class, because no hook runs before the page is
 * changed.
 */
export class RowsFrame extends Component<Props> {
  override getSnapshotBeforeUpdate(): Before {
    const { place, isOpened, rowsRef } = this.props;
    return {
      anchors: isOpened ? place.capture() : null,
      hadFocus: rowsRef.current?.contains(document.activeElement) ?? false,
    };
  }

  override componentDidUpdate(_props: Props, _state: unknown, { anchors, hadFocus }: Before) {
    const { place } = this.props;
    if (anchors) place.restore(anchors);
    // The keyboard goes on in the list when the row that it was in isn't drawn any more.
    if (hadFocus && document.activeElement === document.body) place.focus();
  }

  override render() {
    return <div ref={this.props.rowsRef}>{this.props.children}</div>;
  }
}
