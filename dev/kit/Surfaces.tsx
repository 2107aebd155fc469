/*
 * Renders a gallery of interface surfaces with made-up content: islands, cards, a command list,
 * badges, chips, game icons, an empty state and loading rows. Surfaces holds the state for the
 * header row and the chosen command, and RunningGames keeps its own count of games. Both take
 * their words from useSample, so a change of language redraws the texts in place. The game list is
 * built once, when the module is evaluated, and its icons are drawn on a canvas then, so importing
 * this module needs a document.
 */
import { Command } from "cmdk";
import { Archive, Ellipsis, MessagesSquare, PhoneOff, Search } from "lucide-react";
import { useState } from "react";
import { BrandMark } from "@/ui/BrandMark";
import { Badge, CountBadge } from "@/ui/controls/Badge";
import { Button } from "@/ui/controls/Button";
import { Card, CardContent, CardFooter } from "@/ui/controls/Card";
import { Chip } from "@/ui/controls/Chip";
import { CommandItem, CommandShortcut } from "@/ui/controls/CommandItem";
import { EmptyState } from "@/ui/controls/EmptyState";
import { GameIcon, GameIconStack } from "@/ui/controls/GameIcon";
import { IconButton } from "@/ui/controls/IconButton";
import { Island } from "@/ui/controls/Island";
import { IslandHeader } from "@/ui/controls/IslandHeader";
import { LoadingRows } from "@/ui/controls/LoadingRows";
import { ActionMenu } from "@/ui/menus/ActionMenu";
import { Row, Section } from "./Section";
import { useSample } from "./sample";

/**
 * Gives the base64 of a square picture with a smaller square in its middle. It is drawn at run
 * time, so the samples need no image files.
 */
function sampleIcon(background: string, dot: string): string {
  // Object.assign goes through the element's width and height setters, so the bitmap itself
  // becomes 64 by 64 and not the default 300 by 150.
  const canvas = Object.assign(document.createElement("canvas"), { width: 64, height: 64 });
  // The cast drops the null that getContext may return by its type.
  const context = canvas.getContext("2d") as CanvasRenderingContext2D;
  context.fillStyle = background;
  context.fillRect(0, 0, 64, 64);
  // Painted after the background, or it would be covered. It spans 16 to 48 on both axes, which
  // leaves an equal margin of 16 on all four sides.
  context.fillStyle = dot;
  context.fillRect(16, 16, 32, 32);
  // A data URL reads "data:image/png;base64,…", and base64 has no comma, so the part after the
  // comma is the whole payload. The field it goes into is named for base64 and gets no prefix.
  return canvas.toDataURL().split(",")[1] as string;
}

/**
 * The middle entry has no icon, so a stack of two or more games shows the case without a picture
 * next to one with it. The start times fall from 3 to 1, so slicing from the front keeps the games
 * that started last.
 */
const games = [
  { name: "Lighthouse", startTime: 3, iconBase64: sampleIcon("#b4533c", "#fff3dc") },
  { name: "Without an icon", startTime: 2 },
  { name: "Tides", startTime: 1, iconBase64: sampleIcon("#2c3f63", "#f3b778") },
];

