import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { useTranslate } from "@/i18n/i18n";
import { formatPlayClock } from "@/text/clocks";
import { joined } from "../joined";
import { PanelRowButton } from "../PanelRowButton";
import { contentIcons } from "./content-icons";
import type { SharedRowProps } from "./row-props";

type Props = SharedRowProps & {
  file: MediaFile | undefined;
  author: string;
  timelineId: string;
  isMusic: boolean;
};

export function SharedAudioRow({ file, origin, onJump, isMusic }: Props) {
  const translate = useTranslate();
  const seconds = file?.audio?.durationSeconds;
  return (
    <PanelRowButton
      icon={contentIcons[isMusic ? "music" : "voice"]}
      title={
        isMusic
          ? file?.fileName || translate("ulmera.right.info.kindLabel.music")
          : translate("ulmera.right.info.voiceMessage")
      }
      sub={joined(seconds ? formatPlayClock(seconds) : "", origin)}
      onClick={onJump}
    />
  );
}
