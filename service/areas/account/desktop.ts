/*
 * Lets members read the service's desktop policy, passed on unchanged.
 */
import { get } from "#service/kernel/route.ts";

export const desktopRoutes = [get("/desktop/policy", "member", ({ service }) => service.policy)];
