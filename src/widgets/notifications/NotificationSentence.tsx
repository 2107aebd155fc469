import { Fragment } from "react";
import { nameMark } from "@/derived/notifications/texts";

/** What a notification says, with the names in it as names. */
export const NotificationSentence = ({ body }: { body: string }) =>
  body.split(nameMark).map((part, index) =>
    // Every second part stood between two marks.
    index % 2 === 1 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text have no other name
      <b key={index} className="font-semibold">
        {part}
      </b>
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: the same
      <Fragment key={index}>{part}</Fragment>
    ),
  );
