/*
 * Lets the user pick where messages are forwarded, in one or two steps. `Content` keeps the query
 * and the forum that was entered, and `useTargets` turns both into the list. Choosing a forum
 * shows its topics in the same dialog; choosing anything else runs `forward`, which sends, shows a
 * toast and closes the request.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { ArrowLeft } from "lucide-react";
import { useMemo, useState } from "react";
import { ulmera } from "@/client/current-client";
import { folderRows } from "@/derived/chats/chat-list";
import { ALL_FOLDER_ID } from "@/derived/chats/chat-list-row";
import { useTranslate } from "@/i18n/i18n";
import { IconButton } from "@/ui/controls/IconButton";
import { DialogHeader, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { showForwardedToast } from "./ForwardedToast";
import { forwardMessages, forwardPreview, openForwardTarget } from "./forward-messages";
import { closeForward, type ForwardRequest, forwardRequest } from "./forward-request";
import { type ForwardTarget, TargetList } from "./TargetList";
import { canPostTo, forumTopicTargets, titleMatches } from "./targets";

/**
 * `request` and `open` are separate: with a null request the dialog has no content even while it
 * is open, and the query and forum inside are lost.
 */
type Props = {
  request: ForwardRequest | null;
  open: boolean;
  onOpenChange: (open: boolean) => void;
};

/** Asks where messages are to go: to a chat, or to a topic of a forum. */
export function ForwardDialog({ request, ...dialog }: Props) {
  const isCompact = useWindowSizeClass() === "compact";
  return (
    <ResponsiveDialog {...dialog}>
      <ResponsiveDialogContent
        aria-describedby={undefined}
        shouldFocusContent={isCompact}
        className="gap-3"
        sheetClassName="h-[calc(var(--app-h)*0.85)]"
      >
        {request && <Content request={request} />}
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}

async function forward(request: ForwardRequest, to: Chat, title: string): Promise<void> {
  // When nothing was forwarded there is no toast, and the dialog stays open for another choice.
  if (!(await forwardMessages(request, to))) return;
  const preview = forwardPreview(request);
  showForwardedToast({ to, title, preview, onOpen: () => openForwardTarget(to) });
  // The user may have closed it, and begun anew with other messages.
  if (forwardRequest.get() === request) closeForward();
}

function Content({ request }: { request: ForwardRequest }) {
  const translate = useTranslate();
  // Exactly one of the two takes the focus: the dialog's content in a compact window, the search
  // field otherwise.
  const isCompact = useWindowSizeClass() === "compact";
  const [query, setQuery] = useState("");
  const [isBusy, setBusy] = useState(false);
  const [forum, setForum] = useState<ForwardTarget | null>(null);
  const targets = useTargets(forum, query);
  // Used in both directions, with null leading back to the chats. The query is cleared because it
  // was typed for the other list.
  const show = (next: ForwardTarget | null) => {
    setForum(next);
    setQuery("");
  };
  const choose = async (target: ForwardTarget) => {
    // Only forums from the chat list carry `hasNext`. Topics come without it, so the second step
    // always ends in forwarding.
    if (target.hasNext) {
      show(target);
      return;
    }
    // Set before the await, so that the list is disabled while the messages are being sent and a
    // second click can't forward them twice.
    setBusy(true);
    // A topic is named together with its forum in the toast, such as "Travel › Hotels"; a chat
    // stands alone.
    const title = forum ? `${forum.title} › ${target.title}` : target.title;
    await forward(request, target.chat, title);
    setBusy(false);
  };
  return (
    <>
      <DialogHeader className="-mt-1 -mb-1 in-data-sheet:-mt-2 min-h-8 flex-row items-center gap-2">
        {forum && (
          <IconButton
            size="sm"
            icon={<ArrowLeft />}
            aria-label={translate("common.actions.back")}
            onClick={() => show(null)}
            className="-ml-1.5"
          />
        )}
        <DialogTitle className="min-w-0 flex-1 truncate pr-8">
          {forum?.title ?? translate("ulmera.middle.selection.forwardTo")}
        </DialogTitle>
      </DialogHeader>
      <TargetList
        // The keyboard begins at the top again.
        key={forum?.title}
        targets={targets}
        query={query}
        onQuery={setQuery}
        onChoose={(target) => void choose(target)}
        disabled={isBusy}
        autoFocus={!isCompact}
        placeholder={translate(
          `ulmera.middle.forward.${forum ? "searchTopicPlaceholder" : "searchPlaceholder"}`,
        )}
        empty={translate(
          forum ? "ulmera.middle.forward.noTopics" : "ulmera.middle.selection.noDialogs",
        )}
      />
    </>
  );
}

/** The chats of the list, or the topics of a forum, whose titles hold the query. */
function useTargets(forum: ForwardTarget | null, query: string): readonly ForwardTarget[] {
  // The rows are read once with `get`, without subscribing, and read anew only when a forum is
  // entered or left.
  const client = ulmera();
  // As they were when the list opened: a new message must not put another chat under the pointer.
  const all = useMemo(() => {
    const { stores } = client;
    if (forum) {
      return forumTopicTargets(forum.chat, stores).map((chat) => ({ chat, title: chat.title }));
    }
    return folderRows(client, ALL_FOLDER_ID)
      .get()
      .filter((row) => canPostTo(row, stores))
      .map(({ chat, title }) => ({ chat, title, hasNext: chat.kind === ChatKind.FORUM }));
  }, [client, forum]);
  // Filtered outside the memo, so typing narrows the same snapshot and clearing the query brings
  // back its order.
  return all.filter(({ title }) => titleMatches(title, query));
}
