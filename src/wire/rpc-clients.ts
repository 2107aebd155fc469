/*
 * Turns service descriptors into typed clients that hand their calls to one transport. A unary
 * method waits for the result and returns its message; a streaming one is an async generator that
 * passes responses on as they come. Headers and trailers are not part of what is returned: they go
 * to the callbacks in the call options.
 */
import type {
  DescMethod,
  DescMethodBiDiStreaming,
  DescMethodUnary,
  DescService,
  Message,
  MessageInitShape,
  MessageShape,
} from "@bufbuild/protobuf";
import { SyncService } from "@proto/ulmera/v1/events/service_pb";
import { FeedbackService } from "@proto/ulmera/v1/feedback/service_pb";
import { NewsService } from "@proto/ulmera/v1/news/service_pb";
import { ActivityService } from "@proto/ulmera/v1/rpc/activity_pb";
import { BotService } from "@proto/ulmera/v1/rpc/bot_pb";
import { CallService } from "@proto/ulmera/v1/rpc/call_pb";
import { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import { DeviceService } from "@proto/ulmera/v1/rpc/device_pb";
import { EventService } from "@proto/ulmera/v1/rpc/event_pb";
import { InviteService } from "@proto/ulmera/v1/rpc/invite_pb";
import { MediaService } from "@proto/ulmera/v1/rpc/media_pb";
import { NotificationService } from "@proto/ulmera/v1/rpc/notification_pb";
import { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { UserService } from "@proto/ulmera/v1/rpc/user_pb";
import type { CallOptions } from "./rpc-call";
import type { WsTransport } from "./ws-transport";

type RpcTransport = Pick<WsTransport, "unary" | "stream">;

/**
 * Other kinds of methods become never, so calling one does not compile, although
 * createServiceClient would open a stream for it.
 */
type ClientMethod<Method> =
  Method extends DescMethodUnary<infer Input, infer Output>
    ? (request: MessageInitShape<Input>, options?: CallOptions) => Promise<MessageShape<Output>>
    : Method extends DescMethodBiDiStreaming<infer Input, infer Output>
      ? (
          requests: AsyncIterable<MessageInitShape<Input>>,
          options?: CallOptions,
        ) => AsyncIterable<MessageShape<Output>>
      : never;

/** One method per method of the service; a request may leave out fields that are empty. */
export type ServiceClient<Service extends DescService> = {
  readonly [Name in keyof Service["method"]]: ClientMethod<Service["method"][Name]>;
};

export type RpcClients = ReturnType<typeof createRpcClients>;

/** The clients of all services. They share the transport's connection and its token refresh. */
export const createRpcClients = (transport: RpcTransport) => ({
  activity: createServiceClient(ActivityService, transport),
  bot: createServiceClient(BotService, transport),
  call: createServiceClient(CallService, transport),
  chat: createServiceClient(ChatService, transport),
  device: createServiceClient(DeviceService, transport),
  event: createServiceClient(EventService, transport),
  feedback: createServiceClient(FeedbackService, transport),
  invite: createServiceClient(InviteService, transport),
  media: createServiceClient(MediaService, transport),
  news: createServiceClient(NewsService, transport),
  notification: createServiceClient(NotificationService, transport),
  timeline: createServiceClient(TimelineService, transport),
  user: createServiceClient(UserService, transport),
  sync: createServiceClient(SyncService, transport),
});

export function createServiceClient<Service extends DescService>(
  service: Service,
  transport: RpcTransport,
): ServiceClient<Service> {
  // The generated service.method record is keyed by localName too, so the names made here are
  // those that ServiceClient promises.
  const methods = service.methods.map((method) => [
    method.localName,
    method.methodKind === "unary"
      ? (request: object, options?: CallOptions) => callOnce(transport, method, request, options)
      : (requests: AsyncIterable<object>, options?: CallOptions) =>
          openStream(transport, method, requests, options),
  ]);
  // The entries are too loosely typed for the compiler to compare them with ServiceClient: whoever
  // changes the signatures above must change ClientMethod as well.
  return Object.fromEntries(methods);
}

async function callOnce(
  transport: RpcTransport,
  method: DescMethod,
  request: object,
  options?: CallOptions,
): Promise<Message> {
  const result = await transport.unary(method, request, options);
  // Reached only when the call succeeded; after a failure neither callback runs.
  options?.onHeader?.(result.header);
  options?.onTrailer?.(result.trailer);
  return result.message;
}

async function* openStream(
  transport: RpcTransport,
  method: DescMethod,
  requests: AsyncIterable<object>,
  options?: CallOptions,
): AsyncGenerator<Message> {
  // The body of a generator starts with the first read, so no stream is opened until somebody
  // iterates over the responses.
  const result = await transport.stream(method, requests, options);
  let isHeaderGiven = false;
  // The header object is filled in when the headers arrive, so it is handed out with the first
  // response, not right after opening, and only once.
  const giveHeader = () => {
    if (!isHeaderGiven) options?.onHeader?.(result.header);
    isHeaderGiven = true;
  };
  for await (const response of result.message) {
    giveHeader();
    yield response;
  }
  // Gives the headers of a stream that ended without a response. A reader that breaks off or an
  // error leaves the loop without coming here, so the trailer follows a regular end only.
  giveHeader();
  options?.onTrailer?.(result.trailer);
}
