import { loadTexts } from "@/i18n/load-texts";
import { startPage } from "@/telemetry/start-page";

void startPage(async () => {
  const [{ showPage }, texts] = await Promise.all([import("./main"), loadTexts()]);
  showPage(texts);
});
