/*
 * Fills the launch group with its conversation, from the first day to the last minutes. openLaunch
 * goes first and supplies the talk and the roles; four functions then add messages, polls,
 * threads, reactions and reads for successive stretches of time. Messages returned by one call
 * serve as targets for the votes, replies and edits that follow. Their times interlock with the
 * membership steps, so moving one side can make somebody speak before they join or after they
 * leave.
 */
import type { Said, Talk } from "../talk";
import { bold, marked, texts, words } from "../words";
import type { World } from "../world";
import { openLaunch } from "./launch-members";

/** The page of the walk. */
export const TICKETS = "https://quiet-streets.example/first";

/** «Запуск осенью»: the group to look at. It holds a message of every kind. */
export function tellLaunch(world: World, post: { talk: Talk; said: Said }): Talk {
  // The roles are still empty at this point and are passed on as an object, to be read later.
  const { talk, roles } = openLaunch(world);
  tellBeginning(world, talk);
  tellWork(world, talk);
  tellLastDays(world, talk, post);
  tellToday(world, talk, roles);
  return talk;
}

function tellBeginning({ story: { day }, cast, stock }: World, talk: Talk): void {
  const { anna, oleg, emily, marina, ilya, vera, pavel, leo, maks } = cast;
  // Marina and Anna have accepted their invitations by 10:11. The line about handing over the chat
  // comes seven minutes before the transfer itself.
  talk.says(
    day(24, "10:13"),
    [
      oleg,
      "Собрал всех, кто делает прогулки. Решения пишем сюда, чтобы через месяц не искать их в личке",
    ],
    [marina, "Поддерживаю. В прошлый раз цвет вывески я нашла в чате про обеды"],
    [anna, "Тогда я веду запуск, если никто не против"],
    [oleg, "Только за! Передаю тебе чат"],
  );
  talk.says(
    day(23, "11:30"),
    [anna, "Илья, Паша, добро пожаловать 👋"],
    [ilya, "Всем привет! Я про приложение: карта, звук и чтобы ничего не падало"],
    [pavel, "А я про афиши и площадки"],
    [anna, { text: "Смета. Две последние строки ещё обсуждаем", files: [stock.sheet] }],
  );
  const [naming] = talk.says(day(17, "12:10"), [
    anna,
    {
      poll: {
        question: { text: "Как назовём первую прогулку?" },
        options: texts("Тихие улицы", "Последний фонарь", "Город без машин"),
        publicVoters: true,
      },
    },
  ]);
  // Options count from 1, so "Тихие улицы" wins by three votes to one and the third option gets
  // none.
  talk.vote(naming, 1, marina, ilya, anna);
  talk.vote(naming, 2, oleg);
  // Counted in minutes from 12:10, 150 gives 14:40, five before Anna announces the result. Closing
  // must come after the votes above.
  talk.after(naming, 150, (place) => anna.call.timeline.closePoll(place));
  talk.says(day(17, "14:45"), [anna, "Значит, «Тихие улицы». Спасибо!"]);
  // Leo joins at 16:03 and is removed at 16:20, so both lines fit between the two.
  talk.says(
    day(15, "16:05"),
    [leo, "Hi! Is this the lunch group? 🍜"],
    [oleg, "Лео, это другой чат, суп этажом ниже 🙂 Сейчас провожу"],
  );
  // Posted two minutes after Maks joins. The message is deleted on its own, apart from the ban at
  // 21:06.
  const [spam] = talk.says(day(14, "20:52"), [maks, "СКИДКИ до 90% только сегодня, пишите!!!"]);
  talk.after(spam, 8, ({ timelineId, msgId }) =>
    oleg.call.timeline.deleteMessage({ timelineId, msgIds: [msgId] }),
  );
  // Two minutes after the group switches to joining by request. Pavel's goodbye has to come before
  // he leaves at 18:30.
  talk.says(
    day(13, "09:32"),
    [anna, "После вчерашнего вход теперь по заявке"],
    [pavel, "А я ухожу в другой проект. Площадки передал Олегу. Спасибо вам, было здорово!"],
    [marina, "Паша, приходи на премьеру. Место у фонаря за тобой"],
  );
  const [hello] = talk.says(
    day(12, "11:50"),
    [vera, "Здравствуйте! Слышала, вам нужен человек, который умеет слушать"],
    [anna, "Ещё как нужен. Вера запишет голоса и дворы"],
  );
  talk.react(hello, "❤️", anna, marina, ilya);
  talk.says(
    day(11, "14:30"),
    [
      emily,
      "Hello! I’ll do the English version. My Russian is slow, so I read with a dictionary 🙂",
    ],
    [oleg, "Welcome, Emily! Словарь пригодится: Марина говорит «шрифт», а думает «настроение»"],
  );
}

