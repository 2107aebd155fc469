/*
 * Turns Markdown, with the tables and task lists of GFM, into styled elements. `components`
 * replaces the elements that need attributes or a wrapper, and `styles` reaches the others from
 * the outer block through descendant selectors. Being memoized, the view parses again only when
 * its source or class changes.
 */
import { memo } from "react";
import Markdown, { type Components } from "react-markdown";
import remarkGfm from "remark-gfm";
import { cn } from "@/ui/cn";

/**
 * react-markdown passes each component its syntax node, which is taken out here so that it doesn't
 * land on the DOM element. The other props are spread first, so the attributes written after them
 * win.
 */
const components: Components = {
  a: ({ node: _, ...props }) => (
    <a
      {...props}
      target="_blank"
      rel="noopener noreferrer"
      className="text-primary-text hover:underline"
    />
  ),
  img: ({ node: _, alt = "", ...props }) => (
    <img {...props} alt={alt} className="max-w-full rounded-lg" />
  ),
  // A wide table scrolls within its own block instead of widening the text around it.
  table: ({ node: _, ...props }) => (
    <div className="overflow-x-auto">
      <table {...props} className="border-collapse text-sm" />
    </div>
  ),
  input: ({ node: _, ...props }) => (
    <input {...props} className="mr-1.5 size-3.5 align-[-0.125em] accent-primary" />
  ),
};

/**
 * Code has a tint and padding for use within a line; the `pre code` rules take both away again
 * inside a block, which has its own. Task lists lose their bullets and indent because they have
 * checkboxes.
 */
const styles = [
  "space-y-2.5 break-words text-sm [&_h1]:mt-4 [&_h2]:mt-4 [&_h3]:mt-3 [&_h1]:font-bold [&_h1]:font-title [&_h1]:text-lg [&_h2]:font-bold [&_h2]:font-title [&_h2]:text-base [&_h3]:font-semibold",
  "[&_ul]:list-disc [&_ol]:list-decimal [&_li]:my-1 [&_ol]:pl-5 [&_ul]:pl-5 [&_.contains-task-list]:list-none [&_.contains-task-list]:pl-0 [&_li]:marker:text-muted-foreground",
  "[&_code]:rounded-sm [&_code]:bg-tint-pressed [&_code]:px-1 [&_code]:py-0.5 [&_code]:font-mono [&_code]:text-[0.9em] [&_pre]:overflow-x-auto [&_pre]:rounded-lg [&_pre]:bg-tint-rest [&_pre]:p-3 [&_pre_code]:bg-transparent [&_pre_code]:p-0",
  "[&_blockquote]:border-primary-text [&_blockquote]:border-l-3 [&_blockquote]:pl-3 [&_blockquote]:text-muted-foreground [&_hr]:border-border [&_td]:border [&_td]:border-border [&_td]:px-2 [&_td]:py-1 [&_th]:border [&_th]:border-border [&_th]:px-2 [&_th]:py-1 [&_th]:text-left",
];

/** Text with Markdown, as news and release notes have it. Markup of other kinds stays text. */
export const MarkdownView = memo(function MarkdownView({
  source,
  className,
}: {
  source: string;
  className?: string;
}) {
  // A heading at the very start would otherwise push the text down by its top margin.
  return (
    <div className={cn(styles, "[&>:first-child]:mt-0", className)}>
      <Markdown remarkPlugins={[remarkGfm]} components={components}>
        {source}
      </Markdown>
    </div>
  );
});
