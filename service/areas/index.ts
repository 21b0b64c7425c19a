import { jobRoutes } from "../kernel/jobs.ts";
import type { Route } from "../kernel/route.ts";
import { uploadRoutes } from "../kernel/uploads.ts";
import { meRoutes } from "./me.ts";

/** Every route below /api/v1 that needs a signed-in user. */
export const routes: readonly Route[] = [...jobRoutes, ...uploadRoutes, ...meRoutes];
