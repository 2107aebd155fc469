import { create } from "@bufbuild/protobuf";
import {
  type NewsContent,
  NewsContentSchema,
  type NewsPost,
} from "@proto/ulmera/v1/domain/news_pb";
import { resolvedLanguage } from "@/i18n/i18n";

const noContent = create(NewsContentSchema);

/** A news post in the reader's language. Russian stands in for what isn't written in English. */
export const newsContentFor = ({ en, ru }: NewsPost): NewsContent =>
  (resolvedLanguage() === "en" ? en : undefined) ?? ru ?? noContent;

/** What the button of a post says; empty when nobody wrote it. */
export const newsActionLabel = (post: NewsPost): string =>
  newsContentFor(post).actionLabel || post.ru?.actionLabel || post.en?.actionLabel || "";
