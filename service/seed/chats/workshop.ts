/*
 * Creates a forum and three topics in it, fills them with messages and returns the forum's Talk. A
 * topic is a Talk too, so it can be written in, read and updated like a chat, but creating it
 * needs the id of the forum. The times therefore run from forum to members to topics to messages.
 * The read marks at the end leave Anna with something new in one topic.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { Person } from "../cast";
import { Talk } from "../talk";
import type { World } from "../world";
import { bringIn } from "./members";

/** «Мастерская»: a forum with three topics, one of them closed. */
export function tellWorkshop({ story, cast, stock }: World): Talk {
  const { anna, oleg, marina, ilya, vera } = cast;
  const { day, ago } = story;
  const forum = new Talk(story, day(27, "12:00"), async () => {
    const request = {
      kind: ChatKind.FORUM,
      title: "Мастерская",
      about: "Придумываем, пробуем, чиним. Для каждого дела своя тема",
    };
    return (await anna.call.chat.createChat(request)).chat;
  });
  // Anna owns the forum and invites the others. They have to be in before 12:25, when Ilya writes
  // the first idea.
  story.at(day(27, "12:10"), () => bringIn(forum, anna, oleg, marina, ilya, vera));
  // Plans a topic created by the given person. The forum's id is read inside the callback, so the
  // topic's time must come after the forum's.
  const topic = (time: number, { call }: Person, title: string, iconColor: number) =>
    new Talk(story, time, async () => {
      const request = { forumId: forum.chatId, title, iconColor };
      return (await call.chat.createTopic(request)).topic;
    });

  const ideas = topic(day(27, "12:20"), anna, "Архив идей", 0x8d99ae);
  ideas.says(
    day(27, "12:25"),
    [ilya, "Прогулка, где рассказчик всё время опаздывает на полквартала"],
    [marina, "Афиша, которую видно только в дождь"],
    [oleg, "Карта, на которой подписаны только скамейки"],
  );
  ideas.says(day(12, "10:00"), [
    anna,
    "Забрали отсюда скамейки и дождь. Остальное храним, новые идеи пишите в своих темах",
  ]);
  // Closing comes five minutes after Anna's last message, so that her goodbye is in the topic
  // first. It goes through updateChat with the topic's own chatId, and the forum stays open.
  story.at(day(12, "10:05"), () =>
    anna.call.chat.updateChat({ chatId: ideas.chatId, isClosed: true }),
  );

  const routes = topic(day(26, "10:00"), anna, "Маршруты", 0x3f8f63);
  routes.says(
    day(7, "16:10"),
    [oleg, "Прошёл три варианта от вокзала. Второй длиннее на шесть минут, зато весь в липах"],
    [anna, "Липы победили"],
    [marina, { text: "И вот такой вид с холма", files: [stock.photos.valley] }],
  );
  routes.says(
    ago(135),
    [oleg, "На мосту до весны ремонт. Обход через сквер, плюс четыре минуты"],
    [ilya, "Поправил карту, проверьте у фонтана"],
  );

  const sound = topic(day(12, "12:30"), anna, "Звук и голоса", 0xe09f3e);
  sound.says(
    day(5, "19:00"),
    [vera, "Записала семь дворов. В четвёртом кто-то репетирует на валторне, и это прекрасно"],
    [anna, "Оставляем! Узнаешь, кто это?"],
    [vera, "Уже познакомились. Его зовут Лев, ему одиннадцать"],
  );
  sound.says(ago(47), [vera, "Лев согласился сыграть на премьере. Мама тоже согласилась"]);

  // At ago(25) all messages are there, so these four have read every topic to its end.
  for (const talk of [ideas, routes, sound]) talk.reads(ago(25), oleg, marina, ilya, vera);
  ideas.reads(ago(120), anna);
  // Shortly after the messages at ago(135), so Anna is up to date here.
  routes.reads(ago(133), anna);
  // Vera's last message comes at ago(47), after this mark, so it is the one Anna still has unread
  // in the workshop.
  sound.reads(ago(60), anna);
  return forum;
}