function tellWork({ story: { day }, cast, stock }: World, talk: Talk): void {
  const { anna, oleg, emily, marina, ilya, vera } = cast;
  // The first of four messages, the one with the theme file, gets the reactions.
  const [theme] = talk.says(
    day(9, "15:20"),
    [vera, { text: "Черновик темы. Лучше в наушниках и на ходу", files: [stock.theme] }],
    [vera, { files: [stock.note] }],
    [ilya, "Под неё хочется идти чуть медленнее. Это же хорошо?"],
    [vera, "Это и есть задача"],
  );
  talk.react(theme, "🔥", anna, oleg, ilya);

  // Kept because it is both the target of the reactions and the root of the thread below.
  const [cover] = talk.says(day(8, "13:05"), [
    marina,
    { text: "Обложка, первый вариант. Замечания в ветку, пожалуйста", files: [stock.photos.cover] },
  ]);
  talk.react(cover, "😍", anna, vera, emily, oleg);
  // Naming `cover` as the thread puts these four under the cover message, away from the main
  // conversation.
  talk.says(
    day(8, "13:20"),
    [oleg, { thread: cover, text: "Фонари греют. Я бы оставил их и на афише" }],
    [emily, { thread: cover, text: "Love it. Could the title sit lower, closer to the street?" }],
    [marina, { thread: cover, text: "Опустила. Так правда спокойнее" }],
    [anna, { thread: cover, text: "Берём. Спасибо, очень красиво!" }],
  );

  // The text is put together from plain and marked pieces in order. The line breaks around the
  // code block are plain pieces, so they stay outside the mark.
  const [code] = talk.says(
    day(6, "17:40"),
    [
      ilya,
      words(
        "История теперь идёт за человеком, а не за таймером:\n",
        marked("if (listener.distanceTo(lamp) < 12) {\n  story.next();\n}", {
          case: "pre",
          value: { language: "ts" },
        }),
        "\nПопробовать можно командой ",
        marked("npm run walk", { case: "code", value: {} }),
      ),
    ],
    [anna, "То есть можно постоять у витрины и ничего не пропустить?"],
    [ilya, "Именно. Даже пирожок купить"],
  );
  talk.react(code, "👏", vera, oleg);

  // Six kinds of mark in one message: bold, italic, strike, underline, spoiler and blockquote. The
  // numbering and line breaks are plain text between them.
  const [plan] = talk.says(day(5, "10:00"), [
    anna,
    words(
      bold("План до премьеры"),
      "\n1. Запись во дворах: ",
      marked("тихо и без машин", { case: "italic", value: {} }),
      "\n2. ",
      marked("Проверка карты", { case: "strike", value: {} }),
      " Готово раньше срока\n3. ",
      marked("Прогулка для своих", { case: "underline", value: {} }),
      "\nВ конце пути будет ",
      marked("чай с облепихой и гитара", { case: "spoiler", value: {} }),
      "\n",
      marked("Кто любит сюрпризы, не нажимайте", { case: "blockquote", value: {} }),
    ),
  ]);
  // The callback gets the place of the message once it has been sent, and spreads it into the
  // request to say what to pin.
  talk.after(plan, 2, (place) => anna.call.timeline.setPin({ ...place, pinned: true }));
  talk.react(plan, "👍", oleg, marina, ilya, vera, emily);
}

