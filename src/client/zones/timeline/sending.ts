/*
 * Builds message requests and takes them along three ways. One to a timeline goes into the queue,
 * and the caller gets its random id; one to a person goes straight to the service, and the message
 * it answers with is applied to the world; a scheduled one is stored among the scheduled messages
 * once the service has answered. Media goes through the queue too, scheduled or not. File
 * references in a request that was built earlier are refreshed against the world just before the
 * call.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import {
  type FormattedText,
  type Message,
  type Message_ComponentRow,
  type Message_ReplyKeyboard,
  ScheduledMessageSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import {
  type ScheduleMessageRequestSchema,
  type SendMessageRequest,
  type SendMessageRequest_NewPollSchema,
  type SendMessageRequest_NewTodoSchema,
  SendMessageRequestSchema,
  type SendTarget,
  SendTargetSchema,
} from "@proto/ulmera/v1/rpc/timeline_pb";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import type { TraceCarrier } from "@/telemetry/trace-carrier";
import type { PreparedMedia } from "../../queue/pending-message";
import { applyMessageToTimeline } from "../../world/appliers/messages";
import type { World } from "../../world/world";
import { absorbChat, absorbRecord } from "../answers";
import { fileRefOf, refreshFileRefs } from "../file-refs";
import { expectRecord } from "../zone-operation";
import type { TimelineContext } from "./context";
import { type MsgId, toOptionalMsgId } from "./msg-id";

type ToTimeline = { timelineId: string };
/** There may be no chat with this person yet. */
type ToUser = { userId: string };
export type MessageTarget = ToTimeline | ToUser;

/**
 * The part that sending and scheduling have in common, and just what contentOf turns into request
 * fields. A field added here has to be added there as well.
 */
type MessageContent = {
  text?: FormattedText;
  /** Files that the service has already. */
  fileIds?: readonly string[];
  replyToMsgId?: MsgId;
  replyQuote?: FormattedText;
  /** Shared by the messages of an album. */
  groupedId?: string | null;
  threadRootMsgId?: MsgId;
};

/**
 * Target lets the overloads of send tell a timeline from a person, so that callers get the
 * matching answer type. By default either is allowed.
 */
export type SendParams<Target extends MessageTarget = MessageTarget> = MessageContent & {
  target: Target;
  poll?: MessageInitShape<typeof SendMessageRequest_NewPollSchema>;
  todo?: MessageInitShape<typeof SendMessageRequest_NewTodoSchema>;
  components?: readonly Message_ComponentRow[];
  replyKeyboard?: Message_ReplyKeyboard;
  isCallPanel?: boolean;
};

export type ScheduleParams = MessageContent & { timelineId: string; sendAtMs: number };

/**
 * The property that is present picks the case, so timelineId wins if an object should carry both.
 */
export const pbTarget = (target: MessageTarget): SendTarget =>
  create(SendTargetSchema, {
    to:
      "timelineId" in target
        ? { case: "timelineId", value: uuidFromString(target.timelineId) }
        : { case: "userId", value: uuidFromString(target.userId) },
  });

/** Shows a message that the service made for the user; answers its timeline. */
export function showSent(world: World, message: Message): string {
  // The timeline is read from the message itself, because a message to a person was sent without
  // naming one. Where uuidToString gives null, nothing is applied.
  const timelineId = uuidToString(message.timelineId);
  if (timelineId !== null) applyMessageToTimeline(world, timelineId, message, true);
  return timelineId ?? "";
}

