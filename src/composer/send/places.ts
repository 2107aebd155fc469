import type { ComposerTarget } from "@/derived/messages/composer-target";

/** What a message is written for: a timeline, or one of its threads. */
export type TextPlace = Pick<ComposerTarget, "timelineId" | "threadRootMsgId">;

/** Texts, files and recordings are kept under it until they are sent. */
export const placeOf = ({ timelineId, threadRootMsgId }: TextPlace): string =>
  `timeline:${timelineId}:${threadRootMsgId ?? ""}`;

/** The timeline of a place that is no thread. */
export const timelineOfPlace = (place: string): string | undefined =>
  /^timeline:([^:]+):$/.exec(place)?.[1];

/** What the input holds: it is filled anew only when this changes. */
export const contentKey = (place: TextPlace, editedMsgId: bigint | undefined): string =>
  editedMsgId === undefined ? placeOf(place) : `edit:${place.timelineId}:${editedMsgId}`;
