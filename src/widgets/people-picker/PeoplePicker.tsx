/*
 * Lets the user find people and choose one or several. With a blank query it lists the contacts
 * below any actions; otherwise it shows the hits of a search that lives as long as the component.
 * Both sources pass through one filter, which drops the user, the excluded and those selected
 * already. useChoices gets the result and hands back the props for the search field and the list,
 * as well as the rows to draw. The owner holds the selection: onSelect reports a person both on
 * being chosen and on being taken out.
 */
import type { User, UserRelation } from "@proto/ulmera/v1/domain/user_pb";
import type { LucideIcon } from "lucide-react";
import { type MouseEvent, useEffect, useRef, useState } from "react";
import type { UlmeraClient } from "@/client/current-client";
import { contactsByName } from "@/derived/people/contacts";
import { usePresenceOf } from "@/derived/people/use-presence-of";
import { useTranslate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { SearchInput } from "@/ui/controls/SearchInput";
import { useChoices } from "@/ui/controls/use-choices";
import { isCoarsePointer } from "@/ui/pointer";
import { PersonRow } from "./PersonRow";
import { createPeopleSearch, type PeopleHit } from "./people-search";

/**
 * In pixels. It equals the h-13 of PersonRow and ActionRow at a root font size of 16 px, so these
 * have to change together.
 */
const rowHeight = 52;

/** What people are chosen for, which not everybody allows. */
export type PeopleGate = "dm" | "invite";

export type PickerAction = { label: string; icon: LucideIcon; onSelect: () => void };

type Props = {
  client: UlmeraClient;
  gate?: PeopleGate;
  /** Also called for somebody who is selected already: the owner takes them out. */
  onSelect: (user: User) => void;
  /** Its presence lets the user choose several. */
  selected?: readonly User[];
  /**
   * Compared with what idOf returns, so they have to be written the way uuidToString writes them.
   */
  excludeIds?: readonly string[];
  autoFocus?: boolean;
  /** Entries above the people while nothing is typed. */
  actions?: readonly PickerAction[];
  /** The list takes all the height that it is given. */
  fill?: boolean;
};

/**
 * A reason doesn't mean a refusal: "dmByRequest" comes with isAllowed true.
 */
type Verdict = { isAllowed: boolean; reason: KeyTail<"ulmera.people."> | null };

/**
 * Without a gate or a relation everybody is allowed. That covers the contacts shown for a blank
 * query, which are listed without a relation. For "dm", a relation with canDm but not dmInstant
 * can be chosen and still gets the note "dmByRequest".
 */
export function judge(gate: PeopleGate | undefined, relation: UserRelation | undefined): Verdict {
  if (!gate || !relation) return { isAllowed: true, reason: null };
  if (gate === "invite") {
    return { isAllowed: relation.canInvite, reason: relation.canInvite ? null : "invitesClosed" };
  }
  if (!relation.canDm) return { isAllowed: false, reason: "dmClosed" };
  return { isAllowed: true, reason: relation.dmInstant ? null : "dmByRequest" };
}

/**
 * As a string an id can be compared by value in a Set and serve as a React key.
 */
const idOf = ({ id }: User) => uuidToString(id) ?? "";

type Choice = PickerAction | PeopleHit;
/**
 * Actions are known by their label, so a PeopleHit must never get a field of that name.
 */
const isAction = (choice: Choice): choice is PickerAction => "label" in choice;

/** Finds people among the contacts and, by a query, among everybody. */
export function PeoplePicker({
  client,
  gate,
  onSelect,
  selected,
  excludeIds = [],
  autoFocus,
  actions = [],
  fill = false,
}: Props) {
  const t = useTranslate();
  const [query, setQuery] = useState("");
  // The initialiser runs once per mount, so the same search, with its stores, serves every render.
  const [search] = useState(() => createPeopleSearch(client));
  // The effect does nothing but return stop as its cleanup, which ends the search when the picker
  // goes.
  useEffect(() => search.stop, [search]);
  const hits = useValue(search.$hits);
  const isSearching = useValue(search.$isSearching);
  const contacts = useValue(contactsByName(client));
  const selfId = useValue(client.stores.selfId);

  const isBlank = query.trim() === "";
  // The selected are left out of the candidates because they have a list of their own above.
  const left = new Set([selfId, ...excludeIds, ...(selected ?? []).map(idOf)]);
  const found: readonly PeopleHit[] = isBlank ? contacts.map((user) => ({ user })) : hits;
  const candidates = found.filter(({ user }) => !left.has(idOf(user)));
  const shownActions = isBlank ? actions : [];
  // The field's text and the search each keep the query, so every change, including the clearing
  // after a choice, has to go through here.
  const type = (text: string) => {
    setQuery(text);
    search.setQuery(text);
  };
  // Actions come before people in one list, so the same handling of choices serves both.
  const choices = useChoices<Choice>({
    choices: [...shownActions, ...candidates],
    keyOf: (choice) => (isAction(choice) ? choice.label : idOf(choice.user)),
    height: rowHeight,
    label: t("ulmera.people.searchPlaceholder"),
    query,
    onQuery: type,
    // People who don't allow it stay in the list with their reason, but can't be chosen.
    canChoose: (choice) => isAction(choice) || judge(gate, choice.relation).isAllowed,
    onChoose: (choice) => {
      if (isAction(choice)) return choice.onSelect();
      onSelect(choice.user);
      // An empty array counts as well: its presence is what allows several. Clearing the query
      // brings the contacts back for the next choice.
      if (selected) type("");
    },
  });
  const searchInput = useRef<HTMLInputElement>(null);
  /** The keyboard would be nowhere when the row goes that it is on. */
  const takeOut = (user: User, { currentTarget }: MouseEvent) => {
    const row = currentTarget.closest("li");
    // The row after it, else the one before it. If the last selected person goes there is neither,
    // and the search field takes the focus, except on touch devices.
    const next = (row?.nextElementSibling ?? row?.previousElementSibling)?.querySelector("button");
    // A phone's keyboard would come up for nothing.
    const place = next ?? (isCoarsePointer() ? null : searchInput.current);
    // This comes before onSelect, while the row and its neighbours are still in place. If the
    // focus is elsewhere, it isn't touched.
    if (currentTarget === document.activeElement) place?.focus();
    onSelect(user);
  };
  // Presence is asked for only for the people among the rows to be drawn and for the selected, not
  // for all candidates. Actions become empty arrays, which flatMap drops.
  const inView = choices.rows.flatMap(({ choice }) => (isAction(choice) ? [] : choice.user));
  usePresenceOf([...inView, ...(selected ?? [])].map(idOf));
  return (
    <div className={cn("flex flex-col gap-2", fill && "min-h-0 flex-1")}>
      <SearchInput
        ref={searchInput}
        {...choices.search}
        autoFocus={autoFocus}
        // A long list would press it flat.
        className="shrink-0"
      />
      {selected && selected.length > 0 && (
        <ul className="shrink-0 overflow-y-auto rounded-xl bg-tint-rest [max-height:40%]">
          {selected.map((user) => (
            <li key={idOf(user)}>
              <PersonRow user={user} isMulti isSelected onClick={(event) => takeOut(user, event)} />
            </li>
          ))}
        </ul>
      )}
      <div
        {...choices.list}
        className={cn(
          "overflow-y-auto overscroll-contain",
          fill ? "min-h-0" : "max-h-80",
          fill && candidates.length > 0 && "flex-1",
        )}
      >
        <div {...choices.content}>
          {choices.rows.map(({ choice, isMarked, place, option }) => {
            // The same key as keyOf gives, so the two have to change together.
            const key = isAction(choice) ? choice.label : idOf(choice.user);
            // Compared by identity, to draw one line between the last action and the first person.
            const isFirstPerson = !isAction(choice) && choice === candidates[0];
            // Actions have no verdict and so are never marked as disabled. A refused person's
            // button gets aria-disabled instead of disabled, and it is canChoose that holds back
            // the choice.
            const verdict = isAction(choice) ? null : judge(gate, choice.relation);
            return (
              <div key={key} {...place}>
                {isFirstPerson && shownActions.length > 0 && (
                  <div className="mx-2 my-2 border-border border-t" />
                )}
                <button
                  type="button"
                  tabIndex={-1}
                  {...option}
                  aria-disabled={verdict?.isAllowed === false}
                  className={cn(
                    "block w-full rounded-lg text-left aria-disabled:cursor-default",
                    isMarked && "bg-tint-hover",
                  )}
                >
                  {isAction(choice) ? (
                    <ActionRow {...choice} />
                  ) : (
                    <PersonRow
                      user={choice.user}
                      relation={choice.relation}
                      isAllowed={verdict?.isAllowed}
                      reason={verdict?.reason && t(`ulmera.people.${verdict.reason}`)}
                      isMulti={selected !== undefined}
                    />
                  )}
                </button>
              </div>
            );
          })}
        </div>
      </div>
      {candidates.length === 0 && !isSearching && (
        <p className="px-2 py-6 text-center text-muted-foreground">
          {t(isBlank ? "ulmera.people.startTyping" : "ulmera.people.noResults")}
        </p>
      )}
    </div>
  );
}

/**
 * Only draws: onSelect is spread in with the rest but not used here, as onChoose calls it.
 */
const ActionRow = ({ label, icon: Icon }: PickerAction) => (
  <span className="flex h-13 items-center gap-3 px-2 max-sm:h-14">
    <span className="grid size-8 place-items-center rounded-full bg-primary text-primary-foreground">
      <Icon aria-hidden="true" className="size-4 stroke-2" />
    </span>
    <span className="font-semibold max-sm:text-base">{label}</span>
  </span>
);
