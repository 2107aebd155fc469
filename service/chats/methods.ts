/*
 * Gathers the handlers of the chat service from their modules into one list; a new group of
 * methods has to be entered here to be part of chatMethods.
 */
import type { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import type { Handlers } from "../core/methods";
import { changeMethods } from "./changes";
import { creationMethods } from "./creation";
import { findChatMethods } from "./find-chats";
import { joiningMethods } from "./joining";
import { memberMethods } from "./members";
import { moderationMethods } from "./moderation";
import { myListMethods } from "./my-list";
import { roleMethods } from "./roles";

export const chatMethods: Handlers<typeof ChatService>[] = [
  creationMethods,
  changeMethods,
  joiningMethods,
  memberMethods,
  moderationMethods,
  roleMethods,
  myListMethods,
  findChatMethods,
];
