/*
 * Covers the app while a join is under way and there is no session yet. The button and Escape both
 * end the wait through the same cancelJoin.
 */
import { motion } from "motion/react";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import { Spinner } from "@/ui/controls/Spinner";
import { useEscape } from "@/ui/history/escape";
import { cancelJoin } from "../session/entry";

/** Until the service says where the call is. Mostly that is before anybody sees this. */
export function PreparingCall() {
  const translate = useTranslate();
  useEscape("call", true, cancelJoin);
  // For the first 0.2 seconds this layer is transparent, so a quick answer shows nothing, but it
  // catches clicks already. Its parent lets them through, hence pointer-events-auto.
  return (
    <motion.div
      initial={{ opacity: 0 }}
      animate={{ opacity: 1 }}
      transition={{ delay: 0.2, duration: 0.2 }}
      className="pointer-events-auto absolute inset-0 grid place-items-center bg-overlay/80 backdrop-blur-md"
    >
      <div className="grid justify-items-center gap-4 text-overlay-foreground">
        <Spinner className="size-8" />
        <p role="status">{translate("ulmera.calls.overlay.preparing")}</p>
        <Button variant="ghost" onClick={cancelJoin}>
          {translate("ulmera.calls.overlay.cancel")}
        </Button>
      </div>
    </motion.div>
  );
}
