import { PartPlace } from "@/shell/lazy-part";
import { LoadedContacts } from "./loaded-list";

export const ContactsList = ({ isMinimized }: { isMinimized: boolean }) => (
  <PartPlace>
    <LoadedContacts isMinimized={isMinimized} />
  </PartPlace>
);
