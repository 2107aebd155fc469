import { create, fromBinary, toBinary } from "@bufbuild/protobuf";
import { methodPath } from "@/wire/frames";
import { createRpcClients, type RpcClients } from "@/wire/rpc-clients";
import { WsStatusError } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import type { Caller, MethodTable } from "./methods";
import { Refusal } from "./refusals";

/**
 * Every method of the service, called without a connection. Requests and answers are written and
 * read as on the wire, and a refusal is the error that the page gets.
 */
export const localClients = (
  methods: MethodTable,
  caller: Caller | null,
  origin = "",
): RpcClients =>
  createRpcClients({
    unary: async (method, request) => {
      const payload = toBinary(method.input, create(method.input, { ...request }));
      try {
        const answer = await methods.call(methodPath(method), payload, caller, origin);
        const message = fromBinary(method.output, answer);
        return { stream: false, method, header: {}, message, trailer: {} };
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        const { code, message, details } = error.status;
        throw UlmeraError.from(new WsStatusError(code, message, details));
      }
    },
    stream: () => Promise.reject(new Error("Sync needs a connection.")),
  });
