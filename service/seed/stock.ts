/*
 * Describes the media of the demo data and makes it on request. `makeStock` draws the scenes,
 * decodes the inlined films, computes the sounds and stores everything on the shelf for one owner.
 * The stored files come back under the same keys as the scenes, so the rest of the seed can pick
 * them by name, and `Stock` follows the tables by itself when a scene is added.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { Shelf } from "../media/shelf";
import eveningWalk from "./films/evening-walk.webm?inline";
import roundHello from "./films/round-hello.webm?inline";
import { draw, type Scene } from "./pictures";
import { music, voice } from "./sounds";

/**
 * The order is that of `Scene`, from the sky to what is nearest. `as const` keeps a tuple of
 * exactly four colours; a plain array of strings wouldn't fit the type.
 */
const dusk = ["#141a33", "#c98a4b", "#ffc46b", "#0d1020"] as const;
const mist = ["#9cc5d3", "#e8f1f2", "#6f9ea6", "#2f5d62"] as const;
const warm = ["#f7b267", "#ffe0b5", "#d98e73", "#8c4a4a"] as const;
const plum = ["#2b2f55", "#e58f7b", "#6b4a6e", "#2a2340"] as const;
const fern = ["#123c2f", "#1f5b43", "#7fc08a", "#3f8f63"] as const;
const brick = ["#b8d8e8", "#f6efe2", "#c97b5a", "#7d4a3c"] as const;

/** Small and square. */
const avatars = {
  people: {
    anna: { view: "sea", colors: ["#27335c", "#f0936b", "#ffd9a0", "#1f2a4d"], seed: 4 },
    oleg: { view: "hills", colors: mist, seed: 8 },
    emily: { view: "leaves", colors: fern, seed: 5 },
    marina: { view: "hills", colors: warm, seed: 1 },
    vera: { view: "roofs", colors: plum, seed: 6 },
    lamplighter: { view: "lamps", colors: ["#0c1226", "#3a2f4f", "#ffd27a", "#070a15"], seed: 7 },
    grace: { view: "hills", colors: ["#cfe3d0", "#f4f1de", "#7aa179", "#3c6e4f"], seed: 21 },
    nina: { view: "leaves", colors: ["#5a2a1b", "#8a4023", "#f2b263", "#d9772b"], seed: 12 },
  },
  chats: {
    launch: { view: "lamps", colors: dusk, seed: 3 },
    studio: { view: "roofs", colors: brick, seed: 9 },
    hikes: { view: "hills", colors: ["#8fb8de", "#fdf0d5", "#5f8f7b", "#2c5545"], seed: 33 },
    kino: { view: "sea", colors: ["#3a1f3d", "#b23a48", "#fcb9b2", "#2b1330"], seed: 17 },
  },
} as const satisfies Record<string, Record<string, Scene>>;

/**
 * `satisfies` checks each scene yet keeps the exact keys, which a plain `Record` annotation would
 * widen to any string. No scene here has a size, so they come out at 1080 by 720.
 */
const photos = {
  cover: { view: "lamps", colors: ["#1b1440", "#7b5aa6", "#ffd28a", "#110c28"], seed: 40 },
  quay: { view: "sea", colors: ["#1f2a4d", "#d9825b", "#ffe0a8", "#182241"], seed: 41 },
  bridge: { view: "lamps", colors: ["#0f2a3a", "#5b8a8f", "#ffe6a0", "#0a1a22"], seed: 42 },
  yard: { view: "roofs", colors: plum, seed: 43 },
  card: { view: "lamps", colors: dusk, seed: 44 },
  roofs: { view: "roofs", colors: brick, seed: 45 },
  valley: { view: "hills", colors: mist, seed: 46 },
  ridge: { view: "hills", colors: warm, seed: 47 },
  plant: { view: "leaves", colors: fern, seed: 48 },
} as const satisfies Record<string, Scene>;

/**
 * Spread into each cover; it holds because the covers are made without a `side`, which would
 * override it.
 */
