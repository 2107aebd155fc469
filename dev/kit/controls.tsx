import { Bell } from "lucide-react";
import { Button, type ButtonVariant } from "@/ui/controls/Button";
import { IconButton } from "@/ui/controls/IconButton";
import { Input } from "@/ui/controls/Input";
import { Section } from "./Section";

const variants: ButtonVariant[] = ["default", "secondary", "outline", "ghost", "destructive"];

export function ControlSections() {
  return (
    <div className="grid gap-x-10 md:grid-cols-3">
      <Section title="Buttons" className="md:col-span-2">
        {variants.map((variant) => (
          <Button key={variant} variant={variant}>
            {variant}
          </Button>
        ))}
      </Section>
      <Section title="Icon buttons">
        <IconButton icon={<Bell />} title="Notifications" />
      </Section>
      <Section title="Text fields">
        <Input placeholder="Search people" aria-label="Search people" />
      </Section>
    </div>
  );
}
