/*
 * Queues the direct chats of the story and hands back the three that other code goes on to use.
 * Each chat is opened by one person's request to another, then filled with messages and read marks
 * at fixed times. The privacy changes come late on purpose of order: the chats between Emily and
 * others are opened before she limits who may write to her. Kate's request stands apart, because
 * it is sent while Anna's setting is narrowed for a moment.
 */
import { PrivacyAudience } from "@proto/ulmera/v1/domain/user_pb";
import { randomUuid } from "@/wire/ids";
import { idOf } from "../../core/ids";
import type { Person } from "../cast";
import type { Story } from "../story";
import { Talk } from "../talk";
import { words } from "../words";
import type { World } from "../world";

/**
 * The request is made as `from` when the story reaches `time`, and the chat in the reply becomes
 * the talk's chat. Several callers give the first message the same time as the opening, so the
 * opening has to be queued first.
 */
const openDirect = (story: Story, time: number, from: Person, to: Person) =>
  new Talk(
    story,
    time,
    async () => (await from.call.invite.requestDm({ userId: idOf(to.id) })).chat,
  );

/** The direct chats, and who asks for one. */
export function tellDirectChats(world: World): { oleg: Talk; marina: Talk; emily: Talk } {
  const { story, cast } = world;
  const { anna, emily, tom, pavel, kate } = cast;
  const { day, ago } = story;

  // Not returned: nothing outside this function needs the chat with Pavel, or the one with Tom
  // below.
  const former = openDirect(story, day(25, "17:00"), pavel, anna);
  former.says(
    day(25, "17:00"),
    [pavel, "Привет! Договорился с двориком у библиотеки, пускают до десяти"],
    [anna, "Ты волшебник"],
  );
  former.reads(day(24, "09:00"), anna, pavel);

  const welcome = openDirect(story, day(2, "10:30"), emily, tom);
  welcome.says(
    day(2, "10:30"),
    [emily, "Welcome aboard, Tom! Ask me anything, except where the good scissors are"],
    [tom, "Thank you! Where are the good scissors?"],
    [emily, "…"],
  );
  welcome.reads(ago(170), tom, emily);

  // From now on strangers have to ask Emily first, and Kate asks Anna while she is just as careful.
  const allow = ({ call }: Person, privacyDm: PrivacyAudience) =>
    call.user.updateSettings({ privacyDm });
  // Emily's chats with Anna (day 12) and Tom (day 2) are already open by now, so neither has to be
  // requested under the new setting.
  story.at(day(1, "09:00"), () => allow(emily, PrivacyAudience.CONTACTS));
  // One step with three awaited calls keeps their order. Kate is not among the contacts that Anna
  // adds, so her request meets the narrowed setting; if the calls ran at the same time, it could
  // arrive before the change or after it is undone.
  story.at(ago(143), async () => {
    await allow(anna, PrivacyAudience.CONTACTS);
    const message = "Hi Anna! I write about cities on foot. May I join the first walk?";
    await kate.call.invite.requestDm({ userId: idOf(anna.id), message });
    await allow(anna, PrivacyAudience.EVERYBODY);
  });
  return { oleg: tellOleg(world), marina: tellMarina(world), emily: tellEmily(world) };
}

function tellOleg({ story, cast }: World): Talk {
  const { anna, oleg } = cast;
  const { day, ago } = story;
  // Opened on day 36 although the first messages here are from day 5. Those end just before the
  // call between the two at 21:20.
  const talk = openDirect(story, day(36, "09:30"), anna, oleg);
  talk.says(
    day(5, "21:10"),
    [oleg, "Ты тоже слышишь гул в третьем треке или мне пора спать?"],
    [anna, "Это холодильник. Твой"],
    [oleg, "Точно. Выключил, стало грустно, включил обратно"],
  );
  talk.says(
    ago(101),
    [oleg, "Карта теперь работает без сети. Проверил в метро, между станциями"],
    [anna, "Отлично! И как там, между станциями?"],
    [oleg, "Темно, но маршрут построен"],
  );
  talk.reads(ago(92), anna, oleg);
  story.at(ago(36), async () => {
    // Read inside the step, because the timeline is known once the chat has been opened.
    const { timelineId } = talk.chat;
    const text = { text: "Давай завтра пройдём весь маршрут вдвоём, с секундомером и" };
    // Sets the draft and the scheduled message side by side in one timeline; the draft stops in
    // the middle of a sentence.
    await anna.call.timeline.setDraft({ draft: { timelineId, text } });
    // Day -1 lies one day ahead, so the message is due tomorrow at 09:00. The random id is new on
    // each run.
    await anna.call.timeline.scheduleMessage({
      timelineId,
      randomId: idOf(randomUuid()),
      text: { text: "Доброе утро! Секундомер у меня, термос у тебя" },
      sendAtMs: BigInt(day(-1, "09:00")),
    });
  });
  return talk;
}

function tellMarina({ story, cast, stock }: World): Talk {
  const { anna, marina } = cast;
  const { day, ago } = story;
  const talk = openDirect(story, day(34, "12:00"), anna, marina);
  talk.says(
    day(2, "17:30"),
    [marina, "Какой синий? Тот, что «перед дождём», или тот, что «уже можно домой»?"],
    [anna, "Уже можно домой"],
    [marina, "Так и знала 💙"],
  );
  // Anna reads up to 60 minutes ago. The poster and the line after it come 16 minutes ago, and no
  // later read here covers them.
  talk.reads(ago(60), anna, marina);
  talk.says(
    ago(16),
    [marina, { text: "Афиша с тем самым синим", files: [stock.photos.card] }],
    [marina, "Если нравится, отдаю в печать"],
  );
  return talk;
}

function tellEmily({ story, cast }: World): Talk {
  const { anna, emily } = cast;
  const { day, ago } = story;
  const talk = openDirect(story, day(12, "15:00"), anna, emily);
  talk.says(
    day(12, "15:00"),
    [anna, "Hi Emily! We need an English voice that isn’t in a hurry. Is that you?"],
    [emily, "I once missed a train because of a nice cloud. So, yes"],
  );
  // The result holds the messages in the order given, so the first one is Emily's question about
  // stop seven, and Anna's reaction goes there.
  const [proof] = talk.says(
    ago(125),
    [emily, words("Stop seven: “the bakery that never closes”. It closes at nine. Shall we lie?")],
    [anna, "“The bakery that hates to close”?"],
    [emily, "Perfect. That’s why you’re the producer"],
  );
  talk.react(proof, "😄", anna);
  talk.reads(ago(110), anna, emily);
  return talk;
}
