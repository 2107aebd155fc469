import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";

/** What the info panel of a chat shows first. */
export const defaultInfoTab = ({ kind }: Chat): string =>
  kind === ChatKind.DIRECT || kind === ChatKind.SAVED ? "media" : "members";
