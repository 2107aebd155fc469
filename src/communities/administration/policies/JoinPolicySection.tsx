/*
 * Shows how people may join a chat and lets those with MANAGE_CHAT change it. One table serves
 * both ways: the stored policy is turned into an option's id for the control, and the chosen id
 * back into a policy for the update. The choice isn't kept here, so the control follows the chats
 * store.
 */
import { ChatPermission, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { SegmentedControl } from "@/ui/controls/SegmentedControl";
import { SettingsBlock } from "@/widgets/settings-shell/SettingsBlock";
import { reportRefusal } from "../report-refusal";

type OptionId = "open" | "request" | "inviteOnly";

/**
 * The order is that of the segments, and each id is also part of the keys for its label and hint.
 */
const JOIN_POLICY_OPTIONS: readonly { id: OptionId; value: JoinPolicy }[] = [
  { id: "open", value: JoinPolicy.OPEN },
  { id: "request", value: JoinPolicy.REQUEST },
  { id: "inviteOnly", value: JoinPolicy.INVITE_ONLY },
];

const texts = "ulmera.settings.peer.join";

/** How people get into the chat. */
export const PeerAccessPage = ({ chatId }: { chatId: string }) => (
  <JoinPolicySection chatId={chatId} />
);

function JoinPolicySection({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const client = ulmera();
  const chat = useRow(client.stores.chats, chatId);
  const canEdit = useChatPermissions(chatId).can(ChatPermission.MANAGE_CHAT);
  // Undefined while the chat isn't loaded or its policy isn't in the table. Then no segment is
  // selected, and the hint is the one for open.
  const current = JOIN_POLICY_OPTIONS.find(({ value }) => value === chat?.joinPolicy)?.id;
  const choose = async (id: OptionId | "") => {
    const joinPolicy = JOIN_POLICY_OPTIONS.find((option) => option.id === id)?.value;
    try {
      await client.chats.update(chatId, { joinPolicy });
    } catch (error) {
      // Nothing is put back after a refusal, since the selection still shows the stored policy.
      reportRefusal("[join] policy", error, "change");
    }
  };
  return (
    <SettingsBlock
      title={translate(`${texts}.title`)}
      description={translate(`${texts}.description`)}
    >
      <SegmentedControl<OptionId | "">
        aria-label={translate(`${texts}.title`)}
        value={current ?? ""}
        options={JOIN_POLICY_OPTIONS.map(({ id }) => ({
          value: id,
          label: translate(`${texts}.policy.${id}.label`),
        }))}
        disabled={!canEdit}
        highlight="soft"
        onChange={(id) => void choose(id)}
        className="grid w-full"
      />
      <p className="mt-2.5 text-muted-foreground text-xs">
        {translate(`${texts}.policy.${current ?? "open"}.hint`)}
      </p>
    </SettingsBlock>
  );
}
