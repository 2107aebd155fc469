/*
 * Publishes three news posts at noon on different days, with people who read them and react. The
 * texts are kept in Russian and English under a short name, and the same name finds the cover
 * picture in the stock. Each call of publish plans one step: the post is stored in a transaction,
 * and the id that comes back is used for the read marks and reactions. Reading and reacting go
 * through the clients of the people themselves.
 */
import { NewsActionKind } from "@proto/ulmera/v1/domain/news_pb";
import type { Engine } from "../core/engine";
import { publishNews } from "../news/publishing";
import type { Person } from "./cast";
import type { World } from "./world";

/**
 * The target names a place inside the app, such as the feedback page or the hub, and not a web
 * address.
 */
const route = (target: string) => ({ kind: NewsActionKind.ROUTE, target });

/**
 * The keys are the names that publish accepts. A new post needs both languages and a picture under
 * the same key in stock.news. The action is optional, as the lists post shows; where there is one,
 * each language brings its own label for the button. The bodies are Markdown, so their blank lines
 * and list marks matter.
 */
const posts = {
  welcome: {
    pinned: true,
    action: route("feedback"),
    ru: {
      title: "Добро пожаловать в Ulmera",
      summary: "С чего начать и где что лежит",
      bodyMd: `Слева ваши чаты, справа то, о чём вы сейчас говорите. Остальное найдётся по дороге.

- **Группы** для тех, кто делает что-то вместе.
- **Каналы** для тех, кто рассказывает.
- **Форумы**, когда тем больше, чем терпения.

Чего-то не хватает? Напишите нам прямо отсюда.`,
      actionLabel: "Написать нам",
    },
    en: {
      title: "Welcome to Ulmera",
      summary: "Where to begin, and where things are",
      bodyMd: `Your chats are on the left, what you're talking about is on the right. The rest you'll find on the way.

- **Groups** for people who make something together.
- **Channels** for people with something to tell.
- **Forums** for when there are more topics than patience.

Is something missing? Write to us from right here.`,
      actionLabel: "Write to us",
    },
  },
  meetings: {
    action: route("hub"),
    ru: {
      title: "Встречи живут в чатах",
      summary: "Назначьте встречу там, где о ней договорились",
      bodyMd: `У каждого чата теперь есть свои встречи: на один раз или каждую неделю.

1. Откройте меню чата и выберите встречу.
2. Укажите день и час. В другом часовом поясе её покажут по местному времени.
3. Остальные ответят, придут ли они, а за пятнадцать минут мы напомним.`,
      actionLabel: "Что впереди",
    },
    en: {
      title: "Meetings live in chats",
      summary: "Plan a meeting where you agreed on it",
      bodyMd: `Every chat now has meetings of its own, once or every week.

1. Open the menu of a chat and choose a meeting.
2. Pick a day and an hour. Whoever lives in another time zone sees their own time.
3. The others say whether they'll come, and we remind them fifteen minutes before.`,
      actionLabel: "See what comes next",
    },
  },
  lists: {
    ru: {
      title: "Списки дел и опросы",
      summary: "Решайте и вычёркивайте, не выходя из разговора",
      bodyMd: `Спросите всех сразу: **опрос** бывает открытым, тайным и с несколькими ответами.

А **список дел** держит в чате всё, что нужно не забыть. Каждый видит, кто что уже вычеркнул.`,
    },
    en: {
      title: "To-do lists and polls",
      summary: "Decide things and tick them off without leaving the talk",
      bodyMd: `Ask everybody at once: a **poll** can be open, anonymous, or take several answers.

And a **to-do list** keeps in the chat whatever mustn't be forgotten. Everybody sees who has ticked off what.`,
    },
  },
} as const;

/** What is new, from the first day to yesterday; people have read some of it. */
export function tellNews(engine: Engine, { story, cast, stock }: World): void {
  const { anna, oleg, emily, marina, vera, grace, leo } = cast;
  // Plans one post for noon on the given day. Readers and reactions are separate lists: a reaction
  // doesn't mark the post as read here, so whoever should have done both has to be in both.
  const publish = (
    daysAgo: number,
    name: keyof typeof posts,
    readers: readonly Person[],
    reactions: readonly (readonly [Person, string])[],
  ) =>
    story.at(story.day(daysAgo, "12:00"), async () => {
      const coverFileId = stock.news[name].id;
      // The transaction is finished before anyone reads or reacts, so the calls below find the
      // post stored.
      const { id } = engine.transact((tx) => publishNews(tx, { ...posts[name], coverFileId }));
      // Without an id the list is empty and nothing is marked as read.
      for (const { call } of readers) await call.news.markNewsRead({ ids: id ? [id] : [] });
      // One after the other, so the reactions arrive in the order they are listed.
      for (const [{ call }, emoji] of reactions) await call.news.setNewsReaction({ id, emoji });
    });
  // The oldest post and the one that is pinned. All seven people have read it, so it is new just
  // to those outside this list, such as Tom.
  publish(
    30,
    "welcome",
    [anna, oleg, emily, marina, vera, grace, leo],
    [
      [anna, "❤️"],
      [marina, "❤️"],
      [leo, "🎉"],
    ],
  );
  // Emily, Vera, Grace and Leo have read the welcome but not this one, so they still have it as
  // news.
  publish(
    9,
    "lists",
    [anna, oleg, marina],
    [
      [oleg, "👍"],
      [marina, "🔥"],
    ],
  );
  // Yesterday's post, which Anna hasn't read, so her account has something new to show. Vera
  // reacts without being among the readers, so no read mark is sent for her.
  publish(
    1,
    "meetings",
    [oleg, leo],
    [
      [leo, "🔥"],
      [oleg, "🔥"],
      [vera, "🤔"],
    ],
  );
}