/** Messages that are sent now, later, or as soon as their files are with the service. */
export function sending({ world, rpc, queue, telemetry, run }: TimelineContext) {
  // Each call makes a new randomId, so building the same message twice gives two different
  // requests. Whoever sends again under the same id has to keep the built request. A null or empty
  // groupedId counts as no album.
  const contentOf = (content: MessageContent) => ({
    randomId: uuidFromString(randomUuid()),
    text: content.text,
    files: (content.fileIds ?? []).map((fileId) => fileRefOf(world, fileId)),
    replyToMsgId: toOptionalMsgId(content.replyToMsgId),
    replyQuote: content.replyQuote,
    groupedId: content.groupedId ? uuidFromString(content.groupedId) : undefined,
    threadRootMsgId: toOptionalMsgId(content.threadRootMsgId),
  });

  // The fields that contentOf doesn't know are taken out or set by name here; params still holds
  // components, replyKeyboard and isCallPanel, which contentOf ignores.
  const buildSend = ({ target, poll, todo, ...params }: SendParams): SendMessageRequest =>
    create(SendMessageRequestSchema, {
      ...contentOf(params),
      target: pbTarget(target),
      poll,
      todo,
      components: [...(params.components ?? [])],
      replyKeyboard: params.replyKeyboard,
      isCallPanel: params.isCallPanel ?? false,
    });

  /** Sends a message and shows what the service made of it. */
  const sendNow = (request: SendMessageRequest): Promise<Message> =>
    run("sendNow", async (call, operation) => {
      // The refreshed references go into a copy below, so the caller's request keeps the files it
      // was built with.
      const files = refreshFileRefs(world, request.files);
      const answer = await rpc.sendMessage({ ...request, files }, call);
      // A first message to a person may open a chat. It is absorbed before the message is shown,
      // so the chat is handed to the world ahead of its message.
      absorbChat(world, answer.createdChat);
      // Throws when the answer has no message; a chat absorbed above stays in the world.
      const message = expectRecord(answer.message, "send echo without message");
      const timelineId = showSent(world, message);
      operation.event("timeline.send.echo.applied", {
        randomId: uuidToString(request.randomId) ?? "",
        timelineId,
        messageId: String(message.msgId),
        source: "rpc",
      });
      return message;
    });

  /**
   * A message to a timeline is shown and queued at once; what becomes of it stands in the queue.
   * One to a person waits for the service's answer.
   */
  function send(params: SendParams<ToTimeline>): Promise<{ randomId: string }>;
  function send(params: SendParams<ToUser>): Promise<Message>;
  function send(params: SendParams): Promise<{ randomId: string } | Message> {
    // For a timeline this resolves as soon as the message is queued, which says nothing about its
    // delivery. For a person it resolves with the service's message, and a failed call rejects it.
    return run("send", async (_, { context }) => {
      const request = buildSend(params);
      if (!("timelineId" in params.target)) return sendNow(request);
      return { randomId: queue.enqueue(params.target.timelineId, request, context) };
    });
  }

  /** Several files become an album: a message for each, the text with the first. */
  function enqueueMedia(
    params: SendParams,
    media: readonly PreparedMedia[],
    trace: TraceCarrier,
    options: { scheduleAtMs?: number } = {},
  ): { randomIds: string[] } {
    const { target } = params;
    // Throws for a target that is a person, before anything is queued, since the queue files its
    // entries by timeline.
    const timelineId = expectRecord(
      "timelineId" in target ? target.timelineId : null,
      "media needs timeline",
    );
    const enqueue = (message: SendParams, files: readonly PreparedMedia[]) =>
      queue.enqueueWithMedia(timelineId, buildSend(message), files, options, trace);
    // No file or a single one makes one message with the params as they are, so the answer always
    // holds at least one id.
    if (media.length <= 1) return { randomIds: [enqueue(params, media)] };
    // A given groupedId is kept; a missing, null or empty one is replaced. Three files give three
    // requests and three ids in the order of the files, all with this groupedId, and the second
    // and third have no text. The other params, such as the reply, are repeated on each.
    const groupedId = params.groupedId || randomUuid();
    const randomIds = media.map((item, index) =>
      enqueue({ ...params, groupedId, text: index === 0 ? params.text : undefined }, [item]),
    );
    return { randomIds };
  }

  // Both ways of scheduling end here. A failed call throws before the table is touched.
  async function callSchedule(
    request: MessageInitShape<typeof ScheduleMessageRequestSchema>,
    call: Parameters<typeof rpc.scheduleMessage>[1],
  ): Promise<void> {
    const { scheduled } = await rpc.scheduleMessage(request, call);
    absorbRecord(world.tables.scheduled, ScheduledMessageSchema, scheduled);
  }

  return {
    buildSend,
    sendNow,
    send,

    // The async callback turns a throw from enqueueMedia into a rejected promise.
    sendWithMedia: (params: SendParams, media: readonly PreparedMedia[]) =>
      run("sendWithMedia", async (_, { context }) => enqueueMedia(params, media, context)),

    /** The files go up now, the messages appear then. */
    scheduleWithMedia: (
      params: SendParams,
      media: readonly PreparedMedia[],
      scheduleAtMs: number,
    ) =>
      run("scheduleWithMedia", async (_, { context }) =>
        enqueueMedia(params, media, context, { scheduleAtMs }),
      ),

    /** Hands a queued message over to be sent later. */
    scheduleRequest: (request: SendMessageRequest, scheduleAtMs: number) =>
      run("scheduleRequest", (call) => {
        const { to } = request.target ?? {};
        // The randomId is carried over rather than made anew, so the scheduled message keeps the
        // id under which it was queued.
        const { randomId, text, replyToMsgId, replyQuote, groupedId, threadRootMsgId } = request;
        return callSchedule(
          {
            timelineId: to?.case === "timelineId" ? to.value : undefined,
            randomId,
            sendAtMs: BigInt(scheduleAtMs),
            text,
            files: refreshFileRefs(world, request.files),
            replyToMsgId,
            replyQuote,
            groupedId,
            threadRootMsgId,
          },
          call,
        );
      }),

    // sendAtMs has to be a whole number: BigInt throws a RangeError for a fraction such as 1.5.
    schedule: ({ timelineId, sendAtMs, ...content }: ScheduleParams) =>
      run("schedule", (call) =>
        callSchedule(
          {
            ...contentOf(content),
            timelineId: uuidFromString(timelineId),
            sendAtMs: BigInt(sendAtMs),
          },
          call,
        ),
      ),

    cancelScheduled: (scheduledId: string) =>
      run("cancelScheduled", async (call) => {
        // Comes before the entry is removed, so a failed call leaves the scheduled message in the
        // table.
        await rpc.cancelScheduled({ scheduledId: uuidFromString(scheduledId) }, call);
        world.tables.scheduled.delKey(scheduledId);
      }),

    /** Stops the upload of a queued message and forgets the message. */
    cancelMedia: (randomId: string) =>
      telemetry.run("timeline.cancelMedia", () => queue.cancelMedia(randomId)),
  };
}
