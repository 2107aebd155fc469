import { ChevronUp, Mic, MicOff, MonitorUp, VideoOff } from "lucide-react";
import type { ReactNode } from "react";
import type { CallCapabilities } from "@/derived/calls/capabilities";
import { useValue } from "@/lib/store/hooks";
import { micAwaitedStore } from "@/media/local-media";
import { BarButton, BarGroup } from "../BarButton";

type Props = { caps: CallCapabilities; hasScreen: boolean };

/**
 * Keeps the room of the buttons that need the call's room, until it is there: the button that ends the
 * call would move away under a finger.
 */
export function ComingDevices({ caps, hasScreen }: Props) {
  const isMicOn = useValue(micAwaitedStore);
  return (
    <div aria-hidden inert className="contents">
      {(caps.canSpeak || caps.canVideo) && (
        <BarGroup>
          {caps.canSpeak && <Device icon={isMicOn ? <Mic /> : <MicOff />} isOff={!isMicOn} />}
          {caps.canVideo && <Device icon={<VideoOff />} isOff />}
        </BarGroup>
      )}
      {hasScreen && (
        <BarGroup>
          <BarButton icon={<MonitorUp />} disabled />
        </BarGroup>
      )}
    </div>
  );
}

const Device = ({ icon, isOff }: { icon: ReactNode; isOff: boolean }) => (
  <>
    <BarButton icon={icon} tone={isOff ? "off" : "plain"} disabled />
    <BarButton icon={<ChevronUp />} tone="quiet" isArrow disabled />
  </>
);
