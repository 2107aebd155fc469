import { Component, type ReactNode, type RefObject } from "react";
import type { ListPlace } from "./place";
import type { ShownItems } from "./use-shown-items";

type Props = {
  place: ListPlace;
  shown: ShownItems;
  rowsRef: RefObject<HTMLDivElement | null>;
  children: ReactNode;
};

/** How the list stood before its rows changed. */
type Before = { anchors: ReturnType<ListPlace["capture"]> | null; focusedRow?: Element };

/**
 * Holds the reader's place while rows come and go. A class, because no hook runs before the page is
 * changed.
 */
export class RowsFrame extends Component<Props> {
  override getSnapshotBeforeUpdate(before: Props): Before {
    const { place, shown } = this.props;
    // Once the list stands where it opens, the reader's rows must not move.
    const mayMove = shown.isOpened && shown !== before.shown;
    return {
      anchors: mayMove ? place.capture() : null,
      focusedRow: place.rows.find((row) => row.contains(document.activeElement)),
    };
  }

  override componentDidUpdate(_props: Props, _state: unknown, { anchors, focusedRow }: Before) {
    const { place } = this.props;
    if (anchors) place.restore(anchors);
    // The keyboard goes on in the list when the row that it was in isn't drawn any more.
    const isGone = focusedRow && !focusedRow.isConnected;
    if (isGone && document.activeElement === document.body) place.focus();
  }

  override render() {
    return <div ref={this.props.rowsRef}>{this.props.children}</div>;
  }
}
