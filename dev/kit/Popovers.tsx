/*
 * Shows two popovers and a text input. The status popover only displays its content and keeps
 * nothing here. The emoji popover works together with the input: both write to the same message
 * state, so a picked emoji appears in the text and can be edited there.
 */
import { Smile } from "lucide-react";
import { useState } from "react";
import { Button } from "@/ui/controls/Button";
import { IconButton } from "@/ui/controls/IconButton";
import { Input } from "@/ui/controls/Input";
import { EmojiPicker } from "@/ui/emoji/EmojiPicker";
import {
  ResponsivePopover,
  ResponsivePopoverContent,
  ResponsivePopoverTrigger,
} from "@/ui/menus/ResponsivePopover";
import { Row, Section } from "./Section";
import { useSample } from "./sample";

export function Popovers() {
  const sample = useSample();
  // The input is controlled by this value, so typing replaces it as a whole, while a picked emoji
  // is added to it.
  const [message, setMessage] = useState("");
  // A picked emoji goes to the end of the message, wherever the caret is: "Hi" followed by 🎉 gives
  // "Hi🎉". The handler is created anew on each render, so it starts from the text last rendered.
  return (
    <Section title="Popovers">
      <Row>
        <ResponsivePopover>
          <ResponsivePopoverTrigger asChild>
            <Button variant="outline">{sample("Status", "Статус")}</Button>
          </ResponsivePopoverTrigger>
          <ResponsivePopoverContent label={sample("Status", "Статус")} align="start">
            <div className="flex items-center gap-1">
              <IconButton icon={<Smile />} aria-label={sample("Add emoji", "Добавить эмодзи")} />
              <Input
                aria-label={sample("Custom status", "Свой статус")}
                placeholder={sample("What's happening?", "Что происходит?")}
              />
            </div>
          </ResponsivePopoverContent>
        </ResponsivePopover>
        <ResponsivePopover>
          <ResponsivePopoverTrigger asChild>
            <Button variant="outline">{sample("Emoji", "Эмодзи")}</Button>
          </ResponsivePopoverTrigger>
          <ResponsivePopoverContent
            label={sample("Emoji", "Эмодзи")}
            className="w-auto"
            sheetClassName="items-center"
          >
            <EmojiPicker compact onSelect={(emoji) => setMessage(message + emoji)} />
          </ResponsivePopoverContent>
        </ResponsivePopover>
        <Input
          aria-label={sample("Message", "Сообщение")}
          value={message}
          onChange={(event) => setMessage(event.target.value)}
        />
      </Row>
    </Section>
  );
}
