/*
 * Turns a text and its entities into React nodes. Entities that don't fit the text are dropped,
 * and the rest are put in order and nested into a tree. Two functions then call each other down
 * that tree: one walks the plain runs and nodes of a range, the other wraps a node's content in
 * its element. A context goes down with them and tells how deep they are and whether a link is
 * already open. Plain runs may still get links of their own from the web addresses in them.
 */
import type { MessageEntity } from "@proto/ulmera/v1/domain/timeline_pb";
import { type CSSProperties, Fragment, type ReactNode } from "react";
import { uuidToString } from "@/schema/ids";
import { linkRun } from "@/text/auto-entities";
import { type EntityNode, nestEntities, piecesOf } from "@/text/entity-tree";
import { inCanonicalOrder, validEntities } from "@/text/formatted-text";
import { CodeBlock } from "./CodeBlock";
import { CollapsibleQuote } from "./CollapsibleQuote";
import { handleMessageLinkClick, handleNamedLinkClick, safeHref } from "./links";
import { Spoiler } from "./Spoiler";

/** The colour that people gave a role. */
export type RoleColours = (roleId: string) => string | undefined;

const noColours: RoleColours = () => undefined;

/** What somebody wrote, with its styles, links and code. Every character is shown once. */
export function renderMessageText(
  text: string,
  entities: readonly MessageEntity[],
  roleColours: RoleColours = noColours,
): ReactNode {
  const valid = entities.length > 0 ? validEntities(entities, text) : [];
  // With no entity left there is no tree to build, and the whole text is one plain run.
  if (valid.length === 0) return linkifyPlainText(text);
  const nodes = nestEntities(inCanonicalOrder(valid));
  const context = { roleColours, depth: 0, isInLink: false };
  return renderPieces(text, nodes, { start: 0, end: text.length }, context);
}

/**
 * The depth counts the entities around a run, 0 outside of all. Each level gets a copy, so what a
 * node sets never reaches its neighbours.
 */
type Context = { roleColours: RoleColours; depth: number; isInLink: boolean };

/** Nobody styles words more often, and a browser breaks under thousands of them. */
const deepest = 20;

/**
 * Offsets count from the start of the whole text, not of the range. In "one two three", all bold
 * with "two" in italics, the pieces inside the bold start at 0, 4 and 7, and these starts are
 * their keys.
 */
function renderPieces(
  text: string,
  nodes: readonly EntityNode[],
  { start, end }: { start: number; end: number },
  context: Context,
): ReactNode {
  let offset = start;
  return [...piecesOf(text, nodes, start, end)].map((piece) => {
    // Kept before the offset moves on: the key must be where this piece starts, not where it ends.
    const at = offset;
    if (typeof piece === "string") {
      offset += piece.length;
      // A run of one style is shown as it was meant, and a link holds no other.
      const isLinked = !context.isInLink && (context.depth === 0 || nodes.length > 0);
      return <Fragment key={at}>{isLinked ? linkifyPlainText(piece) : piece}</Fragment>;
    }
    offset = piece.end;
    return <Fragment key={at}>{renderNode(text, piece, context)}</Fragment>;
  });
}

function renderNode(
  text: string,
  { entity, end, nested }: EntityNode,
  context: Context,
): ReactNode {
  const { offset, kind } = entity;
  const covered = text.slice(offset, end);
  // Under twenty entities the words come out bare: deeper styles are lost, but no character is,
  // and the recursion ends here.
  if (context.depth >= deepest) return covered;
  // A code block takes the raw words, because the highlighter needs a string. Entities nested in
  // it are therefore not drawn.
  if (kind.case === "pre") return <CodeBlock text={covered} language={kind.value.language} />;
  // Once set, it holds for everything further down, so a bold run in a link doesn't open a second
  // link.
  const isInLink = context.isInLink || linkKinds.includes(kind.case);
  const inner = { ...context, isInLink, depth: context.depth + 1 };
  const content = renderPieces(text, nested, { start: offset, end }, inner);
  return renderEntitySpan(entity, covered, content, context.roleColours);
}

