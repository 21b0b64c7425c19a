import { liveCheckRoutes } from "./live-checks.ts";

export const eligibilityRoutes = [...liveCheckRoutes];
