import { SmallCall } from "@/calls/small/entry";

/** A small call above the footer of the list, or in a window: its own buttons say where. */
export default function Small() {
  return (
    <div className="flex h-(--app-h) items-end p-2">
      <div className="floating-island w-91 overflow-hidden rounded-2xl">
        <div id="sidebar-call-dock" />
        <p className="p-4">…</p>
      </div>
      <SmallCall
        title="Lantern launch"
        onLeave={() => globalThis.madeUpCall.call.room.disconnect()}
      />
    </div>
  );
}
