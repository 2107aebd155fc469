/*
 * Lists the topics of one forum that are not hidden; a row opens the settings of its topic and,
 * for users with MANAGE_TOPICS in the forum, can delete it. The topics are derived from the chats
 * store and the page keeps no list of its own, so a row goes when the store changes and not
 * through code here. Deleting runs through a confirmation, then the client, and a failure ends in
 * reportRefusal.
 */
import { type Chat, ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { Trash2 } from "lucide-react";
import { useId } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { openPeerSettings } from "@/shell/navigation/navigation-state";
import { IconButton } from "@/ui/controls/IconButton";
import { focusRing } from "@/ui/controls/styles";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { TopicIcon } from "@/ui/peer/TopicIcon";
import { SettingsPageBody } from "@/widgets/settings-shell/SettingsBlock";
import { LongList } from "../LongList";
import { reportRefusal } from "../report-refusal";

/**
 * Serves as the row key as well as the id for opening and deleting; a topic without a readable id
 * falls back to an empty string.
 */
const idOf = ({ id }: Chat) => uuidToString(id) ?? "";

/**
 * Goes through all chats of the store and matches the parent by its string form, so forumId must
 * be written the way uuidToString writes it.
 */
const visibleTopicsOf = (forumId: string): readonly Chat[] =>
  [...ulmera().stores.chats.values()].filter(
    ({ kind, parentChatId, isHidden }) =>
      kind === ChatKind.TOPIC && !isHidden && uuidToString(parentChatId) === forumId,
  );

/** The topics of a forum; each leads to its own settings. */
export function ForumTopicsPage({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const confirm = useConfirm();
  const canDelete = useChatPermissions(chatId).can(ChatPermission.MANAGE_TOPICS);
  // The filter builds a new array on each run, so the lists are compared with isSameList; by
  // identity, every run would look like a change.
  const topics = useDerived(() => visibleTopicsOf(chatId), [chatId], isSameList);
  const remove = async (topic: Chat) => {
    const { title } = topic;
    const isSure = await confirm({
      title: translate("ulmera.confirm.deleteTopic.title"),
      description: translate("ulmera.confirm.deleteTopic.description", { title }),
      confirmLabel: translate("ulmera.confirm.deleteTopic.confirm"),
    });
    if (!isSure) return;
    try {
      await ulmera().chats.delete(idOf(topic));
    } catch (error) {
      // The row calls remove without awaiting it, so a rejection that got past this point would be
      // handled by nobody.
      reportRefusal("[topics] delete", error);
    }
  };
  return (
    <SettingsPageBody title={translate("ulmera.settings.peer.topics.nav")}>
      {topics.length > 0 && (
        <LongList items={topics} keyOf={idOf} isPanel>
          {(topic) => (
            <TopicRow
              topic={topic}
              onOpen={() => openPeerSettings(idOf(topic))}
              onDelete={canDelete ? () => void remove(topic) : undefined}
            />
          )}
        </LongList>
      )}
    </SettingsPageBody>
  );
}

type TopicRowProps = { topic: Chat; onOpen: () => void; onDelete?: () => void };

function TopicRow({ topic, onOpen, onDelete }: TopicRowProps) {
  const translate = useTranslate();
  // Ties the delete button to the name beside it: its own title is the same in all rows, and
  // aria-describedby adds which topic is meant.
  const id = useId();
  return (
    // The whole row belongs to its name.
    <div className="relative flex min-h-13 items-center gap-3 px-[16px] hover:bg-tint-hover">
      <TopicIcon topic={topic} size="sm" />
      <button
        id={id}
        type="button"
        onClick={onOpen}
        className={`min-w-0 flex-1 truncate rounded-sm py-2 text-left font-semibold text-sm after:absolute after:inset-0 ${focusRing}`}
      >
        {topic.title}
      </button>
      {onDelete && (
        <IconButton
          icon={<Trash2 />}
          size="sm"
          variant="danger"
          title={translate("ulmera.settings.topic.nav.delete")}
          aria-describedby={id}
          onClick={onDelete}
        />
      )}
    </div>
  );
}
