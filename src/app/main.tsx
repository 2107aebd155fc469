import "./app.css";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { installTheme } from "@/ui/theme/theme";
import { Welcome } from "./Welcome";

installTheme();

const root = document.getElementById("root");
if (!root) throw new Error("Root element #root not found");
createRoot(root).render(
  <StrictMode>
    <Welcome />
  </StrictMode>,
);
