/*
 * Joins the route lists of the research modules into one flat array, one module after another,
 * with each module's own order kept.
 */
import { analysisRoutes } from "./analysis.ts";
import { historyRoutes } from "./history.ts";
import { noteRoutes } from "./notes.ts";
import { observedProductRoutes } from "./observed-products.ts";
import { productAssistantRoutes } from "./product-assistant.ts";
import { searchRoutes } from "./search.ts";

export const researchRoutes = [
  ...searchRoutes,
  ...analysisRoutes,
  ...observedProductRoutes,
  ...historyRoutes,
  ...noteRoutes,
  ...productAssistantRoutes,
];
