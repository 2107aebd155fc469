/*
 * Maps the kind of a notification to the icon that stands for it.
 */
import { type Notification, NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import {
  AtSign,
  Ban,
  Calendar,
  CircleCheck,
  Heart,
  Info,
  type LucideIcon,
  Newspaper,
  PhoneMissed,
  Reply,
  Shield,
  UserPlus,
} from "lucide-react";

/**
 * Partial, because not every kind needs an entry; both event kinds share the calendar.
 */
const icons: Partial<Record<NotificationKind, LucideIcon>> = {
  [NotificationKind.MENTION]: AtSign,
  [NotificationKind.REPLY]: Reply,
  [NotificationKind.REACTION]: Heart,
  [NotificationKind.MISSED_CALL]: PhoneMissed,
  [NotificationKind.ROLE_ASSIGNED]: Shield,
  [NotificationKind.INVITE]: UserPlus,
  [NotificationKind.JOIN_APPROVED]: CircleCheck,
  [NotificationKind.BANNED]: Ban,
  [NotificationKind.EVENT_SOON]: Calendar,
  [NotificationKind.EVENT_CREATED]: Calendar,
  [NotificationKind.NEWS]: Newspaper,
};

/**
 * A kind without an entry, such as one added to the protocol later, gets the info icon.
 */
export const notificationIcon = ({ kind }: Notification): LucideIcon => icons[kind] ?? Info;
