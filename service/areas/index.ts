import { jobRoutes } from "../kernel/jobs.ts";
import type { Route } from "../kernel/route.ts";
import { uploadRoutes } from "../kernel/uploads.ts";
import { alertRuleRoutes } from "./alert-rules.ts";
import { assistantRoutes } from "./assistant.ts";
import { calculatorRoutes } from "./calculator.ts";
import { desktopRoutes } from "./desktop.ts";
import { integrationRoutes } from "./integrations.ts";
import { leadTagRoutes } from "./lead-tags.ts";
import { meRoutes } from "./me.ts";
import { notificationSettingsRoutes } from "./notification-settings.ts";
import { notificationRoutes } from "./notifications.ts";
import { researchRoutes } from "./research.ts";
import { savedRoutes } from "./saved.ts";
import { savedSearchRoutes } from "./saved-searches.ts";
import { sourcingSettingsRoutes } from "./sourcing-settings.ts";

/** Every route below /api/v1 that needs a signed-in user. */
export const routes: readonly Route[] = [
  ...jobRoutes,
  ...uploadRoutes,
  ...desktopRoutes,
  ...meRoutes,
  ...sourcingSettingsRoutes,
  ...integrationRoutes,
  ...notificationRoutes,
  ...notificationSettingsRoutes,
  ...alertRuleRoutes,
  ...savedSearchRoutes,
  ...savedRoutes,
  ...researchRoutes,
  ...leadTagRoutes,
  ...assistantRoutes,
  ...calculatorRoutes,
];
