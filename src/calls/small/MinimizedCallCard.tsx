/*
 * Draws a running call as a small card inside an element that the caller hands over, by a portal.
 * The id of that element decides whether the card counts as docked, and with it the shape, what a
 * press on the card does and which mode the first button switches to. The room's participants and
 * speakers go through featuredParticipants, which picks the person that fills the card and the
 * names in the chips below. The mode, the session and the room live in shared stores, while
 * maximizing and leaving are left to the callbacks.
 */
import {
  AudioLines,
  Maximize2,
  Mic,
  MicOff,
  PanelLeft,
  PhoneCall,
  PhoneOff,
  PictureInPicture2,
  Users,
  Video,
  VideoOff,
  Volume2,
} from "lucide-react";
import type { ReactNode } from "react";
import { createPortal } from "react-dom";
import {
  activeCallSessionStore,
  CallMinimizedMode,
  setCallMinimizedMode,
} from "@/derived/calls/call-session";
import { useCallCapabilities } from "@/derived/calls/capabilities";
import { useTranslate } from "@/i18n/i18n";
import { isSameRecord } from "@/lib/same";
import { useDerived, useValue } from "@/lib/store/hooks";
import {
  isSending,
  type LocalMediaParticipant,
  type MediaParticipant,
  type MediaRoom,
} from "@/media/media-room";
import { useIsSending, useMediaRoom } from "@/media/use-media-room";
import { cn } from "@/ui/cn";
import { IconButton, type IconButtonProps } from "@/ui/controls/IconButton";
import { DisplayName } from "@/ui/peer/DisplayName";
import { toggleMic } from "@/widgets/calls/call-mic";
import { ParticipantTile, usePerson } from "../tiles/entry";
import { featuredParticipants } from "./featured";

/** The element in the footer of the list of chats that keeps a place for a call. */
export const dockId = "sidebar-call-dock";

/**
 * What the outer and the inner component both take. The container isn't among it: Card is only
 * told whether it is docked.
 */
type CardProps = {
  title: string;
  onMaximize: () => void;
  onLeave: () => void;
};

type Props = CardProps & {
  /** What the card is drawn into: the place above the footer of the list, or a floating window. */
  container: HTMLElement | null;
};

/** A call that was made small: one person of it, and the controls that are needed most. */
export function MinimizedCallCard({ container, ...props }: Props) {
  const room = useMediaRoom();
  // The container is null until the floating window has mounted its content element, or while no
  // dock is found. Card is a component of its own so that its hooks run only when there is a room.
  if (!container || !room) return null;
  // Read from the element and not from the minimized mode, so the layout fits the place the card
  // is really in. An element with another id counts as floating.
  const isDocked = container.id === dockId;
  return createPortal(<Card room={room} isDocked={isDocked} {...props} />, container);
}

/**
 * The strips at the top and bottom lie over the picture and let presses through to it. Whatever in
 * them is to be pressed has to turn pointer events on again, as GlassButton does.
 */
const edge = "pointer-events-none absolute inset-x-2 flex items-center justify-between gap-2";
const group = "flex min-w-0 items-center gap-1";
const glass = "bg-overlay/60 backdrop-blur-md";

function Card({
  room,
  isDocked,
  title,
  onMaximize,
  onLeave,
}: CardProps & { room: MediaRoom; isDocked: boolean }) {
  const translate = useTranslate();
  // featuredParticipants builds a new object at each run, so the results are compared with
  // isSameRecord and not by identity. With nobody in the room main is undefined, and the card
  // shows its controls alone. A streamer who is also the speaker is left out, so no name stands
  // there twice.
  const { main, speaker, streamer } = useDerived(
    () => featuredParticipants(room.participants.get(), room.speakers.get()),
    [room],
    isSameRecord,
  );
  // Docked, a click that nothing inside stops brings the call back. In a floating window a press
  // may be the start of a drag, so the section has no click handler there, and the maximize button
  // and the tile are left for it.
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: one of its buttons does the same
    <section
      aria-label={title}
      onClick={isDocked ? onMaximize : undefined}
      className={cn(
        "relative w-full overflow-hidden bg-tile text-overlay-foreground",
        isDocked ? "aspect-video cursor-pointer" : "h-full",
      )}
    >
      {main && (
        <div className="absolute inset-0 text-foreground">
          <ParticipantTile participant={main} onToggleMaximize={onMaximize} bare />
        </div>
      )}
      <div className={cn(edge, "top-2")}>
        <span className={cn(glass, "flex h-7 min-w-0 items-center gap-1.5 rounded-md pr-2.5 pl-2")}>
          <PhoneCall aria-hidden="true" className="size-3.5 shrink-0 stroke-2" />
          <b className="truncate font-semibold text-[0.8125rem]">{title}</b>
        </span>
        <span className={cn(group, "shrink-0")}>
          <GlassButton
            icon={isDocked ? <PictureInPicture2 /> : <PanelLeft />}
            title={translate(
              isDocked ? "ulmera.calls.minimized.float" : "ulmera.calls.minimized.dockToSidebar",
            )}
            onClick={() =>
              setCallMinimizedMode(isDocked ? CallMinimizedMode.Floating : CallMinimizedMode.Docked)
            }
          />
          <GlassButton
            icon={<Maximize2 />}
            title={translate("ulmera.calls.controls.maximize")}
            onClick={onMaximize}
          />
          <GlassButton
            icon={<PhoneOff />}
            title={translate("ulmera.calls.leave")}
            onClick={onLeave}
            className="bg-destructive text-destructive-foreground hover:bg-destructive/85"
          />
        </span>
      </div>
      <div className={cn(edge, "bottom-2")}>
        <span className={group}>
          <Chip icon={<Users />}>{useValue(room.participants).length}</Chip>
          {speaker && (
            <Chip
              icon={
                <Volume2 className="text-[color-mix(in_srgb,hsl(var(--tile-speaking))_60%,#fff)]" />
              }
            >
              <Name of={speaker} />
            </Chip>
          )}
          {streamer && (
            <Chip
              icon={<AudioLines className="text-[color-mix(in_srgb,hsl(var(--info))_60%,#fff)]" />}
            >
              <Name of={streamer} />
            </Chip>
          )}
        </span>
        <DeviceButtons local={room.local} />
      </div>
    </section>
  );
}

