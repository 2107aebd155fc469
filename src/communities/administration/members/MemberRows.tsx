import type { ChatParticipant } from "@proto/ulmera/v1/domain/chat_pb";
import type { ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import { LongList } from "../LongList";
import { userIdOf } from "./member-names";
import type { LoadedMembers } from "./use-members";

type Props = {
  loaded: LoadedMembers;
  /** Those of them to show. */
  shown: readonly ChatParticipant[];
  /** Said when there is nobody. */
  empty: ReactNode;
  /** On a ground of their own, with lines between them. */
  isPanel?: boolean;
  children: (member: ChatParticipant) => ReactNode;
};

/** Members under one another, of which a chat may have thousands. More come when the end is in view. */
export function MemberRows({ loaded, shown, empty, isPanel, children }: Props) {
  const translate = useTranslate();
  const { hasMore, loading, hasFailed, cursor, loadMore } = loaded;
  const isWaiting = loading && shown.length === 0;
  return (
    <div>
      {shown.length === 0 && !loading && !hasFailed && empty}
      {shown.length > 0 && (
        <LongList
          items={shown}
          keyOf={userIdOf}
          isPanel={isPanel}
          onEnd={hasMore && !hasFailed ? loadMore : undefined}
          nextPage={cursor}
        >
          {children}
        </LongList>
      )}
      {(hasFailed || isWaiting) && (
        <Button variant="ghost" loading={loading} onClick={loadMore} className="mx-auto mt-2 flex">
          {translate("ulmera.right.info.loadMore")}
        </Button>
      )}
    </div>
  );
}