const linkStyles =
  "rounded-sm text-primary-text underline decoration-primary-text/45 underline-offset-3 hover:decoration-current";

/**
 * Inline code is no link, but stands here so that an address within it stays plain text.
 */
const linkKinds: readonly MessageEntity["kind"]["case"][] = ["textUrl", "url", "email", "code"];

/**
 * The opened page gets no handle on this window and isn't told where the visitor came from.
 */
const ownWindow = { target: "_blank", rel: "noopener noreferrer" } as const;

/**
 * Most kinds only wrap the drawn content. For "url" and "email" the covered words are the address
 * itself, so they are needed as a string as well.
 */
function renderEntitySpan(
  { kind }: MessageEntity,
  covered: string,
  content: ReactNode,
  roleColours: RoleColours,
): ReactNode {
  switch (kind.case) {
    case "bold":
      return <strong className="font-bold">{content}</strong>;
    case "italic":
      return <em>{content}</em>;
    case "underline":
      return <u className="underline-offset-3">{content}</u>;
    case "strike":
      return <s>{content}</s>;
    case "spoiler":
      return <Spoiler>{content}</Spoiler>;
    case "code":
      return (
        <code className="rounded-sm bg-foreground/9 box-decoration-clone px-1 py-px font-mono text-[0.92em]">
          {content}
        </code>
      );
    case "blockquote":
      return <CollapsibleQuote>{content}</CollapsibleQuote>;
    // Here the words and the address are separate, so the click handler gets the address too and
    // can compare them before the link opens.
    case "textUrl":
      return (
        <a
          href={safeHref(kind.value.url)}
          {...ownWindow}
          onClick={handleNamedLinkClick(kind.value.url)}
          className={linkStyles}
        >
          {content}
        </a>
      );
    case "url":
      return <MessageLink address={covered}>{content}</MessageLink>;
    case "email":
      return (
        <a href={`mailto:${covered}`} className={linkStyles}>
          {content}
        </a>
      );
    case "roleMention": {
      // An id that gives no string is looked up as "", and a role without a colour is drawn like
      // any other mention.
      const colour = roleColours(uuidToString(kind.value.roleId) ?? "");
      if (!colour) return <Mark>{content}</Mark>;
      return (
        <span
          data-ent="1"
          style={{ "--c": colour } as CSSProperties}
          className="ink rounded-sm bg-[color-mix(in_srgb,var(--c)_12%,transparent)] px-0.5 font-medium"
        >
          {content}
        </span>
      );
    }
    case "mention":
    case "mentionName":
    case "hashtag":
    case "cashtag":
    case "botCommand":
      return <Mark>{content}</Mark>;
    default:
      // A kind without a look of its own still shows its words.
      return <span>{content}</span>;
  }
}

/** A name or a tag among the words. */
const Mark = ({ children }: { children: ReactNode }) => (
  <span data-ent="1" className="rounded-sm bg-primary-text/12 px-0.5 text-primary-text">
    {children}
  </span>
);

const MessageLink = ({ address, children }: { address: string; children: ReactNode }) => (
  <a
    href={safeHref(address)}
    {...ownWindow}
    onClick={handleMessageLinkClick}
    className={linkStyles}
  >
    {children}
  </a>
);

/** Plain words whose web addresses are links. */
export function linkifyPlainText(text: string): ReactNode {
  // Nearly all texts end here.
  if (!text.includes(".")) return text;
  const parts: ReactNode[] = [];
  let shown = 0;
  for (const { index, 0: link } of text.matchAll(linkRun)) {
    parts.push(
      text.slice(shown, index),
      <MessageLink key={index} address={link}>
        {link}
      </MessageLink>,
    );
    shown = index + link.length;
  }
  // Without a match the string itself is returned, not a list with one part.
  return parts.length === 0 ? text : [...parts, text.slice(shown)];
}
