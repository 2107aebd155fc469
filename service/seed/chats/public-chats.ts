/*
 * Sets up three group chats that differ in how people get in: Weekend Hikes is joined directly,
 * the book club takes requests, and the board is invitation only. Each function creates its chat
 * through a Talk, plans the members' entry for a later time, and then adds messages and read
 * marks. Each chat also ends with one open matter, an invitation or a join request that no step
 * here answers. The chat id is read inside the steps or by the Talk itself, because the chat comes
 * from an asynchronous callback.
 */
import { ChatKind, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { idOf } from "../../core/ids";
import { refOf, Talk } from "../talk";
import type { World } from "../world";
import { bringIn } from "./members";

/** Chats to search, preview and join: an open one, one that asks first, and one by invitation. */
export function tellPublicChats(world: World): void {
  tellHikes(world);
  tellBookClub(world);
  tellBoard(world);
}

function tellHikes({ story, cast, stock }: World): void {
  const { emily, tom, grace, leo, nina } = cast;
  const { day, ago } = story;
  // The callback returns the created chat, and the Talk takes its chatId from there. Steps that
  // use talk.chatId therefore need a later time than this one.
  const talk = new Talk(story, day(33, "08:00"), async () => {
    const { chat } = await grace.call.chat.createChat({
      kind: ChatKind.GROUP,
      title: "Weekend Hikes",
      about: "One walk a week, rain or shine. Newcomers welcome, bring soup",
      handle: "weekend_hikes",
      avatarFile: refOf(stock.chats.hikes),
    });
    return chat;
  });
  // No join policy is set above, and these three come in by joinChat, without an invitation. They
  // have to be members before their first lines on day 8.
  story.at(day(32, "18:00"), async () => {
    for (const { call } of [emily, leo, nina]) await call.chat.joinChat({ chatId: talk.chatId });
  });
  talk.says(
    day(8, "20:15"),
    [grace, { text: "Last week’s ridge. Nobody fell, one hat did", files: [stock.photos.ridge] }],
    [leo, "The hat says hi from the valley"],
    [nina, "RIP hat 🎩"],
  );
  // The result has an entry for each line, in order, so plan is Grace's message and the boots
  // below land on it.
  const [plan] = talk.says(
    day(1, "19:00"),
    [grace, "Next one: the old mill loop. 11 km, 300 m up, and a bakery at the end"],
    [emily, "You had me at bakery"],
    [nina, "I’ll bring the tomato soup. The big thermos this time"],
  );
  talk.react(plan, "🥾", emily, leo, nina);
  talk.says(ago(26), [leo, "Weather says “maybe”. I say soup"]);
  talk.reads(ago(20), emily, grace, nina);
  const userId = idOf(tom.id);
  const message = "Come along, Tom! It’s the best way to meet everyone";
  // Unlike bringIn, this sends the invitation without accepting it, so Tom still has it to answer.
  story.at(ago(160), () => emily.call.invite.inviteUser({ chatId: talk.chatId, userId, message }));
}

function tellBookClub({ story, cast }: World): void {
  const { oleg, marina, ilya, vera, nina } = cast;
  const { day, ago } = story;
  const talk = new Talk(story, day(31, "20:00"), async () => {
    const { chat } = await vera.call.chat.createChat({
      kind: ChatKind.GROUP,
      title: "Книжный клуб",
      about: "Раз в месяц одна книга и много чая. Напишите в заявке, что читаете сейчас",
      handle: "knizhny_klub",
      joinPolicy: JoinPolicy.REQUEST,
    });
    return chat;
  });
  // The chat asks for requests, but its first members come by invitation from Vera, ten minutes
  // after it was created. They must be in before the talk on day 3.
  story.at(day(31, "20:10"), () => bringIn(talk, vera, oleg, marina, ilya));
  talk.says(
    day(3, "21:30"),
    [vera, "Голосование закончилось: читаем рассказы, чтобы успели все"],
    [ilya, "Спасибо от тех, кто в прошлый раз осилил только предисловие"],
    [marina, "Предисловие было отличное"],
    [oleg, "С меня пирог. С капустой, без спойлеров"],
  );
  talk.reads(ago(40), vera, oleg, marina, ilya);
  const message = "Hi! I’m learning Russian and would love to listen at first";
  // Nina's request stays open for Vera: nothing here accepts or declines it.
  story.at(ago(230), () => nina.call.invite.requestJoin({ chatId: talk.chatId, message }));
}

function tellBoard({ story, cast }: World): void {
  const { anna, emily, grace, leo } = cast;
  const { day, ago } = story;
  const talk = new Talk(story, day(29, "09:00"), async () => {
    const { chat } = await emily.call.chat.createChat({
      kind: ChatKind.GROUP,
      title: "Board",
      about: "Decisions of the walking association. By invitation",
      handle: "walkers_board",
      joinPolicy: JoinPolicy.INVITE_ONLY,
    });
    return chat;
  });
  // In an invite-only chat bringIn is the way in: Emily invites, then Grace and Leo each accept
  // with the id of their own invitation.
  story.at(day(29, "09:10"), () => bringIn(talk, emily, grace, leo));
  talk.says(
    day(6, "11:00"),
    [emily, "Minutes are in the shared folder. Two pages, I promise"],
    [grace, "Approved, including the comma on page one"],
  );
  talk.reads(ago(200), emily, grace, leo);
  const message = "We’d love to have a studio at the table";
  // Anna is invited but doesn't accept here, so she is no member of the board and has no part in
  // its messages or read marks.
  story.at(ago(118), () =>
    emily.call.invite.inviteUser({ chatId: talk.chatId, userId: idOf(anna.id), message }),
  );
}
