/*
 * Sends what the user does in calls to the service and folds the answers into the world's tables.
 * The people of a call are one list under its id in callParticipants: absorbParticipant puts a
 * person in or renews them, and #removeParticipant takes them out. The operations run through a
 * single runner made in the constructor, which hands them the options for their request. Tables
 * are written only after the service has answered, so a refused request leaves them as they were.
 */
import {
  type CallGrant,
  type CallParticipant,
  CallRoomSchema,
  type MediaPolicy,
} from "@proto/ulmera/v1/domain/call_pb";
import type { JoinCallAsGuestResponse } from "@proto/ulmera/v1/rpc/call_pb";
import { uuidFromString, uuidToString } from "@/schema/ids";
import type { OperationTelemetry } from "@/telemetry/operations";
import type { RpcClients } from "@/wire/rpc-clients";
import { UlmeraError } from "@/wire/ulmera-error";
import { isSameId, replaceOrAppend } from "../world/appliers/rows";
import type { World } from "../world/world";
import { absorbRecord } from "./answers";
import { type RunOperation, zoneOperations } from "./zone-operation";

/** What a call needs to reach its media server. The zone keeps none of it. */
export type JoinedCall = {
  livekitToken: string;
  livekitUrl: string;
  /**
   * Undefined when the answer carries no policy; the zone puts no default in its place.
   */
  mediaPolicy: MediaPolicy | undefined;
};

/** Who is in which call, and what they may do there. Sound and pictures go another way. */
export class CallsZone {
  readonly #run: RunOperation;

  constructor(
    private readonly world: World,
    private readonly rpc: RpcClients["call"],
    telemetry?: OperationTelemetry,
  ) {
    this.#run = zoneOperations("calls", telemetry);
  }

  /**
   * Puts a person into the list of their call: in place if their user id is listed there, else at
   * the end. A call without a list gets one this way. Without a participant, a call id or a user
   * id nothing is stored.
   */
  absorbParticipant(participant: CallParticipant | undefined): void {
    const callId = uuidToString(participant?.callId);
    if (!participant || callId === null || uuidToString(participant.userId) === null) return;
    const { callParticipants } = this.world.tables;
    // The ids aren't strings here, so a plain === can't be relied on to find the same person in
    // two answers, and a miss would list them twice.
    const isSame = (known: CallParticipant) => isSameId(known.userId, participant.userId);
    const people = replaceOrAppend(callParticipants.get(callId), participant, isSame);
    callParticipants.setKey(callId, people);
  }

  join(callId: string): Promise<JoinedCall> {
    return this.#run("join", async (options) => {
      const answer = await this.rpc.joinCall({ callId: uuidFromString(callId) }, options);
      this.world.absorb(answer.bundle);
      // The user's own row is stored before the promise resolves, so whoever awaits join finds the
      // user in the list.
      this.absorbParticipant(answer.me);
      const { livekitToken, livekitUrl, mediaPolicy } = answer;
      return { livekitToken, livekitUrl, mediaPolicy };
    });
  }

  leave(callId: string): Promise<void> {
    return this.#run("leave", async (options) => {
      await this.rpc.leaveCall({ callId: uuidFromString(callId) }, options);
      // Members hear from the service who has gone: not whoever talks on another device by now. Others
      // hear nothing more of the call.
      const { chats } = this.world.tables;
      // Chats aren't looked up by call, so all of them are searched. A chat without a call gives
      // null, which equals no call id.
      const isMember = [...chats.values()].some((chat) => uuidToString(chat.callId) === callId);
      if (!isMember) this.#removeParticipant(callId, this.world.selfId.get());
    });
  }

  /**
   * Only tells the service; the list of people stays as it is.
   */
  decline(callId: string): Promise<void> {
    return this.#run("decline", async (options) => {
      await this.rpc.declineCall({ callId: uuidFromString(callId) }, options);
    });
  }

  /** Joins by a call link, without an account. */
  joinAsGuest(secret: string, displayName: string): Promise<JoinCallAsGuestResponse> {
    return this.#run("joinAsGuest", async (options) => {
      // The steps are those of join, but the caller gets the whole answer and not just the media
      // fields.
      const answer = await this.rpc.joinCallAsGuest({ secret, displayName }, options);
      this.world.absorb(answer.bundle);
      this.absorbParticipant(answer.me);
      return answer;
    });
  }

  /** What is absent stays as it is. */
  updateSelf(
    callId: string,
    patch: { isMuted?: boolean; isVideoOn?: boolean; isScreenSharing?: boolean },
  ): Promise<void> {
    return this.#run("updateSelf", async (options) => {
      const request = { ...patch, callId: uuidFromString(callId) };
      this.absorbParticipant((await this.rpc.updateSelf(request, options)).me);
    });
  }

  /** Whether the user takes part on another device by now. */
  async isElsewhere(callId: string): Promise<boolean> {
    // An update with nothing in it serves as a question: an error of the scope "call" means yes.
    // Success means no, and so does an error of any other scope, so a false can also mean that the
    // question got no proper answer.
    try {
      await this.updateSelf(callId, {});
      return false;
    } catch (error) {
      return UlmeraError.from(error).scope === "call";
    }
  }

  /** Gives somebody exactly these rights, or sends them out of the call. */
  manageParticipant(
    callId: string,
    userId: string,
    change: { grants?: CallGrant[]; kick?: boolean },
  ): Promise<void> {
    return this.#run("manageParticipant", async (options) => {
      const ids = { callId: uuidFromString(callId), userId: uuidFromString(userId) };
      const { participant } = await this.rpc.manageParticipant({ ...change, ...ids }, options);
      // The echo of a kick is not absorbed, as it would put the person back into the list. If
      // grants and kick are both given, the kick decides here.
      if (change.kick) this.#removeParticipant(callId, userId);
      else this.absorbParticipant(participant);
    });
  }

  /** What is absent stays as it is. */
  updateCall(
    callId: string,
    patch: { guestsAllowed?: boolean; allowPersonalSounds?: boolean },
  ): Promise<void> {
    return this.#run("updateCall", async (options) => {
      const request = { ...patch, callId: uuidFromString(callId) };
      const { call } = await this.rpc.updateCall(request, options);
      // The room is a row of its own table; the list of its people stays untouched.
      absorbRecord(this.world.tables.calls, CallRoomSchema, call);
    });
  }

  playSound(callId: string, soundpackId: string, fileId: string): Promise<void> {
    return this.#run("playSound", async (options) => {
      const request = {
        callId: uuidFromString(callId),
        soundpackId: uuidFromString(soundpackId),
        fileId: uuidFromString(fileId),
      };
      await this.rpc.playSound(request, options);
    });
  }

  /**
   * A null user id matches nobody that absorbParticipant has stored, since it takes no person
   * without an id.
   */
  #removeParticipant(callId: string, userId: string | null): void {
    const { callParticipants } = this.world.tables;
    const people = callParticipants.get(callId);
    const rest = people?.filter((person) => uuidToString(person.userId) !== userId);
    // An unknown call gives undefined and an absent person a list of the same length; neither is
    // written. With two people and one match, 1 differs from 2 and the shorter list is stored.
    if (rest && rest.length !== people?.length) callParticipants.setKey(callId, rest);
  }
}
