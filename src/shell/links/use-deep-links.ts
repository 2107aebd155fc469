import { useEffect } from "react";
import { useNavigate } from "react-router";
import { parseDeepLink } from "@/text/share-links";

/** Follows the links that the operating system hands to the desktop app. */
export function useDeepLinks(): void {
  const navigate = useNavigate();
  useEffect(
    () =>
      globalThis.desktopBridge?.on("deep-link", (link: unknown) => {
        const path = parseDeepLink(String(link ?? ""));
        if (path !== null) void navigate(path);
      }),
    [navigate],
  );
}
