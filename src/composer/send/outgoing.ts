import type { FormattedText } from "@proto/ulmera/v1/domain/timeline_pb";
import type { UlmeraClient } from "@/client/current-client";
import type { PreparedMedia } from "@/client/queue/pending-message";
import type { ComposerAttachment } from "@/composer/attachments/entry";
import type { TextKey } from "@/i18n/keys";
import { trackAnalytics } from "@/identity/analytics";
import { uiSounds } from "@/shell/ui-sounds";
import { pageLog } from "@/telemetry/page-log";
import { toastError } from "@/ui/overlays/toast-error";
import { prepareMediaItem } from "./prepare-media";

/** What a message answers, and the thread that it belongs to. */
export type ReplyFields = {
  readonly replyToMsgId?: bigint;
  readonly replyQuote?: FormattedText;
  readonly threadRootMsgId?: bigint;
};

/** A message as it left the composer. */
export type OutgoingMessage = ReplyFields & {
  readonly timelineId: string;
  readonly text?: FormattedText;
  readonly attachments: readonly ComposerAttachment[];
};

type Sender = Pick<UlmeraClient, "timeline">;

function tell(what: string, key: TextKey, error: unknown): false {
  pageLog("web", "error", `[Composer] ${what} failed`, { error: String(error) });
  toastError(key, error);
  return false;
}

/** One after another, in their order: two videos at once would only wait for each other. */
async function prepareAll(attachments: readonly ComposerAttachment[]): Promise<PreparedMedia[]> {
  const media: PreparedMedia[] = [];
  for (const attachment of attachments) media.push(await prepareMediaItem(attachment));
  return media;
}

const track = ({ attachments, text }: OutgoingMessage) =>
  trackAnalytics("send_message", {
    hasMedia: attachments.length > 0,
    hasText: text !== undefined,
  });

/** Puts a message on its way. False when it couldn't be: the user is told and may try again. */
export async function sendMessage(
  { timeline }: Sender,
  message: OutgoingMessage,
): Promise<boolean> {
  const { timelineId, attachments, ...content } = message;
  const params = { ...content, target: { timelineId } };
  track(message);
  try {
    if (attachments.length === 0) await timeline.send(params);
    else await timeline.sendWithMedia(params, await prepareAll(attachments));
    uiSounds.messageSent.play();
    return true;
  } catch (error) {
    return tell("media send", "ulmera.middle.bubble.failedReasons.generic", error);
  }
}

/** Has a message sent later. False when that failed, and the user was told. */
export async function scheduleMessage(
  { timeline }: Sender,
  message: OutgoingMessage,
  sendAtMs: number,
): Promise<boolean> {
  const { timelineId, attachments, ...content } = message;
  try {
    if (attachments.length === 0) {
      await timeline.schedule({ ...content, timelineId, sendAtMs });
    } else {
      const params = { ...content, target: { timelineId } };
      await timeline.scheduleWithMedia(params, await prepareAll(attachments), sendAtMs);
    }
    track(message);
    return true;
  } catch (error) {
    return tell("schedule", "ulmera.middle.scheduled.failed", error);
  }
}

/** Changes a message that was sent. False when that failed, and the user was told. */
export async function editMessage(
  { timeline }: Sender,
  timelineId: string,
  msgId: bigint,
  text: FormattedText,
): Promise<boolean> {
  try {
    await timeline.edit(timelineId, msgId, text);
    return true;
  } catch (error) {
    return tell("edit", "ulmera.middle.scheduled.failed", error);
  }
}
