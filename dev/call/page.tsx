import "../../src/app/app.css";
import { MotionConfig } from "motion/react";
import { type ComponentType, StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { dictionaryOf, startLanguage } from "@/i18n/language";
import { ClientPeerWorld } from "@/shell/ClientPeerWorld";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { ConfirmProvider } from "@/ui/overlays/ConfirmProvider";
import { Toaster } from "@/ui/overlays/Toaster";
import { installTheme } from "@/ui/theme/theme";
import { MadeUpCall } from "./made-up-call";
import { parsePeople } from "./traits";

/*
 * A call without a media server. The address says who is in it and what of it is shown:
 *
 *   show=NAME          the file of `parts` that is drawn
 *   people=5           that many mixed people, or each one's traits: people=camera+hand,muted,screen
 *                      (`traits.ts` lists them; the first is the user)
 *   turns=700          people speak in turn, each for so many milliseconds
 *   come-and-go=3000   the last one leaves, somebody comes, and so on
 *   fps=10             frames of the pictures in a second
 *   chat=no            a call that the user reached by a link
 *   lang=ru theme=paper
 *
 * In the console and in browser tests `madeUpCall` moves it: `madeUpCall.add("camera hand")`,
 * `madeUpCall.call.room.local.speak()`.
 */
const options = new URLSearchParams(location.search);
const call = new MadeUpCall(options, dictionaryOf(startLanguage()));
const page = {
  call,
  /** How often the user has left. */
  left: 0,
  add: (traits: string) => parsePeople(traits).map((each) => call.add(each)),
};
declare global {
  var madeUpCall: typeof page;
}
globalThis.madeUpCall = page;

const parts = import.meta.glob<{ default: ComponentType }>("./parts/*.tsx", { eager: true });
const Part = parts[`./parts/${options.get("show") ?? "people"}.tsx`]?.default;

installTheme();
createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <MotionConfig reducedMotion="user">
      <TooltipProvider>
        <ConfirmProvider>
          <ClientPeerWorld>
            {Part ? <Part /> : Object.keys(parts).map((file) => <p key={file}>{file}</p>)}
          </ClientPeerWorld>
          <Toaster />
        </ConfirmProvider>
      </TooltipProvider>
    </MotionConfig>
  </StrictMode>,
);
