/*
 * Creates Anna's bot inside the talk's opening step, then has her write to it and press a button
 * in an answer.
 */
import { adoptDemoBot } from "../../bots/demo-bot";
import { introduction } from "../../bots/lamplighter";
import type { Engine } from "../../core/engine";
import { idText } from "../../core/ids";
import { refOf, Talk } from "../talk";
import type { World } from "../world";

/** Anna's bot, which answers everybody who writes to it. */
export function tellLamplighter(engine: Engine, { story, cast, stock }: World): Talk {
  const { anna } = cast;
  const { day, ago } = story;
  // The bot's user id from the first reply is used in all later calls. The bot is adopted before
  // the chat is requested, so that is done by the time Anna writes.
  const talk = new Talk(story, day(8, "19:00"), async () => {
    const { displayName, bio, commands } = introduction("ru");
    const handle = "lamplighter_bot";
    const { bot } = await anna.call.bot.createBot({ handle, displayName, bio });
    const botUserId = bot?.user?.id;
    await anna.call.bot.registerBotCommands({ botUserId, commands });
    await anna.call.bot.updateBot({ botUserId, avatarFile: refOf(stock.people.lamplighter) });
    engine.transact((tx) => adoptDemoBot(tx, idText(botUserId)));
    return (await anna.call.invite.requestDm({ userId: botUserId })).chat;
  });
  talk.says(day(8, "19:01"), [anna, "Привет!"]);
  const [lamps] = talk.says(ago(205), [anna, "Фонари"]);
  // The target is the id right after Anna's message, which has to be the bot's answer with a
  // component "lamp0". Another message written in between would take that id and break the step.
  talk.after(lamps, 1, ({ timelineId, msgId }) =>
    anna.call.timeline.submitInteraction({ timelineId, msgId: msgId + 1n, componentId: "lamp0" }),
  );
  talk.says(ago(203), [anna, "Куда пойти"]);
  talk.reads(ago(202), anna);
  return talk;
}
