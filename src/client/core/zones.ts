/*
 * Builds the areas of a client's operations over one shared world, each with its own service
 * client where it needs one. Zones that also follow streams get the sync engine, and the timeline
 * gets the send queue and the intents besides. The core calls this after it has made the engine
 * and the queue, whose callbacks reach back into the returned zones, so neither may run them
 * before the result is assigned.
 */
import type { NewsPost } from "@proto/ulmera/v1/domain/news_pb";
import type { NewsContext } from "@/schema/news-visibility";
import type { OperationTelemetry } from "@/telemetry/operations";
import type { RpcClients } from "@/wire/rpc-clients";
import type { Intents } from "../queue/intents";
import type { SendQueue } from "../queue/send-queue";
import type { SyncEngine } from "../sync/sync-engine";
import type { World } from "../world/world";
import { ActivityZone } from "../zones/activity-zone";
import { BotsZone } from "../zones/bots-zone";
import { CallsZone } from "../zones/calls-zone";
import { ChatsZone } from "../zones/chats-zone";
import { DeviceZone } from "../zones/device-zone";
import { EventsZone } from "../zones/events-zone";
import { FeedbackZone } from "../zones/feedback-zone";
import { InvitesZone } from "../zones/invites-zone";
import { MediaZone } from "../zones/media-zone";
import { NewsZone } from "../zones/news-zone";
import { NotificationsZone } from "../zones/notifications-zone";
import type { PutPart } from "../zones/part-upload";
import { PresenceZone } from "../zones/presence-zone";
import { createTimelineZone } from "../zones/timeline/timeline-zone";
import { UsersZone } from "../zones/users-zone";

export type ZoneSettings = {
  /** Replaces the way in which parts of files reach their store. */
  putPart?: PutPart;
  /** Which client this is, for news that aren't meant for all. */
  news?: NewsContext;
};

export type ZoneParts = ZoneSettings & {
  world: World;
  rpc: RpcClients;
  engine: SyncEngine;
  queue: SendQueue;
  /**
   * A function, since the core makes the intents out of the timeline zone returned here: called
   * while the zones are being built, it would still give undefined.
   */
  intents: () => Intents;
  telemetry: OperationTelemetry;
  onNewsPublished(post: NewsPost): void;
};

/**
 * Follows from the returned object, so a new zone appears here by itself; the client interface
 * that screens use lists its zones separately.
 */
export type Zones = ReturnType<typeof createZones>;

/** Everything that screens can do, by area. */
export function createZones(parts: ZoneParts) {
  const { world, rpc, engine, queue, intents, telemetry } = parts;
  // Only the news zone takes its settings, callback and telemetry as one object.
  const news = { context: parts.news, onPublished: parts.onNewsPublished, telemetry };
  return {
    timeline: createTimelineZone({ world, rpc: rpc.timeline, queue, engine, intents, telemetry }),
    chats: new ChatsZone(world, rpc.chat, engine, telemetry),
    users: new UsersZone(world, rpc.user, telemetry),
    invites: new InvitesZone(world, rpc.invite, engine, telemetry),
    media: new MediaZone(world, rpc.media, parts.putPart, telemetry),
    calls: new CallsZone(world, rpc.call, telemetry),
    notifications: new NotificationsZone(world, rpc.notification, telemetry),
    events: new EventsZone(world, rpc.event, telemetry),
    activity: new ActivityZone(world, rpc.activity, telemetry),
    device: new DeviceZone(rpc.device, telemetry),
    bots: new BotsZone(world, rpc.bot, telemetry),
    news: new NewsZone(world, rpc.news, news),
    feedback: new FeedbackZone(rpc.feedback, telemetry),
    presence: new PresenceZone(engine, telemetry),
  };
}
