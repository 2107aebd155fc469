/*
 * Sends poll and to-do requests for a single message and writes the poll or list that comes back
 * into the timeline's window, under the message id as a string. The window is touched after the
 * service has answered, so a call that fails leaves it as it was. Listing voters takes another
 * path: its answer passes through introduced together with the world and goes back to the caller,
 * and no poll is written.
 */
import { create } from "@bufbuild/protobuf";
import {
  type FormattedText,
  type Poll,
  type PollVote,
  PollVoteSchema,
  type Todo,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { uuidFromString } from "@/schema/ids";
import { updateWindow } from "../../world/appliers/messages";
import { introduced } from "../answers";
import type { TimelineContext } from "./context";
import { type MsgId, toMsgId } from "./msg-id";

/** Polls and to-do lists, each known by its message. */
export function pollsAndTodos({ world, rpc, run }: TimelineContext) {
  const messageOf = (timelineId: string, msgId: MsgId) => ({
    timelineId: uuidFromString(timelineId),
    msgId: toMsgId(msgId),
  });

  function showPoll(timelineId: string, poll: Poll | undefined): void {
    if (!poll) return;
    updateWindow(world, timelineId, (window) => {
      // Copies the map before setting the entry, so the window that others may still hold is not
      // changed under them.
      return { ...window, polls: new Map(window.polls).set(`${poll.msgId}`, poll) };
    });
  }

  /** Together with the answer: until the stream tells of it, a vote would look as if it was lost. */
  function showVotes(timelineId: string, msgId: MsgId, optionIds: readonly number[]): void {
    const selfId = world.selfId.get();
    // A vote carries its user's id, so without one the votes are skipped, while votePoll still
    // writes the poll.
    if (selfId === null) return;
    const own = { msgId: toMsgId(msgId), userId: uuidFromString(selfId) };
    updateWindow(world, timelineId, (window) => {
      // Drops the earlier votes for this message first, so that a new choice replaces the old one.
      // With 7:1 and 7:2 held, optionIds [2, 3] leaves 7:2 and 7:3, and [] leaves none for message
      // 7.
      const others = [...window.myPollVotes].filter(([, vote]) => vote.msgId !== own.msgId);
      const votes = optionIds.map((optionId): [string, PollVote] => [
        `${own.msgId}:${optionId}`,
        create(PollVoteSchema, { ...own, optionId }),
      ]);
      return { ...window, myPollVotes: new Map([...others, ...votes]) };
    });
  }

  function showTodo(timelineId: string, todo: Todo | undefined): void {
    if (!todo) return;
    updateWindow(world, timelineId, (window) => {
      return { ...window, todos: new Map(window.todos).set(`${todo.msgId}`, todo) };
    });
  }

  return {
    /** The user's whole choice; none takes their vote back. */
    votePoll: (timelineId: string, msgId: MsgId, optionIds: readonly number[]) =>
      run("votePoll", async (call) => {
        const request = { ...messageOf(timelineId, msgId), optionIds: [...optionIds] };
        const { poll } = await rpc.votePoll(request, call);
        showVotes(timelineId, msgId, optionIds);
        showPoll(timelineId, poll);
      }),

    closePoll: (timelineId: string, msgId: MsgId) =>
      run("closePoll", async (call) => {
        showPoll(timelineId, (await rpc.closePoll(messageOf(timelineId, msgId), call)).poll);
      }),

    listPollVoters: (timelineId: string, msgId: MsgId, optionId: number, cursor?: Uint8Array) =>
      run("listPollVoters", (call) => {
        // Without a cursor the page is still sent, with its cursor unset.
        const request = { ...messageOf(timelineId, msgId), optionId, page: { cursor } };
        return introduced(world, rpc.listPollVoters(request, call));
      }),

    appendTodoItems: (timelineId: string, msgId: MsgId, items: readonly FormattedText[]) =>
      run("appendTodoItems", async (call) => {
        const request = { ...messageOf(timelineId, msgId), items: [...items] };
        showTodo(timelineId, (await rpc.appendTodoItems(request, call)).todo);
      }),

    setTodoCompletion: (timelineId: string, msgId: MsgId, itemId: number, completed: boolean) =>
      run("setTodoCompletion", async (call) => {
        const request = { ...messageOf(timelineId, msgId), itemId, completed };
        showTodo(timelineId, (await rpc.setTodoCompletion(request, call)).todo);
      }),
  };
}
