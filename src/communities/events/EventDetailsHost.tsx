import { useEffect, useRef } from "react";
import { ulmera } from "@/client/current-client";
import { useRow, useValue } from "@/lib/store/hooks";
import { useStillShown } from "@/ui/overlays/use-still-shown";
import { EventDetailsGate } from "./EventDetailsGate";
import { closeEventDetails, eventDetailsTarget } from "./event-details";

/** The event that the address names, wherever it was opened from. */
export function EventDetailsHost() {
  const target = useValue(eventDetailsTarget);
  const shown = useStillShown(target);
  return (
    <>
      {target && <CloseWhenGone key={target.eventId} eventId={target.eventId} />}
      {shown && (
        <EventDetailsGate
          eventId={shown.eventId}
          occurrence={shown.occurrence}
          open={target !== null}
          onOpenChange={(open) => open || closeEventDetails()}
          hasAddress
        />
      )}
    </>
  );
}

/** Somebody may delete the event while it is read. One that isn't there yet may still come. */
function CloseWhenGone({ eventId }: { eventId: string }) {
  const isThere = useRow(ulmera().stores.events, eventId) !== undefined;
  const wasThere = useRef(false);
  useEffect(() => {
    if (!isThere && wasThere.current) closeEventDetails();
    wasThere.current = isThere;
  }, [isThere]);
  return null;
}
