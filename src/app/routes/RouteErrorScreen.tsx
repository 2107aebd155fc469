/*
 * Draws the page for a route that threw or has no match, and reports what happened. A response of
 * the router, such as a 404, becomes an event with its status, while anything else is captured as
 * a handled error. For a missing part whose remedy is a retry, the page also asks to be reloaded
 * once it is reachable.
 */
import { useEffect, useState } from "react";
import { isRouteErrorResponse, useNavigate, useRouteError } from "react-router";
import { toast } from "sonner";
import { useTranslate } from "@/i18n/i18n";
import { canReload, whenReachable } from "@/shell/reachable";
import { openFeedback } from "@/shell/requests/feedback";
import { useTaken } from "@/shell/requests/request";
import { MissingPart } from "@/shell/stale-code";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { BrandMark } from "@/ui/BrandMark";
import { Button } from "@/ui/controls/Button";
import { ROUTE_ERROR_GROUP } from "../render-errors";

/** Stands in for a page that failed or doesn't exist. */
export function RouteErrorScreen() {
  const translate = useTranslate();
  const navigate = useNavigate();
  const error = useRouteError();
  // Depends on the error alone, so drawing again, as when the retry button starts to load, doesn't
  // report it a second time.
  useEffect(() => {
    if (isRouteErrorResponse(error)) {
      appTelemetry.event("ui.route.rejected", { status: error.status });
    } else {
      appTelemetry.capture(error, { handled: true, groupKey: ROUTE_ERROR_GROUP });
    }
    if (error instanceof MissingPart && error.remedy === "retry") {
      // What this returns becomes the effect's cleanup, which React runs when the error changes or
      // the screen goes.
      return whenReachable(() => location.reload());
    }
  }, [error]);

  const [isRetrying, setRetrying] = useState(false);
  const retry = async () => {
    setRetrying(true);
    // Reloads only after the check has passed, because a failed reload would lose this screen. The
    // fixed id keeps repeated presses to a single toast.
    if (await canReload()) location.reload();
    else toast.error(translate("ulmera.errors.network"), { id: "ulmera.errors.network" });
    setRetrying(false);
  };

  // The feedback button is left out while this yields nothing.
  const askWhatHappened = useTaken(openFeedback);
  // Only a 404 gets the texts for a page that doesn't exist; a response with status 500 gets the
  // general ones. A missing part keeps the general title but brings its own description.
  const isNotFound = isRouteErrorResponse(error) && error.status === 404;
  const [title, description] = isNotFound
    ? (["notFoundTitle", "notFoundDescription"] as const)
    : (["title", "description"] as const);
  return (
    <main
      role="alert"
      className="flex h-(--app-h) flex-col items-center justify-center gap-6 bg-background p-6 text-center"
    >
      <BrandMark size={56} />
      <div className="grid max-w-sm gap-2 text-balance">
        <h1 className="font-bold font-title text-2xl">
          {translate(`ulmera.app.errorBoundary.${title}`)}
        </h1>
        <p className="text-muted-foreground">
          {translate(
            error instanceof MissingPart ? error.text : `ulmera.app.errorBoundary.${description}`,
          )}
        </p>
      </div>
      <div className="flex flex-wrap justify-center gap-2">
        <Button variant="secondary" onClick={() => void navigate("/", { replace: true })}>
          {translate("ulmera.app.errorBoundary.home")}
        </Button>
        <Button loading={isRetrying} onClick={() => void retry()}>
          {translate("ulmera.app.errorBoundary.retry")}
        </Button>
      </div>
      {askWhatHappened && (
        <Button variant="ghost" onClick={() => askWhatHappened({})}>
          {translate("ulmera.app.feedback.entry")}
        </Button>
      )}
    </main>
  );
}
