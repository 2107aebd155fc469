import { TableStore } from "@/lib/store/table-store";
import { OwnChanges } from "./own-changes";

/** A table whose rows the user changes ahead of the service. All other writes are its word. */
export class OwnedTable<Row> extends TableStore<Row> {
  readonly own = new OwnChanges<Row>({
    read: (key) => this.get(key),
    write: (key, row) => (row === undefined ? super.delKey(key) : super.setKey(key, row)),
  });

  override setKey(key: string, row: Row): void {
    this.own.hear(key, row);
  }

  override delKey(key: string): void {
    this.own.hear(key, undefined);
  }

  override clear(): void {
    super.clear();
    this.own.hearNothing();
  }
}
