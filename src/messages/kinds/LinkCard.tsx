import type { MessageContentProps } from "@/shell/slots/message-bubble";
import type { JoinLinkTarget } from "@/text/share-links";
import { renderMessageText } from "@/widgets/message-text/MessageText";
import { BubbleCallLinkCard } from "./BubbleCallLinkCard";
import { BubbleJoinLinkCard } from "./BubbleJoinLinkCard";

type Props = Pick<MessageContentProps, "row"> & { link: JoinLinkTarget; isAlone: boolean };

/** Where a link to a person, a chat or a call leads, and the way in. */
export function LinkCard({ row, link, isAlone }: Props) {
  // Another link begins anew: an edited message leads elsewhere.
  if (link.kind === "call") return <BubbleCallLinkCard key={link.secret} secret={link.secret} />;
  const key = link.kind === "handle" ? `@${link.handle}` : `+${link.secret}`;
  const { text = "", entities = [] } = row.message.text ?? {};
  return (
    <BubbleJoinLinkCard
      key={key}
      link={link}
      // A message without a card and without words would be empty.
      fallback={isAlone && <p className="wrap-anywhere">{renderMessageText(text, entities)}</p>}
    />
  );
}