export function Surfaces() {
  const sample = useSample();
  // Controlled from here, so that the highlighted command follows the keyboard and pointer through
  // onValueChange.
  const [action, setAction] = useState("");
  // Pressing the floating header's row flips this, and the second line of that header changes its
  // words to show that the press arrived.
  const [isInfoOpen, setInfoOpen] = useState(false);
  // A title over a quieter line, shared by the islands and the card. In a flex row an item won't
  // shrink below its content by default; min-w-0 lifts that, and without it truncate would have
  // nothing to cut.
  const lines = (title: string, text: string) => (
    <div className="min-w-0 flex-1">
      <p className="truncate font-semibold">{title}</p>
      <p className="truncate text-muted-foreground text-xs">{text}</p>
    </div>
  );
  return (
    <>
      <Section title="Islands">
        <div className="grid gap-3">
          <Island animated innerClassName="flex items-center px-4 py-3">
            {lines(sample("Connecting…", "Соединение…"), "Lantern launch")}
            <IconButton
              icon={<PhoneOff />}
              variant="danger"
              title={sample("Leave call", "Покинуть звонок")}
            />
          </Island>
          <Island shimmer innerClassName="px-4 py-3">
            {lines(sample("Loading island", "Остров загружается"), sample("Shimmer", "Мерцание"))}
          </Island>
          <IslandHeader
            floating
            onRowClick={() => setInfoOpen(!isInfoOpen)}
            rowLabel={sample("Open info", "Открыть сведения")}
            className="-m-2"
            rowClassName="pl-4"
            below={
              <p className="border-border border-t px-4 py-2 text-accent text-xs">
                {sample("Pinned message", "Закреплённое сообщение")}
              </p>
            }
          >
            {lines(
              sample("Floating header", "Плавающая шапка"),
              isInfoOpen
                ? sample("The row was pressed", "Строка нажата")
                : sample("The row is a button", "Строка нажимается"),
            )}
            <IconButton icon={<Search />} title={sample("Search", "Поиск")} />
            <ActionMenu
              mode="dropdown"
              items={[{ kind: "action", label: sample("Leave", "Покинуть"), onSelect: () => {} }]}
              trigger={<IconButton icon={<Ellipsis />} title={sample("More", "Ещё")} />}
            />
          </IslandHeader>
        </div>
      </Section>
      <Section title="Cards and rows">
        <Card size="sm">
          <CardContent>{lines("Lantern launch", sample("24 members", "24 участника"))}</CardContent>
          <CardFooter>
            <Button size="sm" variant="outline">
              {sample("Open", "Открыть")}
            </Button>
          </CardFooter>
        </Card>
        <Command
          // Not the first row at once: the list would scroll the page to itself.
          value={action}
          onValueChange={setAction}
          className="mt-3 rounded-xl bg-popover p-1.5 shadow-popup"
          label="Command"
        >
          <Command.List aria-label={sample("Actions", "Действия")}>
            <CommandItem checked>{sample("Chosen", "Выбрано")}</CommandItem>
            <CommandItem>
              <Archive />
              {sample("Archive", "В архив")}
              <CommandShortcut>Ctrl+E</CommandShortcut>
            </CommandItem>
            <CommandItem disabled>{sample("Disabled", "Недоступно")}</CommandItem>
          </Command.List>
        </Command>
      </Section>
      <Section title="Badges and chips">
        <Row>
          <CountBadge count={2} />
          <CountBadge count={23} />
          <CountBadge count={128} />
          <Badge variant="accent">@</Badge>
          <CountBadge count={7} variant="quiet" />
        </Row>
        <Row className="gap-0.5">
          <Chip active count={31}>
            {sample("All Chats", "Все чаты")}
          </Chip>
          <Chip count={25}>💼 {sample("Work", "Работа")}</Chip>
          <Chip>
            <Archive />
            {sample("Archive", "Архив")}
          </Chip>
        </Row>
        <Row className="gap-6">
          <BrandMark />
          <BrandMark size={80} />
          <span className="relative size-20 overflow-hidden rounded-xl bg-card">
            <BrandMark isBeam size={80} className="opacity-40" />
          </span>
        </Row>
      </Section>
      <RunningGames />
      <Section title="Nothing here yet">
        <EmptyState
          icon={<MessagesSquare />}
          title={sample("No threads yet", "Обсуждений пока нет")}
          hint={sample(
            "Reply to a message in a thread and it shows up here.",
            "Ответьте на сообщение в обсуждении, и оно появится здесь.",
          )}
        />
      </Section>
      <Section title="Loading">
        <LoadingRows />
      </Section>
    </>
  );
}

/**
 * Shows the same games in two stack sizes and as a single icon, with a button that steps through
 * how many are running. The Row carries the "group" class, which lets descendants style themselves
 * by the hover of the whole row.
 */
function RunningGames() {
  const sample = useSample();
  // Starts with all three games. The button sets (count % 3) + 1, so the count runs 3, 1, 2, 3 and
  // never reaches 0: the stacks are not shown empty here.
  const [count, setCount] = useState(games.length);
  return (
    <Section title="Running games">
      <Row className="group">
        <GameIconStack games={games.slice(0, count)} spreadOnHover />
        <GameIconStack games={games.slice(0, count)} size="md" />
        <GameIcon game={games[0] ?? {}} size="md" />
        <Button size="sm" variant="outline" onClick={() => setCount((count % games.length) + 1)}>
          {sample("Start or stop one", "Запустить или закрыть")}
        </Button>
      </Row>
    </Section>
  );
}
