/*
 * Queues four group chats around Anna, each opened by somebody else, and returns the three that
 * other code arranges further. In each one the creator opens the chat, people are brought in or
 * join, and then messages, votes and reads follow at later times. The order of times matters more
 * than the order of lines: a person has to be a member before the minute at which they speak. The
 * group that bans Anna is told for its effect alone and is not returned.
 */
import { ChatKind, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { idOf } from "../../core/ids";
import { refOf, Talk } from "../talk";
import { texts } from "../words";
import type { World } from "../world";
import { bringIn } from "./members";

/** Anna's other groups: a muted, an archived and a lost one, and one that has let her in. */
export function tellEverydayChats(world: World): { lunch: Talk; kino: Talk; moving: Talk } {
  tellSale(world);
  return { lunch: tellLunch(world), kino: tellKino(world), moving: tellMoving(world) };
}

function tellLunch({ story, cast }: World): Talk {
  const { anna, emily, tom, leo, nina, marina } = cast;
  const { day, ago } = story;
  // Leo creates the group, so he is also the one who brings in the others five minutes later.
  const talk = new Talk(story, day(22, "11:30"), async () => {
    const request = { kind: ChatKind.GROUP, title: "Lunch, anyone?" };
    return (await leo.call.chat.createChat(request)).chat;
  });
  story.at(day(22, "11:35"), () => bringIn(talk, leo, anna, emily, nina, marina));
  // Tom comes twenty days after the rest, ten minutes before Leo introduces him and he answers.
  story.at(day(2, "11:30"), () => bringIn(talk, leo, tom));
  talk.says(
    day(2, "11:40"),
    [leo, "Everyone, this is Tom. Tom, this is everyone. The soup place is left, then left"],
    [tom, "Hi all! Is there a rule about sharing dumplings?"],
    [nina, "Yes. Always"],
  );
  // Anna's last read here is 190 minutes ago, before the poll. The later read at 50 minutes leaves
  // her out, so the poll and the talk below it stay unread for her.
  talk.reads(ago(190), anna, tom);
  // Takes the first message, the poll, as the target for the votes and the reaction.
  const [soup] = talk.says(
    ago(74),
    [
      leo,
      {
        poll: {
          question: { text: "Soup today?" },
          options: texts("Ramen", "Dumplings", "Both, obviously"),
          multipleChoice: true,
          publicVoters: true,
        },
      },
    ],
    [nina, "The last one isn’t a choice, it’s a lifestyle"],
    [emily, "I’m in a call until one, save me a seat"],
    [marina, "Буду! I mean: coming!"],
    [leo, "Four seats by the window, first come, first slurped"],
  );
  // Options are counted from 1: Emily picks "Ramen", Marina "Dumplings", and Nina and Leo the
  // third and last, "Both, obviously".
  talk.vote(soup, 1, emily);
  talk.vote(soup, 2, marina);
  talk.vote(soup, 3, nina, leo);
  talk.react(soup, "🍜", emily, marina);
  talk.reads(ago(50), emily, nina, marina);
  return talk;
}

/** A group that lets people in on request, and gave Anna a role there. */
function tellKino({ story, cast, stock }: World): Talk {
  const { anna, marina, oleg, ilya } = cast;
  const { day, ago } = story;
  // Created with a handle and with joining on request, which is what Anna's entry on day 1 depends
  // on.
  const talk = new Talk(story, day(20, "19:00"), async () => {
    const { chat } = await marina.call.chat.createChat({
      kind: ChatKind.GROUP,
      title: "Кино по пятницам",
      about: "Проектор, простыня, попкорн",
      handle: "friday_kino",
      joinPolicy: JoinPolicy.REQUEST,
      avatarFile: refOf(stock.chats.kino),
    });
    return chat;
  });
  story.at(day(20, "19:10"), () => bringIn(talk, marina, oleg, ilya));
  // A single step, because each call needs the reply of one before it: the invite id from Anna's
  // request lets Marina accept, and the role id from the new role lets her assign it. Anna must be
  // a member by 20:05, when she writes.
  story.at(day(1, "20:00"), async () => {
    const { chatId } = talk;
    const { invite } = await anna.call.invite.requestJoin({ chatId, message: "Несу попкорн" });
    await marina.call.invite.acceptInvite({ inviteId: invite?.id });
    const { role } = await marina.call.chat.upsertRole({ chatId, name: "Киномеханик", color: 2 });
    // Without a role id the list is empty, so no undefined value is sent as an id.
    const roleIds = role?.id ? [role.id] : [];
    await marina.call.chat.assignRoles({ chatId, userId: idOf(anna.id), roleIds });
  });
  const [film] = talk.says(
    day(1, "20:05"),
    [marina, "Аня с нами! Проектор теперь на тебе"],
    [anna, "Справлюсь. Что показываем?"],
    [oleg, "Чёрно-белое, про дождь и такси"],
    [ilya, "Там хотя бы собака есть?"],
    [marina, "Есть. Она главная"],
  );
  // The reaction goes to Marina's opening line, the first of the five.
  talk.react(film, "🍿", oleg, ilya);
  talk.reads(ago(180), anna, oleg, ilya);
  return talk;
}

/** A group that is over. */
function tellMoving({ story, cast, stock }: World): Talk {
  const { anna, marina, oleg } = cast;
  const { day } = story;
  const talk = new Talk(story, day(38, "10:00"), async () => {
    const request = { kind: ChatKind.GROUP, title: "Переезд в новую студию" };
    return (await oleg.call.chat.createChat(request)).chat;
  });
  story.at(day(38, "10:05"), () => bringIn(talk, oleg, anna, marina));
  talk.says(
    day(35, "18:20"),
    [oleg, "Последняя коробка на месте. На ней написано «разное», так что осторожно"],
    [marina, { text: "Фикус переезд одобрил", files: [stock.photos.plant] }],
    [anna, "Всем спасибо! Чат убираю в архив"],
  );
  // The last event told here. Anna's archiving follows at 10:05 the same day, once everything is
  // read.
  talk.reads(day(34, "10:00"), anna, marina, oleg);
  return talk;
}

/** A group that threw Anna out for asking questions. */
function tellSale({ story, cast }: World): void {
  const { anna, maks } = cast;
  const { day, ago } = story;
  const talk = new Talk(story, day(16, "12:00"), async () => {
    const { chat } = await maks.call.chat.createChat({
      kind: ChatKind.GROUP,
      title: "Скидки рядом",
      handle: "skidki_ryadom",
    });
    return chat;
  });
  // Anna joins by herself, with no request to accept, since this group is created without a join
  // policy. She is in one minute before the messages start.
  story.at(day(1, "21:00"), () => anna.call.chat.joinChat({ chatId: talk.chatId }));
  talk.says(
    day(1, "21:01"),
    [maks, "Часы «почти новые» за полцены!!!"],
    [anna, "А какая половина часов продаётся?"],
  );
  // The ban comes after Anna's question has been posted, and she then blocks Maks in the same
  // step, so the two always happen in this order.
  story.at(ago(210), async () => {
    const userId = idOf(anna.id);
    await maks.call.chat.banParticipant({ chatId: talk.chatId, userId });
    await anna.call.user.blockUser({ userId: idOf(maks.id) });
  });
}
