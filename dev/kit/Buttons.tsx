/*
 * Lays out the button family in two sections: text buttons by variant, size, state and grouping,
 * and icon buttons together with tiles, a tooltip and key hints. Texts go through sample as an
 * English and Russian pair during render. No click is handled and no state is kept here, so the
 * props alone decide what each example shows.
 */
import {
  Bell,
  Check,
  Mic,
  PanelRight,
  Pencil,
  Phone,
  Search,
  SendHorizontal,
  Trash2,
} from "lucide-react";
import { CountBadge } from "@/ui/controls/Badge";
import { Button, type ButtonVariant } from "@/ui/controls/Button";
import { ButtonGroup } from "@/ui/controls/ButtonGroup";
import { IconButton } from "@/ui/controls/IconButton";
import { IconTile } from "@/ui/controls/IconTile";
import { Input } from "@/ui/controls/Input";
import { InteractiveButton } from "@/ui/controls/InteractiveButton";
import { Kbd } from "@/ui/controls/Kbd";
import type { Size } from "@/ui/controls/size-scale";
import { Tooltip } from "@/ui/controls/Tooltip";
import { Row, Section } from "./Section";
import { useSample } from "./sample";

/**
 * The type rejects a misspelt size but does not notice one left out, so a size added to Size needs
 * an entry here to get its tile.
 */
const sizes: Size[] = ["2xs", "xs", "sm", "md", "lg", "xl"];

/**
 * The labels record drives this section. Its keys give the variants for an enabled row and a
 * disabled one, and its values are used again as texts in the rows below. With eight entries that
 * makes sixteen buttons before the row of sizes.
 */
export function Buttons() {
  const sample = useSample();
  // The Record type demands a text for every ButtonVariant, so a variant added to that type fails
  // the type check here until it has one, and with the text it gets its place in both variant
  // rows. The order of the entries is the order on the page.
  const labels: Record<ButtonVariant, string> = {
    default: sample("Send invite", "Отправить приглашение"),
    secondary: sample("Later", "Позже"),
    outline: sample("Copy link", "Копировать ссылку"),
    ghost: sample("Skip", "Пропустить"),
    destructive: sample("Delete", "Удалить"),
    success: sample("Join call", "Присоединиться"),
    soft: sample("Going", "Пойду"),
    link: sample("Forgot password?", "Забыли пароль?"),
  };
  // Object.keys is typed as string[] whatever the object, hence the cast. It holds because the
  // literal above has variants as its only keys.
  const variants = Object.keys(labels) as ButtonVariant[];
  // Takes the first value, which is the text of default. The order of the record matters for this:
  // with secondary placed first, the size row would read "Later".
  const [send] = Object.values(labels);
  return (
    <Section title="Buttons" className="md:col-span-2">
      <Row>
        {variants.map((variant) => (
          <Button key={variant} variant={variant}>
            {labels[variant]}
          </Button>
        ))}
      </Row>
      <Row>
        {variants.map((variant) => (
          <Button key={variant} variant={variant} disabled>
            {labels[variant]}
          </Button>
        ))}
      </Row>
      <Row>
        <Button size="lg">{send}</Button>
        <Button>{send}</Button>
        <Button size="sm">{send}</Button>
        <Button size="xs">{send}</Button>
      </Row>
      <Row>
        <Button loading>{send}</Button>
        <Button loading variant="success">
          <Phone />
          {labels.success}
        </Button>
        <Button loading variant="link" className="ml-6">
          {labels.link}
        </Button>
        <Button variant="success">
          <Phone />
          {labels.success}
        </Button>
        <Button variant="soft">
          <Check />
          {labels.soft}
        </Button>
        <Button asChild variant="outline">
          <a href="#link">{sample("A link", "Ссылка")}</a>
        </Button>
        <Button size="icon" aria-label={labels.destructive} variant="destructive">
          <Trash2 />
        </Button>
      </Row>
      <Row>
        <ButtonGroup aria-label={sample("Joined", "Вместе")}>
          <Button variant="outline">{labels.secondary}</Button>
          <Button variant="outline">{labels.soft}</Button>
          <Button variant="outline">{labels.destructive}</Button>
        </ButtonGroup>
        <ButtonGroup aria-label={sample("Address", "Адрес")} className="w-64">
          <Input defaultValue="studio-north" aria-label={sample("Address", "Адрес")} />
          <Button variant="outline" size="sm">
            {labels.soft}
          </Button>
        </ButtonGroup>
        <ButtonGroup orientation="vertical" aria-label={sample("Zoom", "Масштаб")}>
          <Button variant="outline" size="icon-sm">
            +
          </Button>
          <Button variant="outline" size="icon-sm">
            −
          </Button>
        </ButtonGroup>
      </Row>
    </Section>
  );
}

/**
 * The rows go from states to sizes and variants, then to a tooltip and key hints, and end with the
 * tiles. Each IconButton gets its name through title, except the one inside Tooltip: that has an
 * aria-label, since the visible hint comes from the wrapper, whose label can hold elements such as
 * Kbd and not just text.
 */
export function IconButtons() {
  const sample = useSample();
  const search = sample("Search", "Поиск");
  const bell = sample("Notifications", "Уведомления");
  // Five buttons share this name and icon, so they differ only in size, variant, effect or shape.
  const pencil = sample("Edit", "Изменить");
  return (
    <Section title="Icon buttons">
      <Row>
        <IconButton icon={<Search />} title={search} />
        <IconButton icon={<PanelRight />} title={sample("Panel", "Панель")} active />
        <IconButton icon={<Bell />} title={bell} disabled />
        <IconButton icon={<Bell />} title={bell} badge={<CountBadge count={4} />} />
        <IconButton icon={<Bell />} title={bell} loading />
        <IconButton icon={<SendHorizontal />} title={sample("Send", "Отправить")} variant="solid" />
      </Row>
      <Row>
        <IconButton icon={<Pencil />} title={pencil} size="sm" />
        <IconButton icon={<Pencil />} title={pencil} />
        <IconButton icon={<Pencil />} title={pencil} size="lg" effect="scale" />
        <IconButton icon={<Pencil />} title={pencil} variant="accent" effect="rotate" />
        <IconButton icon={<Pencil />} title={pencil} variant="overlay" shape="full" />
        <IconButton icon={<Trash2 />} title={sample("Delete", "Удалить")} variant="danger" />
      </Row>
      <Row>
        <Tooltip
          side="right"
          label={
            <>
              {sample("Toggle mic", "Микрофон")} <Kbd>Alt+M</Kbd>
            </>
          }
        >
          <IconButton icon={<Mic />} aria-label={sample("Toggle mic", "Микрофон")} active />
        </Tooltip>
        <InteractiveButton className="rounded-lg bg-secondary px-3 py-2">
          {sample("Springs", "Пружинит")}
        </InteractiveButton>
        <Kbd>Ctrl</Kbd>
        <Kbd>K</Kbd>
      </Row>
      <Row>
        {sizes.map((size) => (
          <IconTile key={size} icon={<Bell />} size={size} />
        ))}
      </Row>
      <Row>
        <IconTile icon={<Bell />} variant="primary" size="md" />
        <IconTile icon={<Bell />} variant="accent" size="md" />
        <IconTile icon={<Bell />} variant="solid" size="md" shape="circle" />
      </Row>
    </Section>
  );
}
