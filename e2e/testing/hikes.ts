import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { SendMessageRequest } from "@proto/ulmera/v1/rpc/timeline_pb";
import { startTestService, type TestService, type TestUser } from "../../service/testing";
import { randomUuid, uuidFromString } from "../../src/schema/ids";
import type { storeFile } from "./stored-file";

/** Anna and Boris, who have no chat yet. */
export async function startWithTwo(nameOfBoris = "Boris Koch") {
  const service = await startTestService();
  const anna = await service.createUser({ name: "Anna", handle: "anna_l" });
  const boris = await service.createUser({ name: nameOfBoris, handle: "boris_k" });
  return { service, anna, boris };
}

/** Anna and Boris, and the group "Hikes" that both are in. */
export async function meetInHikes({ owner = "boris" }: { owner?: "anna" | "boris" } = {}) {
  const { service, anna, boris } = await startWithTwo("Boris");
  const people = owner === "anna" ? ([anna, boris] as const) : ([boris, anna] as const);
  return { service, anna, boris, ...(await createGroup(service, people, "Hikes", "our_hikes")) };
}

/** A group of the first person that the second one is in. */
export async function createGroup(
  service: TestService,
  [owner, member]: readonly [TestUser, TestUser],
  title: string,
  handle: string,
) {
  const { chat } = await service.as(owner).chat.createChat({ kind: ChatKind.GROUP, title, handle });
  const chatId = chat?.id as Uuid;
  await service.as(member).chat.joinChat({ chatId });
  return { chatId, timelineId: chat?.timelineId as Uuid };
}

export type Content = Partial<
  Pick<SendMessageRequest, "groupedId" | "threadRootMsgId" | "replyToMsgId">
> & {
  text?: { text: string };
  files?: Awaited<ReturnType<typeof storeFile>>[];
  poll?: object;
  todo?: object;
};

/** Sends a message behind the pages' backs. Gives its id. */
export async function send(
  service: TestService,
  by: TestUser,
  timelineId: Uuid,
  content: Content,
): Promise<bigint> {
  const { message } = await service.as(by).timeline.sendMessage({
    target: { to: { case: "timelineId", value: timelineId } },
    randomId: uuidFromString(randomUuid()),
    ...content,
  });
  return message?.msgId ?? 0n;
}
