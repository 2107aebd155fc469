import type { ChatParticipant } from "@proto/ulmera/v1/domain/chat_pb";
import { type ReactNode, useCallback, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { VirtualRows } from "@/widgets/VirtualRows";
import { userIdOf } from "./member-names";
import type { LoadedMembers } from "./use-members";

const scrollers = "[data-slot=settings-page-body], [data-slot=dialog-body]";
const overscan = 10;

type Props = {
  loaded: LoadedMembers;
  /** Those of them to show. */
  shown: readonly ChatParticipant[];
  height: number;
  /** Said when there is nobody. */
  empty: ReactNode;
  /** On a ground of their own, with lines between them. */
  isPanel?: boolean;
  children: (member: ChatParticipant) => ReactNode;
};

/** Members under one another, of which a chat may have thousands. More come when the end is in view. */
export function MemberRows({ loaded, shown, height, empty, isPanel = false, children }: Props) {
  const translate = useTranslate();
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const findScroller = useCallback(
    (element: HTMLElement | null) => setScroller(element?.closest<HTMLElement>(scrollers) ?? null),
    [],
  );
  const { hasMore, loading, hasFailed, cursor, loadMore } = loaded;
  const isWaiting = loading && shown.length === 0;
  return (
    <div ref={findScroller}>
      {shown.length === 0 && !loading && !hasFailed && empty}
      {scroller && shown.length > 0 && (
        <div className={cn(isPanel && "rounded-2xl bg-tint-rest")}>
          <VirtualRows
            scroller={scroller}
            count={shown.length}
            heightOf={() => height}
            keyOf={(index) => userIdOf(shown[index] as ChatParticipant)}
            overscan={overscan}
            onEnd={hasMore && !hasFailed ? loadMore : undefined}
            nextPage={cursor}
          >
            {(index) => {
              const member = shown[index];
              return (
                member && (
                  <div className={cn(isPanel && index > 0 && "border-foreground/7 border-t")}>
                    {children(member)}
                  </div>
                )
              );
            }}
          </VirtualRows>
        </div>
      )}
      {(hasFailed || isWaiting) && (
        <Button variant="ghost" loading={loading} onClick={loadMore} className="mx-auto mt-2 flex">
          {translate("ulmera.right.info.loadMore")}
        </Button>
      )}
    </div>
  );
}
