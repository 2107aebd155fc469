/*
 * Joins three handler groups into one list for the user service, each group covering part of its
 * methods.
 */
import type { UserService } from "@proto/ulmera/v1/rpc/user_pb";
import type { Handlers } from "../core/methods";
import { findPeopleMethods } from "./find-people";
import { myPeopleMethods } from "./my-people";
import { profileMethods } from "./profile";

export const userMethods: Handlers<typeof UserService>[] = [
  profileMethods,
  myPeopleMethods,
  findPeopleMethods,
];
