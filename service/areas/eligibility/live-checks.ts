import { setTimeout as sleep } from "node:timers/promises";
import { z } from "zod";
import type { EligibilityCheckResult, EligibilityItem } from "#core/api/records/eligibility.ts";
import { hasAmazon, NO_AMAZON } from "#service/kernel/access.ts";
import { SECOND } from "#service/kernel/clock.ts";
import { asin, flag } from "#service/kernel/fields.ts";
import { job } from "#service/kernel/jobs.ts";
import { parse } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { eligibilityOf } from "./eligibility.ts";
import { regatingOf } from "./regating.ts";

/** The products in one request to Amazon. */
export const asinChunk = z.array(asin).min(1).max(25);

const liveCheck = z.object({ asins: asinChunk, fresh: flag });
type Asked = z.output<typeof liveCheck>;

export const resultOf = (workspace: Workspace, items: EligibilityItem[]): EligibilityCheckResult => ({
  items,
  amazon_connected: hasAmazon(workspace),
  reason: hasAmazon(workspace) ? null : NO_AMAZON.reason,
});

/**
 * Simulates Amazon's response time of one to two seconds, unless all results are stored. Tests use the small world,
 * which doesn't wait.
 */
export async function waitForAmazon(workspace: Workspace, { asins, fresh }: Asked): Promise<void> {
  const { stored, isConnected } = eligibilityOf(workspace);
  const asked = asins.filter((it) => fresh || !stored(it).fresh).length;
  if (isConnected && asked > 0 && workspace.world.size === "large") await sleep(SECOND + asked * 40);
}

const checkProducts = job("eligibility.check", 2 * SECOND, ({ workspace }, { asins, fresh }: Asked) => {
  const { check } = eligibilityOf(workspace);
  return resultOf(
    workspace,
    [...new Set(asins)].map((it) => check(it, fresh ? "Recheck" : "Product table", { fresh })),
  );
});

const storedQuery = z.object({
  asins: z
    .string()
    .transform((text) => text.split(","))
    .pipe(z.array(asin).max(100)),
});

const historyOf = (workspace: Workspace, params: unknown) =>
  eligibilityOf(workspace).history(parse(z.object({ asin }), params, "path").asin);

export const liveCheckRoutes = [
  get("/products/eligibility", "ungating.see", ({ workspace, query }) =>
    resultOf(workspace, query(storedQuery).asins.map(eligibilityOf(workspace).stored)),
  ),
  post("/products/eligibility/check", { right: "ungating.check_table", audit: false }, async (context) => {
    const asked = context.body(liveCheck);
    await waitForAmazon(context.workspace, asked);
    return checkProducts.orAtOnce(context, asked);
  }),
  get("/products/:asin/eligibility-history", "ungating.see", ({ workspace, params }) =>
    historyOf(workspace, params),
  ),
  get("/products/:asin/eligibility-history/regating", "ungating.see", ({ workspace, params, query }) => {
    const { quick_days } = query(
      z.object({ quick_days: z.coerce.number().int().min(1).max(365).default(30) }),
    );
    return regatingOf(historyOf(workspace, params), quick_days);
  }),
];
