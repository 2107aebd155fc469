import { PhoneOff } from "lucide-react";
import { activeCallSessionStore } from "@/derived/calls/call-session";
import type { CallCapabilities } from "@/derived/calls/capabilities";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { useMediaRoom } from "@/media/use-media-room";
import { useAppModeFeatures } from "@/shell/app-mode";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { BarButton, BarGroup } from "../BarButton";
import { ScreenButtons } from "../sharing/entry";
import { CameraButtons } from "./CameraButtons";
import { ComingDevices } from "./ComingDevices";
import {
  ChatButton,
  HandButton,
  LayoutButton,
  ReactionButton,
  SoundboardButton,
} from "./ExtraButtons";
import { MicrophoneButtons } from "./MicrophoneButtons";
import { useBusyMark } from "./use-busy-mark";
import { useDevices } from "./use-devices";
import { WindowButtons } from "./WindowButtons";

type Props = {
  caps: CallCapabilities;
  /** Without it the call can't be made small. */
  onMinimize?: () => void;
  /** Without it leaving only ends the connection. */
  onLeave?: () => void;
  /** Without it the call has no chat. */
  onToggleChat?: () => void;
  isChatOpen?: boolean;
  /** A guest's page has no session that knows them. */
  callId?: string | null;
  chatId?: string | null;
};

/**
 * What somebody does in a call, as far as they may. One row where the place is at least 768 px wide,
 * else two. The bar takes no presses beside its buttons: pictures may lie there.
 */
export function CallControlBar({
  caps,
  onMinimize,
  onLeave,
  onToggleChat,
  isChatOpen = false,
  ...call
}: Props) {
  const t = useTranslate();
  const room = useMediaRoom();
  const session = useValue(activeCallSessionStore);
  const { callId = session?.callId ?? null, chatId = session?.chatId ?? null } = call;
  const { hasSoundboard } = useAppModeFeatures();
  const isNarrowWindow = useWindowSizeClass() === "compact";
  const hasScreen = caps.canShareScreen && !isNarrowWindow;
  const busy = useBusyMark();
  const devices = useDevices(room);
  return (
    <div className="@container pointer-events-none w-full">
      <div className="flex flex-wrap justify-center gap-2">
        {room && (caps.canSpeak || caps.canVideo) && (
          <BarGroup>
            {caps.canSpeak && <MicrophoneButtons room={room} busy={busy} devices={devices} />}
            {caps.canVideo && <CameraButtons room={room} busy={busy} devices={devices} />}
          </BarGroup>
        )}
        {room && hasScreen && <ScreenButtons local={room.local} busy={busy} />}
        {!room && <ComingDevices caps={caps} hasScreen={hasScreen} />}
        <div className="order-first flex w-full justify-center @min-[768px]:order-none @min-[768px]:w-auto">
          <BarGroup>
            {caps.canUseSounds && hasSoundboard && (
              <SoundboardButton callId={callId} chatId={chatId} />
            )}
            {caps.canReact && <ReactionButton />}
            {caps.canRaiseHand && <HandButton />}
            {onToggleChat && (
              <ChatButton callId={callId} isOpen={isChatOpen} onToggle={onToggleChat} />
            )}
            <LayoutButton />
          </BarGroup>
        </div>
        <BarGroup>
          <BarButton
            icon={<PhoneOff />}
            title={t("ulmera.calls.leave")}
            tone="end"
            onClick={onLeave ?? (() => void room?.disconnect())}
          />
        </BarGroup>
        <WindowButtons onMinimize={onMinimize} hasFullscreen={!isNarrowWindow} />
      </div>
    </div>
  );
}
