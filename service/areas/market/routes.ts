/*
 * Joins the route lists of the market area into a single array, so that they can be registered
 * together.
 */
import { competitionRoutes } from "./competition.ts";
import { keywordAnalysisRoutes } from "./keyword-analysis.ts";
import { keywordListRoutes } from "./keyword-lists.ts";
import { reportRoutes } from "./reports.ts";
import { subcategoryRoutes } from "./subcategories.ts";

export const marketRoutes = [
  ...competitionRoutes,
  ...keywordAnalysisRoutes,
  ...keywordListRoutes,
  ...reportRoutes,
  ...subcategoryRoutes,
];