/** The microphone and the camera, for whoever may use them. */
function DeviceButtons({ local }: { local: LocalMediaParticipant }) {
  const translate = useTranslate();
  const session = useValue(activeCallSessionStore);
  // Without a session both ids are undefined. A device that may not be used gets no button at all,
  // not a disabled one.
  const { canSpeak, canVideo } = useCallCapabilities(session?.callId, session?.chatId);
  const isMicOn = useIsSending(local, "microphone");
  const isCameraOn = useIsSending(local, "camera");
  // Asks for the state at the moment of the press. isCameraOn is from the last drawing and could
  // be behind it.
  const toggleCamera = () => {
    // The room says what is wrong with a camera that can't be had.
    local.setCameraEnabled(!isSending(local, "camera")).catch(() => {});
  };
  return (
    <span className={cn(group, "shrink-0")}>
      {canSpeak && (
        <GlassButton
          icon={isMicOn ? <Mic /> : <MicOff />}
          title={translate("ulmera.calls.mic.device")}
          isOn={isMicOn}
          onClick={toggleMic}
        />
      )}
      {canVideo && (
        <GlassButton
          icon={isCameraOn ? <Video /> : <VideoOff />}
          title={translate("ulmera.calls.controls.camera")}
          isOn={isCameraOn}
          onClick={toggleCamera}
        />
      )}
    </span>
  );
}

type GlassButtonProps = Pick<IconButtonProps, "icon" | "title" | "className"> & {
  /** For one that switches something. */
  isOn?: boolean;
  /**
   * Called without the event, so a function such as toggleMic can be handed over as it is.
   */
  onClick: () => void;
};

/**
 * With isOn left out, aria-pressed is left out too and the button is a plain one. With false it is
 * a switch that is off.
 */
function GlassButton({ isOn, className, onClick, ...props }: GlassButtonProps) {
  return (
    <IconButton
      {...props}
      size="sm"
      shape="lg"
      variant="bare"
      aria-pressed={isOn}
      onClick={(event) => {
        // The docked card maximizes on a click. Without this, a press on the microphone or on the
        // button that makes the card float would also bring the call back in full.
        event.stopPropagation();
        onClick();
      }}
      className={cn(
        "pointer-events-auto size-7 text-overlay-foreground backdrop-blur-md hover:bg-overlay/70",
        isOn ? "bg-[color-mix(in_srgb,hsl(var(--overlay))_80%,#fff)]/80" : "bg-overlay/50",
        className,
      )}
    />
  );
}

/**
 * The first chip, the number of people, keeps its width. The ones after it may shrink, so that
 * long names are cut instead of pushing the device buttons out.
 */
const Chip = ({ icon, children }: { icon: ReactNode; children: ReactNode }) => (
  <span
    className={cn(
      glass,
      "flex h-5.5 min-w-0 items-center gap-1 rounded-full px-1.75 font-semibold text-2xs first:shrink-0 [&>svg]:size-3 [&>svg]:shrink-0 [&>svg]:stroke-2",
    )}
  >
    {icon}
    {children}
  </span>
);

/**
 * Falls back to the plain name when usePerson finds no user for the participant.
 */
function Name({ of }: { of: MediaParticipant }) {
  const { user, name } = usePerson(of);
  return <span className="max-w-30 truncate">{user ? <DisplayName user={user} /> : name}</span>;
}
