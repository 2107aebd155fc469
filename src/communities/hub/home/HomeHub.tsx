import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { TodayPanel } from "./TodayPanel";

/** The first page of a company. */
export function HomeHub({ items }: { items: readonly AgendaItem[] }) {
  return (
    <div className="flex min-h-0 flex-1 justify-center px-2 pt-1">
      <TodayPanel items={items} className="w-full max-w-160" />
    </div>
  );
}
