/*
 * Shows what a chat allows to be posted or forwarded, and passes each flip of a switch to a
 * PolicySender that updates the chat. The policy is read from the timeline, so the chat's row
 * first gives the timeline's id. What is stored says what is forbidden while the switches say what
 * is allowed, hence the negations.
 */
import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { useEffect, useMemo } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { SwitchRow } from "@/ui/controls/SettingRow";
import { SettingsBlock, SettingsRows } from "@/widgets/settings-shell/SettingsBlock";
import { reportRefusal } from "../report-refusal";
import {
  allowForwards,
  allowKind,
  CONTENT_KIND_SWITCHES,
  type PolicyChange,
  PolicySender,
} from "./content-policy";

const texts = "ulmera.settings.peer.contentPolicy";

/** What members may post, and whether it may leave the chat. The switches show what is stored. */
export function ContentPolicySection({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const client = ulmera();
  const { chats, timelines } = client.stores;
  const timelineId = uuidToString(useRow(chats, chatId)?.timelineId);
  const timeline = useRow(timelines, timelineId);
  const mayEdit = useChatPermissions(chatId).can(ChatPermission.MANAGE_CHAT);
  // The policy is sent whole: one that isn't known yet would be lost.
  const canEdit = mayEdit && timeline !== undefined;
  // Kept across renders, so that changes and confirmations reach the same sender. Another chat or
  // timeline gets a new one, and the effect below then listens for that.
  const sender = useMemo(() => {
    // A function and not a value: the sender can read the policy as it is at that moment, not as
    // it was at some render.
    const stored = () => {
      const { forbidden = [], forbidForwardsOut = false } = timelines.get(timelineId ?? "") ?? {};
      return { forbidden, forbidForwardsOut };
    };
    // Both fields go into each update, even if only one was changed.
    return new PolicySender(stored, ({ forbidden, forbidForwardsOut }) =>
      client.chats.update(chatId, {
        contentPolicy: { forbidden: [...forbidden], forbidForwardsOut },
      }),
    );
  }, [client, timelines, chatId, timelineId]);
  // What listenKey returns serves as the effect's cleanup. The confirm method is handed over
  // without its sender, so it must work when called on its own.
  useEffect(
    () => (timelineId ? timelines.listenKey(timelineId, sender.confirm) : undefined),
    [timelines, timelineId, sender],
  );

  // A refusal is only reported. There is nothing to undo, as the switch never left the stored
  // value.
  const change = (policyChange: PolicyChange) => {
    sender
      .change(policyChange)
      .catch((error) => reportRefusal("[content-policy] update", error, "change"));
  };
  return (
    <SettingsBlock
      title={translate(`${texts}.title`)}
      description={translate(`${texts}.description`)}
    >
      <SettingsRows>
        {CONTENT_KIND_SWITCHES.map(({ id, kind }) => (
          <SwitchRow
            key={id}
            label={translate(`${texts}.kinds.${id}`)}
            checked={!timeline?.forbidden.includes(kind)}
            disabled={!canEdit}
            onCheckedChange={(isAllowed) => change(allowKind(kind, isAllowed))}
          />
        ))}
      </SettingsRows>
      <div className="mt-3">
        <SettingsRows>
          <SwitchRow
            label={translate(`${texts}.allowForwards`)}
            checked={!timeline?.forbidForwardsOut}
            disabled={!canEdit}
            onCheckedChange={(isAllowed) => change(allowForwards(isAllowed))}
          />
        </SettingsRows>
      </div>
    </SettingsBlock>
  );
}
