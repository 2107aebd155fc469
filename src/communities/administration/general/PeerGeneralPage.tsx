import { type Chat, ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { trackAnalytics } from "@/identity/analytics";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { CHAT_ABOUT_MAX, CHAT_TITLE_MAX } from "@/text/chat-limits";
import { Field, FieldLabel } from "@/ui/controls/Field";
import { Input } from "@/ui/controls/Input";
import { Textarea } from "@/ui/controls/Textarea";
import { AvatarPicker } from "@/ui/peer/AvatarPicker";
import { peerColorVar } from "@/ui/peer/colours";
import { TopicIcon } from "@/ui/peer/TopicIcon";
import { FeatureSwitches } from "./FeatureSwitches";
import { PeerHandleField } from "./PeerHandleField";
import { saveGeneral } from "./save-general";
import { TopicColours } from "./TopicColours";
import { leaveAtEnter, useSavedField } from "./use-held-text";

function kindName(kind: ChatKind | undefined) {
  if (kind === ChatKind.CHANNEL) return "channel";
  if (kind === ChatKind.FORUM) return "forum";
  return kind === ChatKind.TOPIC ? "topic" : "group";
}

/** Name, picture and address of a chat. Every field is saved when it is left. */
export function PeerGeneralPage({ chatId }: { chatId: string }) {
  const chat = useRow(ulmera().stores.chats, chatId);
  const canEdit = useChatPermissions(chatId).can(ChatPermission.MANAGE_CHAT);
  const isTopic = chat?.kind === ChatKind.TOPIC;
  const props = { chatId, chat, canEdit };
  return (
    <div className="mx-auto flex w-full max-w-[480px] flex-col gap-4">
      <Picture {...props} />
      <TitleField {...props} />
      {!isTopic && <AboutField {...props} />}
      {!isTopic && <PeerHandleField chatId={chatId} />}
      {isTopic && <TopicColours {...props} />}
      <FeatureSwitches {...props} />
    </div>
  );
}

export type GeneralProps = { chatId: string; chat: Chat | undefined; canEdit: boolean };

function Picture({ chatId, chat, canEdit }: GeneralProps) {
  const translate = useTranslate();
  const save = async (avatarFileId: string) => {
    if (await saveGeneral(chatId, { avatarFileId })) trackAnalytics("avatar_upload");
  };
  const isTopic = chat?.kind === ChatKind.TOPIC;
  const fileId = uuidToString(chat?.avatarFileId);
  const hasTile = isTopic && !fileId;
  return (
    <div className="flex flex-col items-center gap-3 text-muted-foreground text-xs">
      <span className="relative flex">
        {hasTile && <TopicIcon topic={chat} size="3xl" className="absolute inset-0" />}
        <AvatarPicker
          client={ulmera()}
          size="3xl"
          shape={isTopic ? "rounded" : "circle"}
          title={chat?.title ?? ""}
          fileId={fileId}
          fallbackColor={peerColorVar(chatId)}
          disabled={!canEdit}
          badge={canEdit}
          onFile={save}
          className={hasTile ? "opacity-0" : undefined}
        />
      </span>
      {translate(`ulmera.settings.peer.general.kind.${kindName(chat?.kind)}`)}
    </div>
  );
}

function TitleField({ chatId, chat, canEdit }: GeneralProps) {
  const translate = useTranslate();
  const stored = chat?.title ?? "";
  const field = useSavedField(stored, (title) => {
    // A chat can't be without a name: the old one comes back.
    const isNew = canEdit && title !== "" && title !== stored;
    return isNew ? saveGeneral(chatId, { title }) : undefined;
  });
  return (
    <Field>
      <FieldLabel>{translate("ulmera.settings.chat.fields.titleLabel")}</FieldLabel>
      <Input
        autoComplete="off"
        maxLength={CHAT_TITLE_MAX}
        onKeyDown={leaveAtEnter}
        placeholder={translate("ulmera.settings.chat.fields.titlePlaceholder")}
        disabled={!canEdit}
        {...field}
      />
    </Field>
  );
}

function AboutField({ chatId, chat, canEdit }: GeneralProps) {
  const translate = useTranslate();
  const stored = chat?.about ?? "";
  const field = useSavedField(stored, (about) =>
    canEdit && about !== stored ? saveGeneral(chatId, { about }) : undefined,
  );
  return (
    <Field>
      <FieldLabel>{translate("ulmera.settings.chat.fields.aboutLabel")}</FieldLabel>
      <Textarea
        maxLength={CHAT_ABOUT_MAX}
        className="max-h-60"
        placeholder={translate("ulmera.settings.chat.fields.aboutPlaceholder")}
        disabled={!canEdit}
        {...field}
      />
    </Field>
  );
}
