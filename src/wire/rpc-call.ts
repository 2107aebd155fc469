import type { DescMethod, Message } from "@bufbuild/protobuf";

export type HeaderMap = Record<string, string>;

/** The last argument of every method of a service client. */
export type CallOptions = {
  headers?: HeaderMap;
  signal?: AbortSignal;
  timeoutMs?: number;
  /** Gets the leading headers of the response. */
  onHeader?: (header: HeaderMap) => void;
  /** Gets the headers behind the response, if the call succeeds. */
  onTrailer?: (trailer: HeaderMap) => void;
};

type CallBase = {
  method: DescMethod;
  header: HeaderMap;
  signal?: AbortSignal;
  timeoutMs?: number;
};
export type UnaryCall = CallBase & { stream: false; message: Message };
export type StreamCall = CallBase & { stream: true; message: AsyncIterable<object> };
export type RpcCall = UnaryCall | StreamCall;

type ResultBase = {
  method: DescMethod;
  header: HeaderMap;
  trailer: HeaderMap;
};
export type UnaryResult = ResultBase & { stream: false; message: Message };
/** Its headers are filled in when they arrive. */
export type StreamResult = ResultBase & { stream: true; message: AsyncIterable<Message> };
export type RpcResult = UnaryResult | StreamResult;

export type RpcStep = (call: RpcCall) => Promise<RpcResult>;

/** Wraps the next step of a call in one of its own. */
export type Interceptor = (next: RpcStep) => RpcStep;

/** The first interceptor of the list is the outermost. */
export const chainInterceptors = (interceptors: readonly Interceptor[], last: RpcStep): RpcStep =>
  interceptors.reduceRight((next, interceptor) => interceptor(next), last);
