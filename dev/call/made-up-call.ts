/*
 * Builds a whole call in memory from the options of the address. The constructor fills the tables
 * of a made-up client, opens a made-up room, and then hands both to the app through the call
 * session and the media room store. A participant lives in two places under one id, as rows in the
 * tables and as a member of the room, and adding or removing somebody touches both. News of the
 * room comes back through one listener, which turns it into the state of raised hands and local
 * media. Timers, when the address asks for them, go on moving the call afterwards.
 */
import { create } from "@bufbuild/protobuf";
import { ActivityType } from "@proto/ulmera/v1/domain/activity_pb";
import {
  CallGrant,
  CallParticipantSchema,
  CallRoomSchema,
  MediaPolicySchema,
  StreamTier,
} from "@proto/ulmera/v1/domain/call_pb";
import {
  ChatKind,
  ChatParticipantSchema,
  ChatRoleSchema,
  ChatSchema,
} from "@proto/ulmera/v1/domain/chat_pb";
import { ButtonStyle, MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { UserKind, UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { PresenceSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import { emptyWindow } from "@/client/world/timeline-window";
import type { World } from "@/client/world/world";
import { setCallSession } from "@/derived/calls/call-session";
import {
  myHandRaisedStore,
  registerHandToggle,
  setRaisedHands,
} from "@/derived/calls/raised-hands";
import { registerReactionSender, showReaction } from "@/derived/calls/reactions";
import { mirrorLocalMediaState, sentBy } from "@/media/local-media";
import { mediaRoomStore } from "@/media/media-room";
import { playAtChosenVolumes } from "@/media/play-volumes";
import { type MadeUpParticipant, MadeUpRoom } from "@/media/testing/made-up-room";
import { CallAttribute } from "@/schema/call-media";
import { NIL_UUID, randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { makeUpClient } from "./made-up-client";
import { names } from "./names";
import { makePictures, makeSilence } from "./pictures";
import { parsePeople, type Traits } from "./traits";

/** All rights but the last, which moderators have. */
const plainGrants = [
  CallGrant.SPEAK,
  CallGrant.VIDEO,
  CallGrant.SHARE_SCREEN,
  CallGrant.USE_SOUNDS,
  CallGrant.SEND_REACTIONS,
  CallGrant.RAISE_HAND,
];

/**
 * The width follows from the height at 16:9, so 720 gives 1280 and 1080 gives 1920. The three
 * tiers share one bitrate limit and differ in size and frame rate only.
 */
const screenTiers = [
  { tier: StreamTier.BASIC, height: 720, fps: 15 },
  { tier: StreamTier.STANDARD, height: 1080, fps: 15 },
  { tier: StreamTier.HIGH, height: 1080, fps: 30 },
].map((tier) => ({ ...tier, width: (tier.height * 16) / 9, maxBitrateBps: 3_000_000 }));

/**
 * A call with people who don't exist, a client without a service and a room without a media server.
 * Development pages and browser tests move it.
 */
export class MadeUpCall {
  readonly callId = randomUuid();
  readonly chatId = randomUuid();
  readonly timelineId = randomUuid();
  readonly callTimelineId = randomUuid();
  readonly world: World;
  readonly room: MadeUpRoom;
  readonly #words: (typeof names)["en"];
  /**
   * Made once for the call, because the chat's role rows and the members who hold those roles must
   * name the same ids.
   */
  readonly #roles = [randomUuid(), randomUuid()];
  /**
   * Counts whoever was ever added, not who is present. It doesn't go down when somebody leaves, so
   * index 0 stays the user's alone.
   */
  #count = 0;
  /**
   * Shared by `passWord` and `#comeOrGo`: with both timers on, a step of one also moves the count
   * of the other.
   */
  #turn = 0;

  /**
   * The order matters: the world comes before its rows, the listener before the first participant,
   * and everybody is in place before the session and the room are published.
   */
  constructor(options: URLSearchParams, language: "en" | "ru") {
    this.#words = names[language];
    const people = parsePeople(options.get("people") ?? "5");
    const selfId = randomUuid();
    this.world = makeUpClient(selfId);
    // Only the first person's `owner` counts. Without it the chat belongs to a random id that no
    // participant has.
    const isOwner = people[0]?.has("owner") ?? false;
    this.#addChat(options.get("chat") !== "no", isOwner ? selfId : randomUuid());
    const fps = Number(options.get("fps") ?? 10);
    const self = { identity: selfId, name: this.#words.people[0] ?? "" };
    this.room = new MadeUpRoom(self, makePictures(fps));
    // Before anybody is added, so that the listener is there for the news of the first people,
    // too.
    this.#wire();
    for (const traits of people) this.add(traits);
    const mediaPolicy = create(MediaPolicySchema, {
      screen: screenTiers,
      defaultScreen: StreamTier.STANDARD,
    });
    const media = { livekitToken: "", livekitUrl: "", mediaPolicy, soundpackId: null };
    // Matches `#addChat`: where no chat row was written, the session must not name one.
    const chatId = options.get("chat") === "no" ? null : this.chatId;
    setCallSession({ callId: this.callId, chatId, communityId: chatId, ...media });
    playAtChosenVolumes();
    mediaRoomStore.set(this.room);
    // A missing option is null, which `Number` turns into 0, and a word becomes NaN. Both are
    // falsy, so no timer starts.
    const turnMs = Number(options.get("turns"));
    if (turnMs) setInterval(() => this.passWord(), turnMs);
    const stayMs = Number(options.get("come-and-go"));
    if (stayMs) setInterval(() => this.#comeOrGo(), stayMs);
  }

  /** Lets somebody come; the first one is the user. */
  add(traits: Traits): MadeUpParticipant {
    // With five people at the start the next one gets index 5, even if somebody has left since.
    // Names repeat when the index passes the end of their list.
    const index = this.#count++;
    const isUser = index === 0;
    const name = this.#words.people[index % this.#words.people.length] ?? "";
    // The user is in the room from its making as `local`, so only the others get a new id and
    // join.
    const id = isUser ? this.room.local.identity : randomUuid();
    const person = isUser ? this.room.local : this.room.join(id, name);
    this.#describe(id, name, traits);
    this.#addToRoster(id, traits);
    this.#send(person, traits);
    if (traits.has("speaks")) person.speak();
    if (traits.has("lost")) person.connect("lost");
    if (traits.has("hand")) void person.setAttributes({ [CallAttribute.hand]: "1" });
    if (traits.has("reacts")) for (const emoji of ["🎉", "👏", "❤️"]) showReaction(id, emoji);
    // A moment later, so that the view has seen them: nobody else is waited for.
    if (traits.has("away")) setTimeout(() => this.room.leave(person), 500);
    return person;
  }

  /**
   * Takes somebody out of the roster and the room. The trait `away` leaves the room only and keeps
   * the roster entry, which is how a person comes to be missing. The user row stays here.
   */
  remove(person: MadeUpParticipant): void {
    const { callParticipants } = this.world.tables;
    // Ids in the tables are messages and identities are strings, so they are compared as strings.
    // The filter makes a new list and leaves the stored one as it was.
    const rest = (callParticipants.get(this.callId) ?? []).filter(
      ({ userId }) => uuidToString(userId) !== person.identity,
    );
    callParticipants.setKey(this.callId, rest);
    this.room.leave(person);
  }

  /** Whoever speaks falls silent, and the next one begins. */
  passWord(): void {
    const people = this.room.participants.get() as readonly MadeUpParticipant[];
    for (const person of people) if (person.isSpeaking.get()) person.speak(false);
    // The count is wrapped by the number of people now present: with three of them, turns 0, 1, 2,
    // 3 pick the people 0, 1, 2, 0. In an empty room the index is NaN and nobody is asked to
    // speak.
    people[this.#turn++ % people.length]?.speak();
  }

  /**
   * Even turns take the last one away and odd turns bring somebody with a camera, so five people
   * become four, then five again.
   */
  #comeOrGo(): void {
    const last = this.room.participants.get().at(-1) as MadeUpParticipant;
    // The count moves before `isLocal` is looked at. If the user is the last one, an even turn
    // adds somebody instead, so the user is never removed here.
    if (this.#turn++ % 2 === 0 && !last.isLocal) this.remove(last);
    else this.add(new Set(["camera"]));
  }

  /**
   * The row of the call itself is written in both cases. The chat and its roles follow only when
   * the user is meant to know the chat.
   */
  #addChat(isKnown: boolean, ownerId: string): void {
    const { tables } = this.world;
    const room = {
      id: uuidFromString(this.callId),
      timelineId: uuidFromString(this.callTimelineId),
    };
    tables.calls.setKey(this.callId, create(CallRoomSchema, { ...room, guestsAllowed: true }));
    if (!isKnown) return;
    const chat = create(ChatSchema, {
      id: uuidFromString(this.chatId),
      timelineId: uuidFromString(this.timelineId),
      callId: uuidFromString(this.callId),
      kind: ChatKind.GROUP,
      ownerUserId: uuidFromString(ownerId),
      title: this.#words.call,
    });
    tables.chats.setKey(this.chatId, chat);
    // Names and ids are paired by index, and a name beyond the ids would get `NIL_UUID`. The
    // colour is 5 for the first role and 3 for the second.
    const roles = this.#words.roles.map((name, index) =>
      create(ChatRoleSchema, {
        id: uuidFromString(this.#roles[index] ?? NIL_UUID),
        name,
        color: 5 - 2 * index,
      }),
    );
    tables.chatRoles.setKey(this.chatId, roles);
  }

  #describe(id: string, name: string, traits: Traits): void {
    const { users, presence, participants } = this.world.tables;
    const userId = uuidFromString(id);
    // A guest gets no user row. The name travels as an attribute of the participant instead, which
    // `#send` sets.
    if (!traits.has("guest")) {
      const kind = traits.has("bot") ? UserKind.BOT : UserKind.HUMAN;
      const verified = traits.has("verified");
      users.setKey(id, create(UserSchema, { id: userId, displayName: name, kind, verified }));
    }
    if (traits.has("game")) {
      const activities = [{ type: ActivityType.PLAYING, name: "Tidewater", foreground: true }];
      presence.setKey(id, create(PresenceSchema, { userId, isOnline: true, activities }));
    }
    if (traits.has("role")) {
      const roleIds = this.#roles.map(uuidFromString);
      // Members are appended to a new list. Only people with `role` get an entry here, so this
      // list is not the roster of the call.
      const members = participants.get(this.chatId) ?? [];
      const member = create(ChatParticipantSchema, { userId, roleIds });
      participants.setKey(this.chatId, [...members, member]);
    }
    if (traits.has("bot")) this.#showPanel(userId);
  }

  /**
   * The panel is a message in the call's own timeline, whose id the call row carries. It replaces
   * the window stored there, so of several bots the last one added has the panel.
   */
  #showPanel(senderUserId: Uuid): void {
    // A button's label serves as its id, too, so the labels of one language have to differ.
    const components = this.#words.buttons.map((label) => ({
      id: label,
      kind: { case: "button" as const, value: { label, style: ButtonStyle.SECONDARY } },
    }));
    const message = create(MessageSchema, {
      msgId: 1n,
      senderUserId,
      text: { text: `${this.#words.song} · 1:26` },
      components: [{ components }],
      isCallPanel: true,
    });
    const messages = [message];
    // The same list stands in the only slice and in the flat `messages`, so both views of the
    // window agree.
    const window = { ...emptyWindow(), slices: [{ messages }], messages };
    this.world.tables.windows.setKey(this.callTimelineId, window);
  }

  /**
   * Appends to the end of the roster, in the order in which people are added. A moderator has the
   * plain grants and the right to manage participants.
   */
  #addToRoster(id: string, traits: Traits): void {
    const { callParticipants } = this.world.tables;
    const entry = create(CallParticipantSchema, {
      callId: uuidFromString(this.callId),
      userId: uuidFromString(id),
      grants: traits.has("moderator")
        ? [...plainGrants, CallGrant.MANAGE_PARTICIPANTS]
        : plainGrants,
      joinedAtMs: BigInt(Date.now()),
    });
    callParticipants.setKey(this.callId, [...(callParticipants.get(this.callId) ?? []), entry]);
  }

  #send(person: MadeUpParticipant, traits: Traits): void {
    // Everybody sends a microphone, and `muted` only switches it off. Somebody without traits
    // therefore still has one track.
    person.send("microphone", { isMuted: traits.has("muted") });
    if (traits.has("camera")) person.send("camera");
    // Needs no `camera` beside it: the track is sent at once as a muted one.
    if (traits.has("frozen")) person.send("camera", { isMuted: true });
    if (traits.has("screen")) person.send("screen_share");
    if (traits.has("guest")) {
      const { name } = person;
      void person.setAttributes({ [CallAttribute.name]: name.get(), [CallAttribute.guest]: "1" });
    }
    if (traits.has("sound")) {
      person.send("screen_share_audio", { name: `audioeffect:🥁:${this.#words.sound}` });
    }
    if (!traits.has("music")) return;
    // Kept in hand, unlike the media of the other tracks, because the beat below moves its level.
    const media = makeSilence();
    person.send("screen_share_audio", { media });
    void person.setAttributes({ [CallAttribute.appTitle]: this.#words.song });
    // As loud as music is, now and then.
    const beat = () =>
      (media as { level?: { set(level: number): void } }).level?.set(Math.random());
    // Ten new levels a second, each from 0 to just under 1.
    setInterval(beat, 100);
  }

  /** What the wiring of a real room does with its news. */
  #wire(): void {
    const { room } = this;
    // Only "1" means a raised hand. A missing attribute and the empty text that lowers it both
    // count as down.
    const isUp = ({ attributes }: MadeUpRoom["local"]) =>
      attributes.get()[CallAttribute.hand] === "1";
    room.listen(({ type }) => {
      if (type === "tracksChanged") mirrorLocalMediaState(sentBy(room.local));
      if (!["attributesChanged", "participantJoined", "participantLeft"].includes(type)) return;
      const people = room.participants.get() as readonly MadeUpParticipant[];
      // The list is made anew from whoever is present instead of being patched, so a person who
      // leaves with a hand up drops out of it.
      setRaisedHands(people.filter(isUp).map(({ identity }) => identity));
      myHandRaisedStore.set(isUp(room.local));
    });
    // No service sends the user's reaction back, so it is shown at once under the user's own id.
    registerReactionSender((emoji) => showReaction(room.local.identity, emoji));
    // The toggle writes the attribute and no store. The raised-hand stores follow in the listener
    // above, the same way as for other people.
    registerHandToggle(
      () => void room.local.setAttributes({ [CallAttribute.hand]: isUp(room.local) ? "" : "1" }),
    );
  }
}
