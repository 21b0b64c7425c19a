/*
 * Answers requests for stored eligibility, live checks and a product's check history. Stored
 * lookups and histories only read through the eligibility checker. A live check first waits as
 * long as Amazon would take, then runs a job that checks each distinct product and stores the
 * results. The regating route passes the same history on to be summarized.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { z } from "zod";
import type { EligibilityCheckResult, EligibilityItem } from "#core/api/records/eligibility.ts";
import { hasAmazon, NO_AMAZON } from "#service/kernel/access.ts";
import { SECOND } from "#service/kernel/clock.ts";
import { asin, flag } from "#service/kernel/fields.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { parseOrReject } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { createEligibilityChecker } from "./eligibility.ts";
import { summarizeRegating } from "./regating.ts";

/** The products in one request to Amazon. */
export const asinChunk = z.array(asin).min(1).max(25);

/**
 * `fresh` asks for a new check even for products that already have a result from today.
 */
const liveCheckFields = z.object({ asins: asinChunk, fresh: flag });
type CheckRequest = z.output<typeof liveCheckFields>;

export const createCheckResult = (
  workspace: Workspace,
  items: EligibilityItem[],
): EligibilityCheckResult => ({
  items,
  amazon_connected: hasAmazon(workspace),
  reason: hasAmazon(workspace) ? null : NO_AMAZON.reason,
});

/**
 * Simulates Amazon's response time of one to two seconds, unless all results are stored. Tests use the small world,
 * which doesn't wait.
 */
export async function waitForAmazon(workspace: Workspace, { asins, fresh }: CheckRequest): Promise<void> {
  const { getStoredResult, isConnected } = createEligibilityChecker(workspace);
  // Duplicates count here, although the job checks a repeated ASIN just once.
  const requestCount = asins.filter((it) => fresh || !getStoredResult(it).fresh).length;
  // One stale product waits 1,040 ms, and a full chunk of 25 waits 1,000 + 25 × 40 = 2,000 ms.
  if (isConnected && requestCount > 0 && workspace.world.size === "large")
    await sleep(SECOND + requestCount * 40);
}

const checkProducts = defineJob(
  "eligibility.check",
  2 * SECOND,
  ({ workspace }, { asins, fresh }: CheckRequest) => {
    const { check } = createEligibilityChecker(workspace);
    // The set keeps a repeated ASIN from being stored twice when `fresh` is set, so there can be
    // fewer items than ASINs in the request.
    return createCheckResult(
      workspace,
      [...new Set(asins)].map((it) => check(it, fresh ? "Recheck" : "Product table", { fresh })),
    );
  },
);

/**
 * This only reads stored results, so it accepts more products than a chunk for Amazon.
 */
const storedQuery = z.object({
  asins: z
    .string()
    .transform((text) => text.split(","))
    .pipe(z.array(asin).max(100)),
});

const getHistory = (workspace: Workspace, params: unknown) =>
  createEligibilityChecker(workspace).getHistory(parseOrReject(z.object({ asin }), params, "path").asin);

export const liveCheckRoutes = [
  get("/products/eligibility", "ungating.see", ({ workspace, parseQuery }) =>
    createCheckResult(
      workspace,
      parseQuery(storedQuery).asins.map(createEligibilityChecker(workspace).getStoredResult),
    ),
  ),
  post(
    "/products/eligibility/check",
    { permission: "ungating.check_table", audit: false },
    async (context) => {
      const request = context.parseBody(liveCheckFields);
      // The wait must come before the job. Afterwards the new results would count as fresh, and
      // without `fresh` there would often be nothing to wait for.
      await waitForAmazon(context.workspace, request);
      return checkProducts.runImmediately(context, request);
    },
  ),
  get("/products/:asin/eligibility-history", "ungating.see", ({ workspace, params }) =>
    getHistory(workspace, params),
  ),
  get("/products/:asin/eligibility-history/regating", "ungating.see", ({ workspace, params, parseQuery }) => {
    // Query values arrive as text, so the number is coerced before its range is checked.
    const { quick_days } = parseQuery(
      z.object({ quick_days: z.coerce.number().int().min(1).max(365).default(30) }),
    );
    return summarizeRegating(getHistory(workspace, params), quick_days);
  }),
];
