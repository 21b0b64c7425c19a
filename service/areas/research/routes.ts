import { analysisRoutes } from "./analysis.ts";
import { historyRoutes } from "./history.ts";
import { noteRoutes } from "./notes.ts";
import { productAssistantRoutes } from "./product-assistant.ts";
import { searchRoutes } from "./search.ts";
import { severalRoutes } from "./several.ts";

export const researchRoutes = [
  ...searchRoutes,
  ...analysisRoutes,
  ...severalRoutes,
  ...historyRoutes,
  ...noteRoutes,
  ...productAssistantRoutes,
];
