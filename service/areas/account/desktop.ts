import { get } from "#service/kernel/route.ts";

export const desktopRoutes = [get("/desktop/policy", "viewer", ({ service }) => service.policy)];
