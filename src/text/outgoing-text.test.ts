/*
 * Sends typed text through the whole preparation and compares the outcome as a flat list: the text
 * first, then a line for each entity with its kind and the words it covers. The cases go from
 * markup alone to entities that come with the input, then to edits of an older message, and end
 * with mentions, tags and mail addresses that are found without markup. Since the lists are
 * compared as they stand, the order of the entities is checked too.
 */
import { fromBinary, toBinary } from "@bufbuild/protobuf";
import {
  type FormattedText,
  FormattedTextSchema,
  type MessageEntity,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { describe, expect, test } from "vitest";
import { randomUuid, uuidToString } from "@/schema/ids";
import {
  formattedText,
  mentionEntity,
  mentionNameEntity,
  plainEntity,
  preEntity,
  roleMentionEntity,
} from "./formatted-text";
import { prepareOutgoingText } from "./outgoing-text";

/** What is sent, with each entity as its kind and the text it covers. */
function sent(input: string, entities: MessageEntity[] = [], edited?: FormattedText) {
  const prepared = prepareOutgoingText(input, entities, edited);
  // Turns undefined into null, which the cases for empty input expect.
  if (!prepared) return null;
  const { text } = prepared;
  // The words are cut from the sent text and not from the input, so an offset that wasn't moved
  // along with removed markers shows up as wrong words.
  return [
    text,
    ...prepared.entities.map(
      ({ kind, offset, length }) => `${kind.case}: ${text.slice(offset, offset + length)}`,
    ),
  ];
}

/** An entity over the first place where `part` stands in `text`. */
const over = (
  text: string,
  part: string,
  make: (offset: number, length: number) => MessageEntity,
) => make(text.indexOf(part), part.length);
/**
 * Takes the kind first and the place later, which gives the shape that `over` calls.
 */
const style = (name: Parameters<typeof plainEntity>[0]) => (offset: number, length: number) =>
  plainEntity(name, offset, length);

describe("markup", () => {
  // Only the first line of a quote needs a blank or a line feed after ">". In "a\n> **b**\n>c\nd"
  // the quote starts at output offset 2 and covers 7 characters; the line feed before "d" is
  // dropped, because the end of the quote stands for it.
  test.each<[name: string, input: string, ...expected: string[]]>([
    [
      "each pair",
      "**a** __b__ ~~c~~ ||d|| `e`",
      "a b c d e",
      "bold: a",
      "italic: b",
      "strike: c",
      "spoiler: d",
      "code: e",
    ],
    ["not over lines", "**a\nb**", "**a\nb**"],
    ["not around nothing", "****", "****"],
    ["not without an end", "**a `b [c](d", "**a `b [c](d"],
    ["doesn't nest", "**a __b__**", "a __b__", "bold: a __b__"],
    ["inside a word", "in__s__ide", "inside", "italic: s"],
    ["white space around it", "  **a**  ", "a", "bold: a"],
    ["quote", "a\n> **b**\n>c\nd", "a\n**b**\ncd", "blockquote: **b**\nc"],
    ["quote of an empty line", ">\n> a", "a", "blockquote: a"],
    ["no quote without a blank", ">a", ">a"],
    ["no quote within a line", "a > b", "a > b"],
    ["fence with a language", "a ```ts\r\n**b**\r\n``` c", "a **b** c", "pre: **b**"],
    [
      "fence before a line that is no language",
      "```const answer = questions.find(({ id }) => id);\nreply();```",
      "const answer = questions.find(({ id }) => id);\nreply();",
      "pre: const answer = questions.find(({ id }) => id);\nreply();",
    ],
    ["fence in a line", "```a```\nb", "a\nb", "pre: a"],
    ["fence that isn't closed", "```a`", "``a", "code: a"],
    ["empty fence", "a``````", "a"],
    ["link", "[a **b**](www.x.org/?q=1)", "a **b**", "textUrl: a **b**"],
    ["link in capitals", "[a](HTTPS://x.org)", "a", "textUrl: a"],
    [
      "no link to other schemes",
      "[a](javascript:b) [c](http://)",
      "[a](javascript:b) [c](http://)",
    ],
    [
      "addresses and handles stay whole",
      "https://x.org/__init__.py @dev__ops__x __a__",
      "https://x.org/__init__.py @dev__ops__x a",
      "mention: @dev__ops__x",
      "italic: a",
    ],
    ["addresses of mail too", "a__b__c@x.org", "a__b__c@x.org", "email: a__b__c@x.org"],
    ["around such an address", "**a@x.org**", "a@x.org", "bold: a@x.org"],
    ["around an address", "**https://x.org**", "https://x.org", "bold: https://x.org"],
    ["around a handle", "__@ann__", "@ann", "italic: @ann"],
  ])("%s", (_, input, ...expected) => {
    expect(sent(input)).toEqual(expected);
  });

  test("languages and addresses are kept as typed", () => {
    const kinds = prepareOutgoingText("```Type Script \na```[b](WWW.x.org)", [])?.entities.map(
      ({ kind }) => kind.value,
    );
    // Compares only the named fields, so the values may carry others.
    expect(kinds).toMatchObject([{ language: "Type Script" }, { url: "WWW.x.org" }]);
  });

  // Six backticks are an empty fence: opening and closing are removed, nothing lies between them,
  // and no text is left to send.
  test.each([" \n\ufeff\u3000", "``````", ""])("nothing is sent for %j", (input) => {
    expect(sent(input)).toBeNull();
  });
});

describe("given entities", () => {
  test("move with their text and vanish with their markers", () => {
    // The markers at 0 to 2 and 6 to 8 go, so "one" moves from 2 to 0. The italic range 6 to 11
    // becomes 4 to 7 and covers just "two". The first strike covers only a marker and shrinks to
    // nothing; the second reaches past the 21 characters of the input and is left out.
    const input = "> one\n> two **three**";
    const entities = [
      over(input, "one", style("bold")),
      over(input, "> two", style("italic")),
      plainEntity("strike", 0, 2),
      plainEntity("strike", 0, 900),
    ];
    // The quote comes before the bold text at the same offset, although the parser lists given
    // entities ahead of those it finds: the longer one has to lead.
    expect(sent(input, entities)).toEqual([
      "one\ntwo **three**",
      "blockquote: one\ntwo **three**",
      "bold: one",
      "italic: two",
    ]);
  });

  const [userId, roleId] = [randomUuid(), randomUuid()];
  // A row holds the input, the part under a given entity, how to make that entity, and the
  // outcome. In "**a b**c d**" the code covers 4 to 8, so the marker at 5 can't close the bold
  // text and the one at 10 does. A line feed inside code doesn't end a line of a quote either,
  // which is why "> b" keeps its sign.
  test.each<
    [input: string, literal: string, (offset: number, length: number) => MessageEntity, ...string[]]
  >([
    ["see __init__ now", "__init__", style("code"), "see __init__ now", "code: __init__"],
    ["f(**a, **b)", "f(**a, **b)", style("code"), "f(**a, **b)", "code: f(**a, **b)"],
    ["@dev__ops__x", "@dev__ops__x", mentionEntity, "@dev__ops__x", "mention: @dev__ops__x"],
    [
      "[A](www.b.c)",
      "[A](www.b.c)",
      (...at) => mentionNameEntity(userId, ...at),
      "[A](www.b.c)",
      "mentionName: [A](www.b.c)",
    ],
    ["@`x`", "@`x`", (...at) => roleMentionEntity(roleId, ...at), "@`x`", "roleMention: @`x`"],
    [
      "```a\n> b```",
      "```a\n> b```",
      (...at) => preEntity("", ...at),
      "```a\n> b```",
      "pre: ```a\n> b```",
    ],
    ["**a b**c d**", "b**c", style("code"), "a b**c d", "bold: a b**c d", "code: b**c"],
    ["> a\n> b\nc", "\n> b", style("code"), "a\n> bc", "blockquote: a\n> b", "code: \n> b"],
  ])("names and code are no markup: %s", (input, literal, make, ...expected) => {
    expect(sent(input, [over(input, literal, make)])).toEqual(expected);
  });

  test("people and roles survive the way over the wire", () => {
    // The blanks inside the markers end up at the edges of the message, so trimming has to shorten
    // the bold range together with the text.
    const input = "** Ann, devs **";
    const entities = [
      over(input, "Ann", (...at) => mentionNameEntity(userId, ...at)),
      over(input, "devs", (...at) => roleMentionEntity(roleId, ...at)),
    ];
    const prepared = prepareOutgoingText(input, entities);
    if (!prepared) throw new Error("nothing to send");
    // Writing and reading the bytes shows that the ids are stored in a form the schema can carry,
    // not only one that looks right in memory.
    const arrived = fromBinary(FormattedTextSchema, toBinary(FormattedTextSchema, prepared));
    // Mentions are named by their id and other entities by their kind, so one list checks both
    // order and ids.
    const ids = arrived.entities.map(({ kind }) => {
      if (kind.case === "mentionName") return uuidToString(kind.value.userId);
      return kind.case === "roleMention" ? uuidToString(kind.value.roleId) : kind.case;
    });
    expect([arrived.text, ids]).toEqual(["Ann, devs", ["bold", userId, roleId]]);
  });
});

describe("an edited message", () => {
  // Typed anew, this would lose its underscores and make "var" italic.
  const name = "call my__var__name";
  // Holds a fence and ends with a carriage return. Newly typed, the inner backticks would close
  // the block after "a"; as old text they are literal, and the return before the last fence stays
  // in the code.
  const code = "a```\r";
  // The second column is the message before the edit, the third what the input holds now. For "a
  // *b** c" turned into "a **b** c" only the star at 3 is new: it completes the marker at 2, which
  // then pairs with the old one at 5. In "2**3 is 8 **now**" there are three markers, an odd
  // number, so the old one stays literal and the two new ones pair.
  test.each<[what: string, edited: FormattedText, input: string, ...expected: string[]]>([
    ["isn't read again", formattedText(name), name, name],
    [
      "is read where it is new",
      formattedText(name),
      `${name} __now__`,
      `${name} now`,
      "italic: now",
    ],
    [
      "is read between old parts",
      formattedText("a**b c**d"),
      "a**b __x__c**d",
      "a**b xc**d",
      "italic: x",
    ],
    ["gets the marker that was forgotten", formattedText("a **b"), "a **b**", "a b", "bold: b"],
    ["gets the one before it", formattedText("b|| c"), "||b|| c", "b c", "spoiler: b"],
    ["gets a missing backtick", formattedText("a `b c"), "a `b` c", "a b c", "code: b"],
    [
      "gets the end of its code",
      formattedText("a__b__\n```ts\na = 1\nb = **"),
      "a__b__\n```ts\na = 1\nb = **\n```",
      "a__b__\na = 1\nb = **",
      "pre: a = 1\nb = **",
    ],
    ["gets half of a marker", formattedText("a *b** c"), "a **b** c", "a b c", "bold: b"],
    [
      "keeps an old marker beside a new pair",
      formattedText("2**3 is 8"),
      "2**3 is 8 **now**",
      "2**3 is 8 now",
      "bold: now",
    ],
    [
      "keeps an address whole",
      formattedText("www.x.org/a__b c"),
      "www.x.org/a__b __c",
      "www.x.org/a__b __c",
    ],
    ["gets a quote of one line", formattedText("a\n>b"), "> a\n>b", "a>b", "blockquote: a"],
    [
      "keeps its code",
      formattedText(`x__y__${code}!`, [preEntity("ts", 6, code.length)]),
      `x__y__\`\`\`ts\n${code}\n\`\`\`!`,
      `x__y__${code}!`,
      `pre: ${code}`,
    ],
    [
      "has code changed inside",
      formattedText("a = 1", [preEntity("py", 0, 5)]),
      "```py\na = 12\n```",
      "a = 12",
      "pre: a = 12",
    ],
  ])("%s", (_, edited, input, ...expected) => {
    expect(sent(input, [], edited)).toEqual(expected);
  });
});

// Lengths are tested at their limits: a handle of 32 letters is found and one of 33 isn't found at
// all, while a tag of 70 is cut to its first 64. A sign right after a letter, as in "e@fg" or
// "US$X", starts nothing, and neither does one inside a web address.
test.each<[input: string, ...found: string[]]>([
  ["write to ann.b@x.org. Or c@d", "email: ann.b@x.org"],
  ["a@x.co.uk, b", "email: a@x.co.uk"],
  ["@ab (@cd) e@fg @@hi @j", "mention: @ab", "mention: @cd"],
  [`@${"a".repeat(32)} @${"b".repeat(33)}`, `mention: @${"a".repeat(32)}`],
  [`#a ## #${"b".repeat(70)}`, "hashtag: #a", `hashtag: #${"b".repeat(64)}`],
  ["$ABCDEFGH $ABCDEFGHI $ab US$X", "cashtag: $ABCDEFGH"],
  ["https://x.org/@ann#top www.x.org/#a @bob", "mention: @bob"],
])("finds addresses, mentions and tags: %s", (input, ...found) => {
  expect(sent(input)).toEqual([input, ...found]);
});

test("nothing is found inside given entities", () => {
  // The code comes from the backticks here, not from the empty list: detection runs after parsing
  // and leaves alone what markup already covers.
  expect(sent("`@ann` #b", [])).toEqual(["@ann #b", "code: @ann", "hashtag: #b"]);
});
