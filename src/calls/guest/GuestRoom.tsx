/*
 * Opens the media room for a guest's place and draws the call around it. When the room
 * disconnects, the reason becomes an ending that the GuestCall is told, and its state then takes
 * this component off the page. The view's own leave button goes through call.leave() instead.
 */
import { useEffect } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { disconnectReasons } from "@/media/media-room";
import { ClientPeerWorld } from "@/shell/ClientPeerWorld";
import { fillSlots } from "@/shell/requests/slots";
import { ConnectingOverlay } from "../overlay/entry";
import { CallSessionWiring, openCallRoom } from "../room/entry";
import { CallObserver } from "../stats/entry";
import { CallView } from "../view/entry";
import type { GuestCall, GuestPlace } from "./guest-call";

type Props = { call: GuestCall; place: GuestPlace };

/** The call of a guest: its media room for as long as it is drawn, and the same view as in the app. */
export function GuestRoom({ call, place }: Props) {
  const translate = useTranslate();
  useEffect(fillSlots, []);
  const { callId, timelineId, livekitToken, livekitUrl } = place;
  // What openCallRoom returns serves as the cleanup, so another token or address ends the old room
  // before the next is opened.
  useEffect(
    () =>
      openCallRoom({ livekitToken, livekitUrl, mediaPolicy: null }, ({ reason }) => {
        // A disconnect from this side is no ending to report. With a duplicate identity the same
        // guest has come in elsewhere, which counts as having left here.
        const { clientInitiated, duplicateIdentity, participantRemoved } = disconnectReasons;
        if (reason === clientInitiated) return;
        if (reason === participantRemoved) call.outOfRoom("removed");
        else call.outOfRoom(reason === duplicateIdentity ? "left" : "lost");
      }),
    [call, livekitToken, livekitUrl],
  );
  const preview = useValue(call.preview);
  const chat = preview !== "invalid" && preview?.case === "call" ? preview.value.chat : undefined;
  // `||` and not `??`, so that an empty title gets the generic one too, as does a preview that
  // hasn't loaded.
  const title = chat?.title || translate("ulmera.calls.overlay.genericTitle");
  return (
    <ClientPeerWorld>
      <CallSessionWiring callId={callId} />
      <CallObserver callId={callId} />
      <main className="relative h-(--app-h) bg-background">
        <ConnectingOverlay roomName={title} isConnecting={false} />
        <CallView
          callId={callId}
          callTimelineId={timelineId}
          callChat={chat}
          title={title}
          onLeave={() => call.leave()}
        />
      </main>
    </ClientPeerWorld>
  );
}
