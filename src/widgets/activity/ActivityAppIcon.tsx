/*
 * Shows the icon of an activity's application, going from the application id to its row, to the
 * icon file and to a URL. While there is no URL, or once its image has failed to load, a generic
 * window symbol takes the same space.
 */
import type { Activity } from "@proto/ulmera/v1/domain/activity_pb";
import { AppWindow } from "lucide-react";
import { useState } from "react";
import { applicationsById } from "@/derived/people/applications";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { useMediaUrl } from "@/ui/peer/peer-world";

const sizes = { sm: "size-5 rounded-sm", lg: "size-10 rounded-xl" };

type Props = { activity: Activity; size?: keyof typeof sizes };

/** The icon of the program that somebody is seen to use; its name stands beside it. */
export function ActivityAppIcon({ activity, size = "sm" }: Props) {
  const application = useRow(applicationsById, uuidToString(activity.applicationId));
  const url = useMediaUrl(uuidToString(application?.iconFileId));
  // Holds the URL that failed, not a mere flag, so a different icon is tried without any reset.
  const [brokenUrl, setBrokenUrl] = useState<string>();
  if (url && url !== brokenUrl) {
    return (
      <img
        src={url}
        alt=""
        draggable={false}
        onError={() => setBrokenUrl(url)}
        className={cn("shrink-0 object-cover", sizes[size])}
      />
    );
  }
  return (
    <span className={cn("grid shrink-0 place-items-center bg-muted", sizes[size])}>
      <AppWindow aria-hidden="true" className="size-3/5 stroke-2 text-muted-foreground" />
    </span>
  );
}
