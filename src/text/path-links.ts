/*
 * Turns the text of a path link into the id of a route and its parameters. Each template in the
 * list is compiled once, when the module loads, into an expression for the whole text; matching
 * then tries these in list order and returns null when none fits. The same list gives the type of
 * the ids, so routes and types can't drift apart.
 */
import { FeedbackCategory } from "@proto/ulmera/v1/domain/feedback_pb";

/**
 * Path links are the small route language of news posts: "settings/privacy", "chat/@team/pinned".
 * The catalogue says what exists; the first entry that fits is meant.
 */

export const PATH_LINK_SETTINGS_SECTIONS = [
  "security",
  "privacy",
  "bots",
  "notifications",
  "appearance",
  "soundboard",
  "appDetection",
  "folders",
  "downloads",
  "hotkeys",
  "autostart",
  "about",
  "dev",
] as const;
export const PATH_LINK_CREATE_KINDS = ["group", "channel", "forum", "private", "join"] as const;
export const PATH_LINK_FEEDBACK_CATEGORIES = ["bug", "idea", "other"] as const;

/**
 * An enum brings its own allowed words; the other kinds name a shared expression.
 */
export type PathLinkParam =
  { kind: "handle" | "number" | "text" } | { kind: "enum"; values: readonly string[] };

export type PathLinkPattern = {
  id: string;
  template: string;
  /**
   * A placeholder without an entry here is read as text.
   */
  params?: Readonly<Record<string, PathLinkParam>>;
};

const handle = { handle: { kind: "handle" } } as const;

/**
 * `as const` keeps each id as a literal type, which PathLinkId is built from, while `satisfies`
 * still checks the shape of the entries.
 */
export const PATH_LINK_PATTERNS = [
  { id: "hub", template: "hub" },
  { id: "hub.news", template: "hub/news" },
  { id: "chats", template: "chats" },
  { id: "search", template: "search/:query", params: { query: { kind: "text" } } },
  { id: "folder.archive", template: "folder/archive" },
  { id: "folder.contacts", template: "folder/contacts" },
  {
    id: "settings",
    template: "settings/:section",
    params: { section: { kind: "enum", values: PATH_LINK_SETTINGS_SECTIONS } },
  },
  {
    id: "new",
    template: "new/:kind",
    params: { kind: { kind: "enum", values: PATH_LINK_CREATE_KINDS } },
  },
  { id: "feedback", template: "feedback" },
  {
    id: "feedback.category",
    template: "feedback/:category",
    params: { category: { kind: "enum", values: PATH_LINK_FEEDBACK_CATEGORIES } },
  },
  { id: "me", template: "me" },
  { id: "user", template: "user/:handle", params: handle },
  { id: "chat", template: "chat/:handle", params: handle },
  { id: "chat.info", template: "chat/:handle/info", params: handle },
  { id: "chat.events", template: "chat/:handle/events", params: handle },
  { id: "chat.pinned", template: "chat/:handle/pinned", params: handle },
  { id: "chat.scheduled", template: "chat/:handle/scheduled", params: handle },
  { id: "chat.settings", template: "chat/:handle/settings", params: handle },
  { id: "chat.topics", template: "chat/:handle/topics", params: handle },
  {
    id: "chat.message",
    template: "chat/:handle/msg/:msg",
    params: { ...handle, msg: { kind: "number" } },
  },
] as const satisfies readonly PathLinkPattern[];

export type PathLinkId = (typeof PATH_LINK_PATTERNS)[number]["id"];

/** Handles may be shorter here than in share links. */
const PATH_LINK_PARAM_PATTERNS = {
  handle: "@?[A-Za-z][A-Za-z0-9_]{1,31}",
  number: "[0-9]{1,20}",
  text: "[^/]{1,200}",
};

/** A whole-text expression with a named group for each parameter. Templates are plain words. */
export function compilePathLinkPattern({ template, params }: PathLinkPattern): RegExp {
  // Each ":name" becomes a named group: "new/:kind" turns into
  // "new/(?<kind>group|channel|forum|private|join)".
  const source = template.replace(/:(\w+)/g, (_, name: string) => {
    const param = params?.[name] ?? { kind: "text" };
    // The values go in unescaped, so they must be words without special signs. The group also
    // keeps "|" from splitting the rest of the template.
    return `(?<${name}>${param.kind === "enum" ? param.values.join("|") : PATH_LINK_PARAM_PATTERNS[param.kind]})`;
  });
  // Without both anchors "hub" would also fit "hub/news" and, standing first, win.
  return new RegExp(`^${source}$`);
}

/**
 * The expressions have no global flag, so `exec` remembers no position and they can be used again
 * for each link.
 */
const catalogue = PATH_LINK_PATTERNS.map((pattern) => ({
  id: pattern.id,
  expression: compilePathLinkPattern(pattern),
}));

/** The meant entry and its parameters, as they stand in the link. */
export function matchPathLink(
  text: string,
): { id: PathLinkId; params: Readonly<Record<string, string>> } | null {
  for (const { id, expression } of catalogue) {
    const match = expression.exec(text);
    // A template without parameters has no groups; spreading undefined gives an empty object.
    // Values aren't decoded.
    if (match) return { id, params: { ...match.groups } };
  }
  return null;
}

/**
 * Accepts any string, because the word may come from elsewhere than a matched link; what isn't
 * "idea" or "other" counts as BUG.
 */
export function feedbackCategoryOf(category: string): FeedbackCategory {
  if (category === "idea") return FeedbackCategory.IDEA;
  return category === "other" ? FeedbackCategory.OTHER : FeedbackCategory.BUG;
}
