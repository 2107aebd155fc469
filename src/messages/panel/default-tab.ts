import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";

/** What the info panel of a chat shows first. Who only looks at a chat doesn't see who is in it. */
export const defaultInfoTab = ({ kind }: Chat, isMember: boolean): string =>
  kind === ChatKind.DIRECT || kind === ChatKind.SAVED || !isMember ? "media" : "members";
