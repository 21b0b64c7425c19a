/** Handles "Research a brand", which records the brand's listings in Amazon's catalog as observations. */

import { z } from "zod";
import type { BrandResearchResult } from "#core/api/records/brands.ts";
import { createEligibilityChecker } from "#service/areas/eligibility/eligibility.ts";
import { getObservations } from "#service/areas/research/observations.ts";
import { getSimulatedFault } from "#service/areas/research/simulated-faults.ts";
import { DAY, SECOND, toUtcDay } from "#service/kernel/clock.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { formatCount } from "#shared/format.ts";
import { getBrand, searchNameSchema } from "./names.ts";

const MAX_LISTINGS = 60;
export const MAX_DAILY_RUNS = 10;

/**
 * Kept for the workspace, not for each member, so its members share the daily runs.
 */
const getDailyRuns = defineState("brands.catalog-runs", (_: Workspace) => ({ day: 0, count: 0 }));

/**
 * Adds an observation and an eligibility check for each matching listing, then reports what it
 * found. A name without listings isn't an error: the result has zero matches and a note about the
 * spelling.
 */
const researchJob = defineJob(
  "brands.research",
  2 * SECOND,
  ({ workspace, now }, name: string): BrandResearchResult => {
    const { brand, products } = getBrand(workspace.world, name);
    const matches = products.slice(0, MAX_LISTINGS);
    const observations = getObservations(workspace);
    const eligibility = createEligibilityChecker(workspace);
    for (const product of matches) {
      // Both records get the time of the run, so they count as made at the same moment.
      observations.add(product, "brand_research", now);
      eligibility.check(product.asin, "Brand research", { at: now });
    }
    // Listings whose simulated lookup returns no offers are still recorded as observations. They
    // are only subtracted from the number of offers checked.
    const uncheckedCount = matches.filter((product) => getSimulatedFault(product) === "no-offers").length;
    // The number of catalog items is at least the number of matches and at most 60. With 12
    // matches, 5 search results give 12, and 200 give 60.
    return {
      brand,
      brand_matches: matches.length,
      catalog_items: Math.min(
        MAX_LISTINGS,
        Math.max(matches.length, workspace.world.searchProducts(brand).length),
      ),
      offers_checked: matches.length - uncheckedCount,
      notes: [
        matches.length === 0 &&
          "No listing has exactly this brand name. Check the spelling on a product's page.",
        products.length > matches.length &&
          `The brand has more than the ${MAX_LISTINGS} listings that one run can check.`,
        uncheckedCount > 0 && `Amazon returned no offers for ${formatCount(uncheckedCount, "listing")}.`,
      ].filter((note) => note !== false),
    };
  },
);

export function researchInCatalog(context: Context) {
  // Parsed before the counter is touched, so an invalid name doesn't use up a run.
  const { brand } = context.parseBody(z.object({ brand: searchNameSchema }));
  const { workspace, now } = context;
  const dailyRuns = getDailyRuns(workspace);
  // The counter is reset by the first request of a new UTC day. It is changed in place, so the
  // increment below applies to the stored object.
  if (dailyRuns.day !== toUtcDay(now)) Object.assign(dailyRuns, { day: toUtcDay(now), count: 0 });
  if (dailyRuns.count >= MAX_DAILY_RUNS) {
    // The retry-after header holds the seconds until midnight UTC, rounded up so that a client
    // doesn't return too early. At 23:00 UTC it is 3600.
    rejectRequest(
      429,
      `Your workspace has used today's ${MAX_DAILY_RUNS} brand research runs. Try again after midnight UTC.`,
      {
        "retry-after": String(Math.ceil((DAY - (now % DAY)) / SECOND)),
      },
    );
  }
  // Counts the run before the job starts, so a run that finds nothing still uses one of the ten.
  dailyRuns.count++;
  context.addAuditDetails({ target: brand });
  return researchJob.runImmediately(context, brand);
}
