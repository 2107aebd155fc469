/*
 * Builds a public channel from its creation to its latest post, and returns it with the post that
 * other chats pass on. Members join first and some get a role that lets them write; posts,
 * reactions and comments follow in order of time. Comments are messages whose thread names the
 * post they belong to. At the end a step writes view counts straight into the message table,
 * matching them to the posts by position. The returned post is the call for the test group, which
 * the demo hands on to the launch chat.
 */
import { ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import type { Engine } from "../../core/engine";
import { idOf, idText } from "../../core/ids";
import { refOf, type Said, Talk } from "../talk";
import { bold, words } from "../words";
import type { World } from "../world";

/** How often the posts were looked at, the oldest first. */
const views = [86, 74, 71, 58, 41, 23];

/** "Studio Notes": a public channel with posts, views and comments. Answers the post to pass on. */
export function tellStudioNotes(
  engine: Engine,
  { story, cast, stock }: World,
): { talk: Talk; said: Said } {
  const { anna, oleg, emily, tom, marina, ilya, vera, grace, leo, nina } = cast;
  const { day, ago } = story;
  const talk = new Talk(story, day(30, "09:00"), async () => {
    const { chat } = await anna.call.chat.createChat({
      kind: ChatKind.CHANNEL,
      title: "Studio Notes",
      about: "How we make walks you can listen to. A post whenever there is something to say",
      handle: "studio_notes",
      avatarFile: refOf(stock.chats.studio),
    });
    return chat;
  });
  // The order matters: people join, the role is created, and then it is assigned by its id. All of
  // it is planned before the first post at 10:00 on day 28.
  story.at(day(30, "09:20"), async () => {
    const { chatId } = talk;
    for (const { call } of [emily, oleg, marina, ilya, vera, grace, leo, nina]) {
      await call.chat.joinChat({ chatId });
    }
    // Posts and comments need the same right.
    const permissions = [ChatPermission.POST_MESSAGES];
    const request = { chatId, name: "Contributors", color: 8, permissions };
    const { role } = await anna.call.chat.upsertRole(request);
    // Without an id in the answer the list is empty, and the calls below assign no role.
    const roleIds = role?.id ? [role.id] : [];
    // These four write later on: Emily posts and comments, the others comment. Oleg, Marina, Ilya
    // and Vera stay without the role, as they just react or read.
    for (const { id } of [emily, grace, leo, nina]) {
      await anna.call.chat.assignRoles({ chatId, userId: idOf(id), roleIds });
    }
    await anna.call.chat.updateChat({ chatId, signatures: true });
  });
  // Tom comes late, after four of the six posts.
  story.at(day(2, "09:00"), () => tom.call.chat.joinChat({ chatId: talk.chatId }));

  const [first] = talk.says(day(28, "10:00"), [
    anna,
    words(
      bold("Hello from the studio"),
      "\nWe make short walks with a voice in your ear. No screens, no hurry. Here we write down what we learn on the way.",
    ),
  ]);
  talk.react(first, "👋", grace, leo, nina, oleg);
  const [dusk] = talk.says(day(21, "18:00"), [
    emily,
    {
      text: "Why dusk? Because for twenty minutes the street lamps and the sky are equally bright. People slow down by themselves.",
      files: [stock.photos.roofs],
    },
  ]);
  talk.react(dusk, "❤️", anna, grace, nina, marina, vera);
  // With thread set to the dusk post, these two lines become comments under it, not posts of their
  // own, which is why their result isn't kept for the view counts.
  talk.says(
    day(21, "18:20"),
    [grace, { thread: dusk, text: "I tested this on my way home. Can confirm, I missed a bus" }],
    [emily, { thread: dusk, text: "Best review we’ve had so far" }],
  );
  const [cuts] = talk.says(day(15, "12:00"), [
    anna,
    "Three things we cut this week: the second narrator, the seagulls, and every sentence with “breathtaking” in it.",
  ]);
  const [call] = talk.says(day(4, "09:30"), [
    emily,
    words(
      bold("The first public walk is coming"),
      "\n“Quiet Streets”: ninety minutes, eleven stops, one lamp each. If you’d like to join the test group, leave a comment. #walks",
    ),
  ]);
  talk.react(call, "🎉", anna, oleg, leo, nina, grace, ilya);
  talk.says(
    day(4, "09:42"),
    [leo, { thread: call, text: "Me! I was promised soup, but a walk is fine too" }],
    [nina, { thread: call, text: "Count me in. Are dogs welcome?" }],
    [emily, { thread: call, text: "Dogs get their own headphones. Almost" }],
  );
  const [draft] = talk.says(day(1, "16:00"), [
    emily,
    { text: "Second draft of the route. The bridge stays.", files: [stock.photos.bridge] },
  ]);
  const [tickets] = talk.says(ago(52), [
    emily,
    "Tickets are out. Twelve went in the first ten minutes, two of them to the same very excited person.",
  ]);
  // These marks come after the tickets post at ago(52), so the five have seen everything. The
  // marks at ago(200) come before it, which leaves that post unread for Anna, Tom and Nina.
  talk.reads(ago(15), emily, oleg, marina, grace, leo);
  talk.reads(ago(200), anna, tom, nina);
  // Must stay in the order of views, with as many entries: the first post gets 86 and the tickets
  // get 23. A new post needs a number at the same position.
  const posts = [first, dusk, cuts, call, draft, tickets];
  // By people outside of this story: the channel is public.
  story.at(ago(8), () =>
    engine.transact(({ tables }) => {
      for (const [index, viewsCount] of views.entries()) {
        // The message ids are read here, inside the step, when the posts have been sent. A row
        // that isn't found is skipped.
        const post = tables.messages.get(idText(talk.chat.timelineId), Number(posts[index]?.msgId));
        // The row is written back whole, with the view count as its one changed field.
        if (post) tables.messages.put({ ...post, viewsCount });
      }
    }),
  );
  return { talk, said: call as Said };
}
