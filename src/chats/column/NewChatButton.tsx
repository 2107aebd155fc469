import { Plus } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { setCreatePeerOpen } from "@/shell/navigation/navigation-state";
import { notificationsPanelOpen } from "@/shell/notifications/panel";
import { createPeerSlot } from "@/shell/slots/chat-list";
import { IconButton } from "@/ui/controls/IconButton";

/** Floats over the end of the list, unless the notifications leave so little of it that it hides rows. */
export function NewChatButton({ isCovered }: { isCovered: boolean }) {
  const t = useTranslate();
  const hasRoom = !useValue(notificationsPanelOpen);
  if (!useValue(createPeerSlot.filling) || !hasRoom) return null;
  return (
    <IconButton
      icon={<Plus />}
      variant="solid"
      inert={isCovered}
      title={t("ulmera.left.newChat.openMenu")}
      onClick={() => setCreatePeerOpen(true)}
      className="absolute right-6 bottom-6 z-(--level-float) size-12 rounded-2xl shadow-popup"
    />
  );
}
