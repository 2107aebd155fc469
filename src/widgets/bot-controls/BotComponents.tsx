import {
  ButtonStyle,
  type Message,
  type Message_Component,
  type Message_Component_Button,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { ArrowUpRight } from "lucide-react";
import { useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import { httpUrlOrNull } from "@/text/share-links";
import { cn } from "@/ui/cn";
import { Spinner } from "@/ui/controls/Spinner";
import { focusRing } from "@/ui/controls/styles";
import { toastError } from "@/ui/overlays/toast-error";
import { BotSelect } from "./BotSelect";
import { BOT_BUTTON_CLASS } from "./bot-button";

/** Its outer corners are those of the bubble. */
const lastLine =
  "[&>:first-child]:rounded-bl-(--radius-bubble) [&>:last-child]:rounded-br-(--radius-bubble)";

type Props = { message: Pick<Message, "msgId" | "components">; timelineId: string };

/** What a bot lets people press and choose below its message. */
export function BotComponents({ message, timelineId }: Props) {
  const { pendingId, submit } = useInteractions(timelineId, message.msgId);
  const [picked, setPicked] = useState<Readonly<Record<string, string>>>({});
  const drawComponent = ({ id, kind }: Message_Component) => {
    const state = { isDisabled: pendingId !== null, isPending: pendingId === id };
    if (kind.case === "button") {
      return <BotButton {...state} button={kind.value} onPress={() => submit(id)} />;
    }
    if (kind.case !== "select") return null;
    const pick = (value: string) => {
      setPicked((last) => ({ ...last, [id]: value }));
      submit(id, value);
    };
    return <BotSelect {...state} {...kind.value} value={picked[id]} onPick={pick} />;
  };
  return (
    <div className="mt-1 grid min-w-60 max-w-full grid-cols-1 gap-1 self-stretch">
      {message.components.map(({ components }, index) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: rows have no names, and an edit begins anew
          key={index}
          className={cn(
            "flex flex-wrap gap-1",
            // Not by `:last-child`: with a rule for what lies in one, the browser works out the styles of
            // the whole page anew whenever a menu or a dialog is put behind it.
            index === message.components.length - 1 && lastLine,
          )}
        >
          {components.map((component) => (
            <div key={component.id} data-labels={labelsOf(components)} className={asWideAsAll}>
              {drawComponent(component)}
            </div>
          ))}
        </div>
      ))}
    </div>
  );
}

/**
 * Equal parts, on more lines where a label would be cut: each holds the labels of all, which nobody sees,
 * and so is as wide as the widest of them.
 */
const asWideAsAll =
  "grid min-w-0 flex-auto grid-cols-1 rounded-md *:rounded-[inherit] before:invisible before:h-0 before:overflow-hidden before:whitespace-pre before:px-3 before:font-semibold before:text-sm before:content-[attr(data-labels)]";

const labelsOf = (components: readonly Message_Component[]): string =>
  components
    .map(({ kind }) => {
      if (kind.case === "button") return kind.value.label;
      // Beside its words there is an arrow.
      return kind.case === "select" ? `${kind.value.placeholder}\u2003\u2003` : "";
    })
    .join("\n");

/** Sends one choice at a time; what is pressed meanwhile doesn't count. */
function useInteractions(timelineId: string, msgId: bigint) {
  const [pendingId, setPendingId] = useState<string | null>(null);
  const isBusy = useRef(false);
  const submit = async (componentId: string, value?: string) => {
    if (isBusy.current) return;
    isBusy.current = true;
    setPendingId(componentId);
    try {
      await ulmera().timeline.submitInteraction({ timelineId, msgId, componentId, value });
    } catch (error) {
      toastError("ulmera.bots.interactionFailed", error);
    }
    isBusy.current = false;
    setPendingId(null);
  };
  return { pendingId, submit: (id: string, value?: string) => void submit(id, value) };
}

const BUTTON_STYLE_CLASSES: Record<ButtonStyle, string> = {
  [ButtonStyle.UNSPECIFIED]: "",
  [ButtonStyle.SECONDARY]: "",
  [ButtonStyle.PRIMARY]: "text-primary-text",
  [ButtonStyle.DANGER]: "text-destructive-text",
};

type ButtonProps = {
  button: Message_Component_Button;
  isDisabled: boolean;
  isPending: boolean;
  onPress: () => void;
};

function BotButton({ button, isDisabled, isPending, onPress }: ButtonProps) {
  const { label, url, style } = button;
  const open = () => {
    const address = httpUrlOrNull(url ?? "");
    if (address) window.open(address, "_blank", "noopener,noreferrer");
  };
  return (
    <button
      type="button"
      disabled={isDisabled && !url}
      title={url}
      aria-busy={isPending || undefined}
      onClick={url ? open : onPress}
      className={cn(BOT_BUTTON_CLASS, BUTTON_STYLE_CLASSES[style], focusRing)}
    >
      {isPending ? <Spinner /> : <span className="truncate">{label}</span>}
      {url && (
        <ArrowUpRight
          aria-hidden="true"
          className="absolute top-1.25 right-1.25 size-3 stroke-2 opacity-60"
        />
      )}
    </button>
  );
}
