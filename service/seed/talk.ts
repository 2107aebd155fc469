import type { MessageInitShape } from "@bufbuild/protobuf";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { SendMessageRequestSchema } from "@proto/ulmera/v1/rpc/timeline_pb";
import { minuteMs } from "@/lib/durations";
import { randomUuid } from "@/wire/ids";
import { idOf } from "../core/ids";
import type { Person } from "./cast";
import type { Story } from "./story";
import { type Words, words } from "./words";

type Request = MessageInitShape<typeof SendMessageRequestSchema>;

/** A message of the story. Its id is known once it was said. */
export type Said = { time: number; msgId: bigint };
type Place = { timelineId?: Uuid; msgId: bigint };

export type Content = Pick<Request, "poll" | "todo" | "groupedId"> & {
  /** A function for words that name what isn't there yet while the story is planned. */
  text?: string | Words | (() => Words);
  files?: readonly MediaFile[];
  /** What is answered, and the words of it that are quoted. */
  reply?: Said;
  quote?: string;
  /** The message whose thread this belongs to. */
  thread?: Said;
};
type Line = readonly [Person, string | Words | Content];

const PAUSE_MS = 25_000;
const TYPING_MS = 220;

export const refOf = ({ id, accessToken }: MediaFile) => ({ fileId: id, accessToken });

/** The conversation of one chat. */
export class Talk {
  readonly story: Story;
  #chat: Chat | undefined;

  /** `open` makes the chat when its time has come. */
  constructor(story: Story, time: number, open: () => Promise<Chat | undefined>) {
    this.story = story;
    story.at(time, async () => {
      this.#chat = await open();
    });
  }

  get chat(): Chat {
    if (!this.#chat) throw new Error("The story needs a chat before it is there.");
    return this.#chat;
  }

  get chatId() {
    return this.chat.id;
  }

  /** People talk one after the other, as fast as they can read and type. */
  says(start: number, ...lines: readonly Line[]): Said[] {
    let time = start;
    return lines.map(([person, line]) => {
      const content: Content =
        typeof line === "string" || "entities" in line ? { text: line as Words } : line;
      const said: Said = { time, msgId: 0n };
      this.story.at(time, async () => {
        said.msgId = await this.#send(person, content);
      });
      time += PAUSE_MS + TYPING_MS * lengthOf(content.text);
      return said;
    });
  }

  /** Several pictures that are shown together. */
  album(time: number, person: Person, files: readonly MediaFile[], text: string): Said[] {
    const groupedId = idOf(randomUuid());
    return files.flatMap((file, index) =>
      this.says(time + index, [person, { files: [file], groupedId, text: index ? "" : text }]),
    );
  }

  /** Passes a message on into this chat. */
  forwards(time: number, { call }: Person, from: Talk, said: Said): void {
    this.story.at(time, () =>
      call.timeline.forwardMessages({
        fromTimelineId: from.chat.timelineId,
        msgIds: [said.msgId],
        target: this.#target,
        randomId: idOf(randomUuid()),
      }),
    );
  }

  /** Something that is done with a message some minutes after it was said. */
  after(said: Said | undefined, minutes: number, work: (place: Place) => unknown): void {
    if (!said) throw new Error("The story has no such message.");
    const time = Math.min(said.time + minutes * minuteMs, this.story.now);
    this.story.at(time, () => work({ timelineId: this.chat.timelineId, msgId: said.msgId }));
  }

  react(said: Said | undefined, emoji: string, ...people: readonly Person[]): void {
    people.forEach(({ call }, index) => {
      this.after(said, 0.7 + index * 0.8, (place) =>
        call.timeline.setReactions({ ...place, emojis: [emoji] }),
      );
    });
  }

  vote(poll: Said | undefined, option: number, ...people: readonly Person[]): void {
    people.forEach(({ call }, index) => {
      this.after(poll, option + index * 4, (place) =>
        call.timeline.votePoll({ ...place, optionIds: [option] }),
      );
    });
  }

  /** People read everything that is there by then. */
  reads(time: number, ...people: readonly Person[]): void {
    this.story.at(time, async () => {
      const { timelineId } = this.chat;
      for (const { call } of people) {
        const { timeline } = await call.sync.getTimelineState({ timelineId });
        await call.timeline.markRead({ timelineId, msgId: timeline?.lastMsgId });
      }
    });
  }

  get #target() {
    return { to: { case: "timelineId" as const, value: this.chat.timelineId ?? {} } };
  }

  async #send({ call }: Person, content: Content): Promise<bigint> {
    const { text, files = [], reply, quote, thread, ...rest } = content;
    const { message } = await call.timeline.sendMessage({
      ...rest,
      target: this.#target,
      randomId: idOf(randomUuid()),
      text: typeof text === "function" ? text() : typeof text === "string" ? words(text) : text,
      files: files.map(refOf),
      replyToMsgId: reply?.msgId,
      replyQuote: quote ? { text: quote } : undefined,
      threadRootMsgId: thread?.msgId,
    });
    return message?.msgId ?? 0n;
  }
}

const lengthOf = (text: Content["text"]): number =>
  typeof text === "object" ? text.text.length : (text?.length ?? 0);
