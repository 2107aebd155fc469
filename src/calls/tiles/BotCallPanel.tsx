import { BotComponents } from "@/widgets/bot-controls/BotComponents";
import type { BotCallPanelMatch } from "./bot-call-panel";
import { OwnPresses } from "./OwnPresses";

/** What a bot lets people press on its tile. */
export function BotCallPanel({ message, timelineId }: BotCallPanelMatch) {
  const text = message.text?.text;
  return (
    <OwnPresses className="absolute inset-x-0 bottom-(--tile-bottom) rounded-b-[inherit] border-border border-t bg-island/70 px-3 pt-2 pb-3 backdrop-blur-lg">
      {text && <p className="truncate px-0.5 text-sm">{text}</p>}
      {/* An edited message begins anew: what was chosen before says nothing about it. */}
      <BotComponents key={String(message.editedAtMs)} message={message} timelineId={timelineId} />
    </OwnPresses>
  );
}
