import { searchRoutes } from "./search.ts";

export const researchRoutes = [...searchRoutes];
