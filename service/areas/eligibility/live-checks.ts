import { setTimeout as sleep } from "node:timers/promises";
import { z } from "zod";
import type { EligibilityCheckResult, EligibilityItem } from "#core/api/records/eligibility.ts";
import { SECOND } from "#service/kernel/clock.ts";
import { job } from "#service/kernel/jobs.ts";
import { parse } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { eligibilityOf } from "./eligibility.ts";
import { regatingOf } from "./regating.ts";
import { hasAmazon } from "./restrictions.ts";

export const NO_ACCOUNT = "No Amazon seller account is connected to this workspace.";

export const asin = z
  .string()
  .trim()
  .toUpperCase()
  .regex(/^[A-Z0-9]{10}$/, "An ASIN has 10 letters and digits.");

/** As many as Amazon is asked about at a time. */
export const asinChunk = z.array(asin).min(1).max(25);

export const resultOf = (workspace: Workspace, items: EligibilityItem[]): EligibilityCheckResult => ({
  items,
  amazon_connected: hasAmazon(workspace),
  reason: hasAmazon(workspace) ? null : NO_ACCOUNT,
});

/** One to three seconds, by how many products have no answer of today. The small world is for tests and never waits. */
export async function waitForAmazon(workspace: Workspace, asins: string[]): Promise<void> {
  const { stored, isConnected } = eligibilityOf(workspace);
  const asked = asins.filter((it) => !stored(it).fresh).length;
  if (isConnected && asked > 0 && workspace.world.size === "large") await sleep(SECOND + asked * 40);
}

function checkAll(workspace: Workspace, asins: string[], fresh: boolean) {
  const { check } = eligibilityOf(workspace);
  const source = fresh ? "Recheck" : "Product table";
  return resultOf(
    workspace,
    [...new Set(asins)].map((it) => check(it, source, { fresh })),
  );
}

const recheck = job("eligibility.recheck", SECOND, ({ workspace }, asins: string[]) =>
  checkAll(workspace, asins, true),
);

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
    const { workspace } = context;
    const { asins, fresh } = context.body(z.object({ asins: asinChunk, fresh: z.boolean().default(false) }));
    if (fresh) return recheck(context, asins);
    await waitForAmazon(workspace, asins);
    return checkAll(workspace, asins, false);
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
