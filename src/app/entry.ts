import { startPage } from "@/telemetry/start-page";

void startPage(() => import("./main"));
