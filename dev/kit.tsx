import "../src/app/app.css";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { BrandMark } from "@/ui/BrandMark";
import { installTheme } from "@/ui/theme/theme";

installTheme();
createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <BrandMark />
  </StrictMode>,
);
