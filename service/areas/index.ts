import { jobRoutes } from "../kernel/jobs.ts";
import type { Route } from "../kernel/route.ts";
import { uploadRoutes } from "../kernel/uploads.ts";
import { accountRoutes } from "./account/routes.ts";
import { alertRoutes } from "./alerts/routes.ts";
import { assistantRoutes } from "./assistant/routes.ts";
import { brandRoutes } from "./brands/routes.ts";
import { businessRoutes } from "./business/routes.ts";
import { eligibilityRoutes } from "./eligibility/routes.ts";
import { integrationRoutes } from "./integrations/routes.ts";
import { inventoryRoutes } from "./inventory/routes.ts";
import { ipRiskRoutes } from "./ip-risk/routes.ts";
import { keepaRoutes } from "./keepa/routes.ts";
import { listingRoutes } from "./listings/routes.ts";
import { marketRoutes } from "./market/routes.ts";
import { notificationRoutes } from "./notifications/routes.ts";
import { profitRoutes } from "./profit/routes.ts";
import { repricerRoutes } from "./repricer/routes.ts";
import { researchRoutes } from "./research/routes.ts";
import { reviewRoutes } from "./reviews/routes.ts";
import { sellerTrackingRoutes } from "./seller-tracking/routes.ts";
import { sellerRoutes } from "./sellers/routes.ts";
import { settingsRoutes } from "./settings/routes.ts";
import { shipmentRoutes } from "./shipments/routes.ts";
import { sourcingRoutes } from "./sourcing/routes.ts";

/** All routes under /api/v1 that require a signed-in user. */
export const routes: readonly Route[] = [
  ...jobRoutes,
  ...uploadRoutes,
  ...accountRoutes,
  ...alertRoutes,
  ...assistantRoutes,
  ...businessRoutes,
  ...brandRoutes,
  ...eligibilityRoutes,
  ...integrationRoutes,
  ...inventoryRoutes,
  ...keepaRoutes,
  ...ipRiskRoutes,
  ...listingRoutes,
  ...marketRoutes,
  ...notificationRoutes,
  ...profitRoutes,
  ...repricerRoutes,
  ...researchRoutes,
  ...reviewRoutes,
  ...sellerRoutes,
  ...sellerTrackingRoutes,
  ...settingsRoutes,
  ...shipmentRoutes,
  ...sourcingRoutes,
];
