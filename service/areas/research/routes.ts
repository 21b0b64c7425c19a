import { analysisRoutes } from "./analysis.ts";
import { searchRoutes } from "./search.ts";

export const researchRoutes = [...searchRoutes, ...analysisRoutes];
