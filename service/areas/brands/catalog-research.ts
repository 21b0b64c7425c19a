/** Handles "Research a brand", which records the brand's listings in Amazon's catalog as observations. */

import { z } from "zod";
import type { BrandResearchResult } from "#core/api/records/brands.ts";
import { eligibilityOf } from "#service/areas/eligibility/eligibility.ts";
import { observationsOf } from "#service/areas/research/observations.ts";
import { quirkOf } from "#service/areas/research/quirks.ts";
import { DAY, dayOf, SECOND } from "#service/kernel/clock.ts";
import { job } from "#service/kernel/jobs.ts";
import { refuse } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { countOf } from "#shared/format.ts";
import { brandNamed, searchedName } from "./names.ts";

const MOST_LISTINGS = 60;
export const RUNS_A_DAY = 10;

const runs = stateOf("brands.catalog-runs", (_: Workspace) => ({ day: 0, count: 0 }));

const research = job(
  "brands.research",
  2 * SECOND,
  ({ workspace, now }, name: string): BrandResearchResult => {
    const { brand, products } = brandNamed(workspace.world, name);
    const matches = products.slice(0, MOST_LISTINGS);
    const observations = observationsOf(workspace);
    const eligibility = eligibilityOf(workspace);
    for (const product of matches) {
      observations.add(product, "brand_research", now);
      eligibility.check(product.asin, "Brand research", { at: now });
    }
    const unchecked = matches.filter((product) => quirkOf(product) === "no-offers").length;
    return {
      brand,
      brand_matches: matches.length,
      catalog_items: Math.min(MOST_LISTINGS, Math.max(matches.length, workspace.world.search(brand).length)),
      offers_checked: matches.length - unchecked,
      notes: [
        matches.length === 0 &&
          "No listing has exactly this brand name. Check the spelling on a product's page.",
        products.length > matches.length &&
          `The brand has more than the ${MOST_LISTINGS} listings that one run can check.`,
        unchecked > 0 && `Amazon returned no offers for ${countOf(unchecked, "listing")}.`,
      ].filter((note) => note !== false),
    };
  },
);

export function researchInCatalog(member: Context) {
  const { brand } = member.body(z.object({ brand: searchedName }));
  const { workspace, now } = member;
  const used = runs(workspace);
  if (used.day !== dayOf(now)) Object.assign(used, { day: dayOf(now), count: 0 });
  if (used.count >= RUNS_A_DAY) {
    refuse(
      429,
      `Your workspace has used today's ${RUNS_A_DAY} brand research runs. Try again after midnight UTC.`,
      {
        "retry-after": String(Math.ceil((DAY - (now % DAY)) / SECOND)),
      },
    );
  }
  used.count++;
  member.note({ target: brand });
  return research.orAtOnce(member, brand);
}
