import {
  create,
  type DescMethod,
  type DescMethodUnary,
  type DescService,
  fromBinary,
  type JsonValue,
  type Message,
  type MessageInitShape,
  type MessageShape,
  toBinary,
  toJson,
} from "@bufbuild/protobuf";
import { createRpcClients, type RpcClients } from "@/wire/rpc-clients";

/** What a method answers: fields, or a function that makes them of the request or fails. */
type Answer<Method> =
  Method extends DescMethodUnary<infer Input, infer Output>
    ? MessageInitShape<Output> | ((request: MessageShape<Input>) => MessageInitShape<Output>)
    : never;
type Answers<Service extends DescService> = {
  [Name in keyof Service["method"]]?: Answer<Service["method"][Name]>;
};

/** Services whose answers the test gives. Every request goes through its bytes. */
export class FakeRpc {
  readonly clients: RpcClients;
  /** Method and fields, in the order of the calls; a field that wasn't sent isn't there. */
  readonly calls: [method: string, fields: JsonValue][] = [];
  readonly #answers = new Map<DescMethod, unknown>();

  constructor() {
    const unary = async (method: DescMethod, request: object) => {
      const sent = fromBinary(
        method.input,
        toBinary(method.input, create(method.input, request as Message)),
      );
      this.calls.push([method.localName, toJson(method.input, sent)]);
      const given = this.#answers.get(method);
      const answer = await (typeof given === "function" ? given(sent) : given);
      return {
        stream: false as const,
        method,
        header: {},
        trailer: {},
        message: create(method.output, answer as Message),
      };
    };
    const stream = () => Promise.reject(new Error("no streams here"));
    this.clients = createRpcClients({ unary, stream });
  }

  answer<Service extends DescService>(service: Service, answers: Answers<Service>): void {
    for (const [name, answer] of Object.entries(answers)) {
      this.#answers.set(service.method[name] as DescMethod, answer);
    }
  }
}
