/*
 * Shows the soundpack editor for one chat, with a heading of its own, and lets the viewer change
 * sounds only with the permission to manage them.
 */
import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { SoundpackEditor } from "./SoundpackEditor";

/** The sounds of a chat's calls. */
export function PeerSoundboardPage({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  // Handed on inverted as readOnly, which takes away the add and remove buttons and makes the
  // editor ignore dropped files.
  const mayManage = useChatPermissions(chatId).can(ChatPermission.MANAGE_SOUNDS);
  return (
    <SoundpackEditor
      chatId={chatId}
      readOnly={!mayManage}
      heading={
        <>
          {/* The header of the dialog says it too. */}
          <h3 className="sr-only">{translate("ulmera.settings.peer.soundboard.title")}</h3>
          <p className="min-w-0 text-balance text-muted-foreground text-xs">
            {translate("ulmera.settings.peer.soundboard.description")}
          </p>
        </>
      }
    />
  );
}
