/** What can be said of a made-up participant in the address of the page. */
export const traits = {
  camera: "a picture of the person",
  frozen: "a camera that is switched off but not taken back",
  screen: "shares a screen",
  muted: "the microphone is off",
  speaks: "speaks",
  hand: "the hand is up",
  moderator: "may give and take rights",
  owner: "the user only: may do everything in the chat",
  role: "has two roles in the chat",
  game: "plays a game",
  sound: "plays a sound of the soundboard",
  music: "sends the sound of a program",
  reacts: "has just sent three reactions",
  guest: "came by a link, without an account",
  bot: "a bot with a panel",
  lost: "the connection is lost",
  away: "was in the room and fell out of it",
  verified: "a verified name",
} as const;

export type Trait = keyof typeof traits;
export type Traits = ReadonlySet<Trait>;

const isTrait = (word: string): word is Trait => Object.hasOwn(traits, word);

/** Who is in the room when only their number is given: a lively, mixed call. */
const mixed = [
  "camera owner",
  "camera speaks",
  "screen camera moderator",
  "camera hand",
  "muted game role",
  "camera muted",
  "muted",
  "camera reacts",
  "moderator",
  "",
  "camera muted",
  "guest muted",
];

/**
 * "5" is five mixed people; "camera,muted+hand" is one with a camera, and one who is muted and has a
 * hand up. The first is the user.
 */
export function parsePeople(text: string): Traits[] {
  const count = Number(text);
  const people = Number.isInteger(count)
    ? Array.from({ length: count }, (_, index) => mixed[index % mixed.length] ?? "")
    : text.split(",");
  return people.map((words) => new Set(words.split(/[ +]/).filter(isTrait)));
}
