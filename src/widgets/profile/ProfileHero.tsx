/*
 * Draws the avatar on a coloured glow and below it the name, handle, custom status and presence of
 * a user. The outer component handles only the layout and hands the remaining props to the inner
 * one, which reads the stores of the current client. Status and presence are derived from stores,
 * so they can change while the profile is open. Lines without a text are left out.
 */
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { Copy } from "lucide-react";
import { motion } from "motion/react";
import type { ReactNode } from "react";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { uuidToString } from "@/schema/ids";
import { customStatusText, lastSeenText } from "@/text/presence";
import { handleLink } from "@/text/share-links";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { copyText } from "@/ui/copy-text";
import { VerifiedBadge } from "@/ui/peer/VerifiedBadge";
import { PROFILE_SECTION_TRANSITION } from "./styles";

type Props = {
  user: User;
  avatar: ReactNode;
  /** The name that is shown. */
  title: string;
  /** Without the "@"; may be empty. */
  handle: string;
  /** In little room. */
  dense?: boolean;
  /**
   * When false, only the avatar and the glow remain, and no store is read.
   */
  showText?: boolean;
  /**
   * Permits the copy button; it also takes a handle to show and a link that isn't null.
   */
  isCopyable?: boolean;
  isGlowSoft?: boolean;
};

/** Who somebody is, at the head of their profile. */
export function ProfileHero({
  dense = false,
  showText = true,
  isGlowSoft = false,
  ...hero
}: Props) {
  // The glow has a negative z-index; isolate keeps it within this box, or it could slip behind the
  // background of the page. A dense head is hidden while an element around it carries
  // data-keyboard.
  return (
    <div
      className={cn(
        "relative isolate flex flex-col items-center text-center",
        dense ? "py-4 in-data-[keyboard]:hidden" : "py-6",
      )}
    >
      <span
        aria-hidden="true"
        className={cn(
          "-z-1 pointer-events-none absolute top-1/2 left-1/2 h-[26rem] w-[min(40rem,100vw)] -translate-x-1/2 -translate-y-1/2",
          "bg-[radial-gradient(closest-side_at_40%_50%,hsl(var(--noise-a)/0.55),transparent),radial-gradient(closest-side_at_66%_45%,hsl(var(--noise-b)/0.35),transparent)]",
          isGlowSoft && "opacity-70",
        )}
      />
      {hero.avatar}
      {showText && <Words dense={dense} {...hero} />}
    </div>
  );
}

function Words({ user, title, handle, dense, isCopyable = true }: Omit<Props, "avatar">) {
  const translate = useTranslate();
  const { presence, selfId } = ulmera().stores;
  const userId = uuidToString(user.id);
  // The clock is read inside the derivation, so that the text is worked out again as the minutes
  // pass.
  const status = useDerived(() => customStatusText(user, minuteClock.get()), [user]);
  // Nobody tells the user that they are there themselves.
  const isOnline = useDerived(
    () => userId === selfId.get() || (presence.get(userId ?? "")?.isOnline ?? false),
    [userId, presence, selfId],
  );
  // Online wins over the last visit, also for the user's own profile, whatever the presence store
  // says. An id of null gives an empty text, and the line isn't drawn.
  const seen = useDerived(() => {
    if (isOnline) return translate("ulmera.right.info.online");
    return userId === null ? "" : lastSeenText(presence.get(userId));
  }, [isOnline, userId, presence, translate]);
  // The link comes from the user's own handle, while the line shows the handle prop.
  const link = isCopyable ? handleLink(user.handle) : null;
  // The toast waits for copyText to report success.
  const copy = async () => {
    if (link !== null && (await copyText(link))) {
      toast.success(translate("ulmera.settings.peer.publicLink.copied"));
    }
  };
  return (
    <motion.div
      initial={{ opacity: 0, y: 8 }}
      animate={{ opacity: 1, y: 0 }}
      transition={PROFILE_SECTION_TRANSITION}
      className="mt-4 flex max-w-full flex-col items-center gap-1.5"
    >
      <h2
        className={cn(
          "flex max-w-full items-center gap-1.5 font-bold font-title",
          dense ? "text-xl" : "text-2xl",
        )}
      >
        <span className="truncate">{title}</span>
        {user.verified && (
          <VerifiedBadge size="md" title={translate("ulmera.common.verifiedUser")} />
        )}
      </h2>
      {handle && (
        <p className="flex items-center gap-1 text-primary-text">
          {`@${handle}`}
          {link !== null && (
            <IconButton
              size="xs"
              shape="lg"
              icon={<Copy />}
              title={translate("ulmera.settings.peer.publicLink.copy")}
              onClick={() => void copy()}
            />
          )}
        </p>
      )}
      {status && <p className="rounded-lg bg-tint-hover px-3 py-1">{status}</p>}
      {seen && (
        <p className={cn("text-xs", isOnline ? "text-success-text" : "text-muted-foreground")}>
          {seen}
        </p>
      )}
    </motion.div>
  );
}