function tellLastDays(
  { story: { day }, cast, stock }: World,
  talk: Talk,
  post: { talk: Talk; said: Said },
): void {
  const { anna, oleg, emily, marina, ilya, vera } = cast;
  // The post comes from another talk and must have been said there before this time. Oleg's
  // comment follows a minute later as a message of its own.
  talk.forwards(day(4, "12:30"), oleg, post.talk, post.said);
  talk.says(day(4, "12:31"), [oleg, "Сорок откликов за утро. Похоже, нас ждут"]);
  talk.says(
    day(3, "19:10"),
    [vera, { text: "Прошла путь после заката", files: [stock.walk] }],
    [marina, { files: [stock.hello] }],
    [emily, "That sunset! I’m rewriting the English intro right now"],
  );

  const [start] = talk.says(day(2, "11:00"), [
    anna,
    {
      poll: {
        question: { text: "Во сколько выходим?" },
        options: texts("19:30, ещё светло", "20:15, фонари только зажглись", "21:00, совсем темно"),
      },
    },
  ]);
  // Three votes for 20:15 and one each for the earlier and later times. Unlike the first poll,
  // this one does not ask for public voters.
  talk.vote(start, 2, marina, vera, oleg);
  talk.vote(start, 1, emily);
  talk.vote(start, 3, ilya);
  // Anna writes the list but Ilya and Marina tick it, which is why others are allowed to complete
  // items.
  const [list] = talk.says(day(2, "11:30"), [
    anna,
    {
      todo: {
        title: { text: "Перед премьерой" },
        items: texts("Зарядить наушники", "Напечатать карту", "Купить облепиху", "Позвать соседей"),
        othersCanAppend: true,
        othersCanComplete: true,
      },
    },
  ]);
  // Item ids count from 1. Ilya (index 0) completes item 1 after 40, Marina (index 1) item 2 after
  // 40 + 90 = 130. Items 3 and 4 are left open.
  [ilya, marina].forEach(({ call }, index) => {
    talk.after(list, 40 + index * 90, (place) =>
      call.timeline.setTodoCompletion({ ...place, itemId: index + 1, completed: true }),
    );
  });
  // Sends three pictures with one caption; the reactions go to the first message of the result.
  const [album] = talk.album(
    day(1, "18:45"),
    marina,
    [stock.photos.quay, stock.photos.bridge, stock.photos.yard],
    "Весь путь: набережная, мост, двор с окнами",
  );
  talk.react(album, "❤️", anna, vera, emily, ilya);
}

function tellToday(
  { story: { ago }, cast }: World,
  talk: Talk,
  roles: ReturnType<typeof openLaunch>["roles"],
): void {
  const { anna, oleg, emily, marina, ilya, vera } = cast;
  // Skips Oleg's link. `tickets` is Emily's message and `sold` is Oleg's count, which he corrects
  // below from seventeen to twenty-one.
  const [, tickets, sold] = talk.says(
    ago(88),
    [oleg, `Страница прогулки открыта: ${TICKETS}`],
    [emily, "The English page is up too. Forty places, and twelve are already gone"],
    [oleg, "Уже семнадцать"],
  );
  talk.after(sold, 4, (place) =>
    oleg.call.timeline.editMessage({ ...place, text: { text: "Уже двадцать одно" } }),
  );
  talk.react(tickets, "🎉", anna, oleg, marina);
  // The quote repeats words of Emily's message exactly. If her text changes, the quote has to
  // change with it.
  const [second] = talk.says(ago(64), [
    anna,
    {
      text: "Тогда открываем и второй вечер",
      reply: tickets,
      quote: "twelve are already gone",
    },
  ]);
  talk.react(second, "🔥", emily, vera);
  talk.says(ago(55), [oleg, { text: "Открыл. Карту и чай умножаю на два", reply: second }]);
  // Anna's last read. The three messages from 21 minutes ago, with the mention of her in the
  // third, come after it.
  talk.reads(ago(30), anna);
  talk.says(
    ago(21),
    [
      ilya,
      {
        // Given as a function so that the role id is read when the message is sent. Evaluated
        // here, while the story is still being queued, it would be undefined.
        text: () =>
          words(
            marked("@Звук", { case: "roleMention", value: { roleId: roles.sound } }),
            ", хватит ли наушников на два вечера?",
          ),
      },
    ],
    [vera, "Хватит. И ещё одни возьмём для того, кто придёт без билета и с собакой"],
    [marina, "@anna, афиша готова. Посмотришь сегодня?"],
  );
  // Covers the five others up to the end and leaves Anna out, so the newest messages stay unread
  // for her.
  talk.reads(ago(9), oleg, emily, marina, ilya, vera);
}
