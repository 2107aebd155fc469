/*
 * Draws the contacts list once its code has been loaded, and a centred spinner until then.
 */
import { PartPlace } from "@/shell/lazy-part";
import { LateSpinner } from "@/ui/controls/Spinner";
import { LoadedContacts } from "./loaded-list";

export const ContactsList = ({ isMinimized }: { isMinimized: boolean }) => (
  <PartPlace fallback={<LateSpinner className="m-auto size-6" />}>
    <LoadedContacts isMinimized={isMinimized} />
  </PartPlace>
);
