/*
 * Puts the whole demo together: it makes the people and their files, lets each part plan its steps
 * on one shared Story, and then plays that story. The parts depend on each other through what they
 * return, such as the talks that the meetings, the desk and the calls build on. A part that needs
 * another's talk has to be called after it. Anything planned must be on the story before play is
 * awaited at the end.
 */
import type { Engine } from "../core/engine";
import { accountRemovals } from "../identity/removal";
import type { Shelf } from "../media/shelf";
import { linkPreviews } from "../messages/link-previews";
import { WebPages } from "../messages/web-pages/web-pages";
import { introduceCast, makeCast } from "./cast";
import { arrangeDesk } from "./chats/annas-desk";
import { tellCalls } from "./chats/calls";
import { tellDirectChats } from "./chats/direct";
import { tellEverydayChats } from "./chats/everyday";
import { tellLamplighter } from "./chats/lamplighter";
import { TICKETS, tellLaunch } from "./chats/launch";
import { tellMeetings } from "./chats/meetings";
import { tellPublicChats } from "./chats/public-chats";
import { tellStudioNotes } from "./chats/studio-notes";
import { tellWorkshop } from "./chats/workshop";
import { tellNews } from "./news";
import { makeStock } from "./stock";
import { Story } from "./story";
import type { Ground, World } from "./world";

/** Fills the service with people and chats to try it with, through the calls that clients make. */
export async function tellDemo({ engine, methods, media }: Ground): Promise<void> {
  const story = new Story(engine.clock);
  const cast = await makeCast(engine, methods);
  // The files are made for Anna's account, so the cast has to exist first.
  const stock = await makeStock(media.shelf, cast.anna.id);
  const world: World = { story, cast, stock };
  introduceCast(engine, world);
  // The launch chat receives this channel post, so the channel is told before it.
  const post = tellStudioNotes(engine, world);
  const launch = tellLaunch(world, post);
  const workshop = tellWorkshop(world);
  const everyday = tellEverydayChats(world);
  const direct = tellDirectChats(world);
  tellPublicChats(world);
  tellLamplighter(engine, world);
  tellMeetings(engine, world, { launch, lunch: everyday.lunch, emily: direct.emily });
  // Spreading passes on the talks under the names that the everyday and direct chats return them
  // by. Renaming one there changes what arrives here.
  arrangeDesk(world, { launch, studio: post.talk, workshop, ...everyday, ...direct });
  tellCalls(world, { launch, ...direct });
  tellNews(engine, world);
  closeAccount(engine, world);
  showCard(engine, media.shelf, world);
  // The last call, and the one that tellDemo waits for: a part added below it would miss the
  // story.
  await story.play();
}

/** Pavel has left for good: his messages stay under a deleted account. */
function closeAccount(engine: Engine, { story, cast }: World): void {
  const time = story.day(10, "18:00");
  story.at(time, () => {
    // The deletion time equals the time of this step, so the account is already due when the
    // removals run right after. Setting it later than the step would leave Pavel's account in
    // place.
    engine.database.run("UPDATE accounts SET deleteAtMs = ? WHERE id = ?", time, cast.pavel.id);
    return accountRemovals(engine).run(engine.clock.now(), new AbortController().signal);
  });
}

/** The card of the one linked page, which isn't on the web. */
function showCard(engine: Engine, shelf: Shelf, { story, stock }: World): void {
  // A page store of its own, used for this one run. The card is set under the TICKETS link
  // beforehand, so the previews can find it there.
  const pages = new WebPages(shelf, null);
  pages.set(TICKETS, {
    siteName: "Quiet Streets",
    title: "Тихие улицы: первая вечерняя прогулка",
    description: "Девяносто минут, одиннадцать остановок и по фонарю на каждую. Начало в 20:15",
    photoFileId: stock.photos.card.id,
    type: "photo",
  });
  // The previews run as a step of the story, while the page is filled in at once, before the story
  // plays. The signal belongs to a controller that nobody keeps, so this run is never aborted.
  story.at(story.ago(85), () =>
    linkPreviews(engine, pages).run(engine.clock.now(), new AbortController().signal),
  );
}
