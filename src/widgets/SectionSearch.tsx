/*
 * Wraps the shared search input, passing on the bare text instead of the event and using the
 * placeholder as accessible name too.
 */
import { SearchInput } from "@/ui/controls/SearchInput";

type Props = { value: string; onChange: (value: string) => void; placeholder: string };

/** Looks for something in the section below it. */
export const SectionSearch = ({ value, onChange, placeholder }: Props) => (
  <SearchInput
    value={value}
    onChange={(event) => onChange(event.target.value)}
    aria-label={placeholder}
    placeholder={placeholder}
    className="h-9 rounded-lg"
  />
);