const wide = { width: 1200, height: 600 };
/** The covers of the news. */
const covers = {
  welcome: { view: "sea", colors: ["#24305e", "#f2a65a", "#ffe3ae", "#1a2347"], seed: 51, ...wide },
  meetings: {
    view: "lamps",
    colors: ["#12203f", "#6d7fb3", "#ffdf9e", "#0b1430"],
    seed: 52,
    ...wide,
  },
  lists: {
    view: "leaves",
    colors: ["#17313a", "#2f6f73", "#9ad1b0", "#5ba88c"],
    seed: 53,
    ...wide,
  },
} as const satisfies Record<string, Scene>;

/**
 * Fields are split by semicolons, and the spaces within sums group thousands. The byte order mark
 * that tells readers the text is UTF-8 is put in front on storing.
 */
const budget = `Статья;План;Готово
Запись голосов;48 000;да
Музыка;30 000;да
Маршрут и карта;22 000;да
Обложка и афиши;18 500;нет
Чай для первых гостей;4 000;нет
`;

/** Makes the files of the demo data and puts them on the shelf, all at once. */
export async function makeStock(shelf: Shelf, owner: string) {
  const picture = async (fileName: string, scene: Scene): Promise<MediaFile> => {
    // Settled once for both the drawing and the stored metadata, so the two can't differ.
    const { width = 1080, height = 720 } = scene;
    const bytes = await draw({ ...scene, width, height });
    return shelf.store(owner, bytes, { mime: "image/jpeg", fileName, image: { width, height } });
  };
  const pictures = async <Name extends string>(scenes: Record<Name, Scene>, side?: number) => {
    const made = Object.entries<Scene>(scenes).map(async ([name, scene]) => {
      // Spread after the scene, so it wins: a side of 400 makes a square of 400 by 400.
      const size = side ? { width: side, height: side } : {};
      return [name, await picture(`${name}.jpg`, { ...scene, ...size })];
    });
    // `Object.fromEntries` forgets the names, and the cast brings them back.
    return Object.fromEntries(await Promise.all(made)) as Record<Name, MediaFile>;
  };
  // `address` is a data URL, and what follows its first comma is the film in base64. Size and
  // duration are not read from the film: replacing one means correcting the numbers here and in
  // the call.
  const film = (
    fileName: string,
    address: string,
    width: number,
    height: number,
    isRound = false,
  ) =>
    shelf.store(owner, Buffer.from(address.slice(address.indexOf(",") + 1), "base64"), {
      mime: "video/webm",
      fileName,
      image: { width, height },
      video: { durationSeconds: isRound ? 3.9 : 5.9, isRound },
    });
  // What remains besides the bytes, duration and waveform, goes into the audio metadata as it is.
  const { bytes: spoken, ...voiceMeta } = voice(9);
  // Both sounds are computed before any storing begins. The tune has 18 × 16,000 samples of two
  // bytes and a header of 44, so 576,044 bytes.
  const { bytes: played, durationSeconds } = music(18);
  // The names on the left match the list by position, so both have to change together. One failure
  // rejects the whole stock, though files already stored are not taken back here.
  const [people, chats, shots, news, walk, hello, note, theme, sheet] = await Promise.all([
    pictures(avatars.people, 400),
    pictures(avatars.chats, 400),
    pictures(photos),
    pictures(covers),
    film("Вечерняя прогулка.webm", eveningWalk, 640, 360),
    film("hello.webm", roundHello, 360, 360, true),
    shelf.store(owner, spoken, {
      mime: "audio/wav",
      fileName: "voice.wav",
      audio: { ...voiceMeta, isVoice: true },
    }),
    shelf.store(owner, played, {
      mime: "audio/wav",
      fileName: "Тихие улицы.wav",
      audio: { durationSeconds, title: "Тихие улицы (черновик)", performer: "Вера Громова" },
    }),
    shelf.store(owner, new TextEncoder().encode(`\ufeff${budget}`), {
      mime: "text/csv",
      fileName: "Смета запуска.csv",
    }),
  ]);
  return { people, chats, photos: shots, news, walk, hello, note, theme, sheet };
}

export type Stock = Awaited<ReturnType<typeof makeStock>>;
