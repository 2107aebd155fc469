import "../src/app/app.css";
import { StrictMode, useRef, useState } from "react";
import { createRoot } from "react-dom/client";
import { RichTextInput, type RichTextInputHandle } from "@/composer/input/entry";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { installTheme } from "@/ui/theme/theme";

declare global {
  var input: RichTextInputHandle | null;
  var log: string[];
}
globalThis.log = [];
function Page() {
  const [text, setText] = useState("");
  const ref = useRef<RichTextInputHandle>(null);
  return (
    <main className="flex h-dvh flex-col justify-end p-4">
      <pre className="whitespace-pre-wrap" data-testid="out">
        {text}
      </pre>
      <div className="floating-island flex p-2">
        <RichTextInput
          ref={(h) => {
            ref.current = h;
            globalThis.input = h;
          }}
          className="flex-1 px-2 py-2.5"
          placeholder="Write a message…"
          onChange={(text, entities) =>
            setText(
              JSON.stringify({
                text,
                entities: entities.map((e) => `${e.kind.case} ${e.offset} ${e.length}`),
              }),
            )
          }
          onEnter={() => log.push("enter")}
          onPasteFiles={(files) => log.push(`files ${files.length}`)}
          onMentionQuery={(q) => q && log.push(`@${q.text}`)}
          onSlashQuery={(q) => q && log.push(`/${q.text}`)}
          onEmojiQuery={(q) => q && log.push(`:${q.text}`)}
        />
      </div>
    </main>
  );
}
installTheme();
createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <TooltipProvider>
      <Page />
    </TooltipProvider>
  </StrictMode>,
);
