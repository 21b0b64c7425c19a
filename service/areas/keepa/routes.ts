import { tokenRoutes } from "./tokens.ts";

export const keepaRoutes = [...tokenRoutes];
