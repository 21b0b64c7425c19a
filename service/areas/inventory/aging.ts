/** Simulates Amazon's inventory age report. The report is stored unchanged, and valued at current buy costs. */
import type { AgeBucket, AgingReport, AgingRow } from "#core/api/records/inventory.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { HOUR, iso, SECOND } from "#service/kernel/clock.ts";
import { task } from "#service/kernel/due.ts";
import { hash } from "#service/kernel/random.ts";
import { get, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import { sendToAmazon, switchOf } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { type Cents, money } from "#service/shop/money.ts";
import { storageFee } from "#service/world/fees.ts";
import { READS_AMAZON } from "./sync.ts";

const REPORT_TAKES = 70 * SECOND;

const BUCKETS: [AgeBucket, upToDays: number][] = [
  ["age_0_90", 90],
  ["age_91_180", 180],
  ["age_181_270", 270],
  ["age_271_365", 365],
  ["age_365_plus", Infinity],
];
const AGED: AgeBucket[] = ["age_181_270", "age_271_365", "age_365_plus"];

interface Line {
  sku: string;
  available: number;
  /** Null if Amazon didn't report the ages. */
  ages: Partial<Record<AgeBucket, number>> | null;
  storage: Cents | null;
}

interface Aging {
  status: "none" | "pending" | "done" | "failed";
  report: { at: number; lines: Line[] } | null;
}

function reportOf(workspace: Workspace, at: number): Aging["report"] {
  const account = accountOf(workspace);
  const nextMonth = new Date(at).setUTCDate(32);
  const lines = account.skus.flatMap((sku): Line[] => {
    const { available } = sku;
    if (sku.channel === "FBM" || available === 0) return [];
    const ages: Line["ages"] = {};
    for (const { days, units } of account.ages(sku)) {
      const [bucket] = BUCKETS.find(([, upToDays]) => days <= upToDays)!;
      ages[bucket] = (ages[bucket] ?? 0) + units;
    }
    return [
      {
        sku: sku.sku,
        available,
        ages: sku.index % 97 === 40 ? null : ages,
        storage: sku.product && sku.index % 83 !== 30 ? storageFee(sku.product, available, nextMonth) : null,
      },
    ];
  });
  return { at, lines };
}

const agingOf = stateOf("inventory.aging", (workspace: Workspace): Aging => {
  const hasAsked = workspace.sample === "live" || workspace.sample === "demo";
  return hasAsked
    ? { status: "done", report: reportOf(workspace, workspace.clock.now() - 2 * HOUR) }
    : { status: "none", report: null };
});

const reportOutcome = switchOf("inventory.aging", ["done", "failed"]);

const finish = task("inventory.aging-report", (workspace, outcome: "done" | "failed", at) => {
  const aging = agingOf(workspace);
  aging.status = hasAmazon(workspace) ? outcome : "failed";
  if (aging.status === "done") aging.report = reportOf(workspace, at);
});

type CostedLine = Line & { cost: Cents | null };

/**
 * Adds up the reported units in these buckets, and their value. The value is null if a SKU with such units has no buy
 * cost.
 */
function sumOf(lines: readonly CostedLine[], buckets: readonly AgeBucket[]) {
  let units = 0;
  let value: Cents | null = 0;
  for (const { ages, cost } of lines) {
    const held = buckets.reduce((sum, bucket) => sum + (ages?.[bucket] ?? 0), 0);
    units += held;
    if (held > 0) value = value === null || cost === null ? null : value + held * cost;
  }
  const isReported = lines.some(({ ages }) => ages);
  return {
    units: isReported ? units : null,
    value: isReported ? money(value) : null,
    complete: lines.every(({ ages }) => ages),
  };
}

function agingAnswer(workspace: Workspace): AgingReport {
  const account = accountOf(workspace);
  const { status, report } = agingOf(workspace);
  const lines = (report?.lines ?? []).map((line) => {
    const known = account.sku(line.sku);
    return { ...line, known, cost: (known && account.stock(known).lot?.landed) ?? null };
  });
  const rows = lines.map((line): AgingRow => {
    const units = (bucket: AgeBucket) => line.ages && (line.ages[bucket] ?? 0);
    return {
      seller_sku: line.sku,
      asin: line.known?.asin ?? null,
      product_name: line.known?.title ?? null,
      available: line.available,
      age_0_90: units("age_0_90"),
      age_91_180: units("age_91_180"),
      age_181_270: units("age_181_270"),
      age_271_365: units("age_271_365"),
      age_365_plus: units("age_365_plus"),
      value_aged_181_plus: sumOf([line], AGED).value,
      unit_cost: money(line.cost),
      est_storage_cost_next_month: money(line.storage),
    };
  });
  const aged = sumOf(lines, AGED);
  const isDemo = workspace.mode === "demo";
  return {
    status,
    rows,
    buckets: BUCKETS.map(([bucket]) => ({ bucket, ...sumOf(lines, [bucket]) })),
    as_of: report && iso(report.at),
    report_id: report && String(hash(`${workspace.id} ${report.at}`)),
    is_demo: isDemo,
    source: isDemo ? "sample" : "amazon_spapi",
    currency: workspace.marketplace.currency,
    units_aged_181_plus: aged.units,
    units_aged_complete: aged.complete,
    value_aged_181_plus: aged.value,
    notes: ["Ages are as of the day of the report. Values use your current buy costs."],
  };
}

export const agingRoutes = [
  get("/inventory/aging", "inventory.see", ({ workspace }) => agingAnswer(workspace)),

  post(
    "/inventory/aging/refresh",
    { ...READS_AMAZON, audit: "inventory.aging_request" },
    ({ workspace, now }) => {
      const aging = agingOf(workspace);
      if (aging.status !== "pending") {
        sendToAmazon(workspace, "Amazon Fulfillment");
        aging.status = "pending";
        finish(workspace, now + REPORT_TAKES, reportOutcome(workspace));
      }
      return agingAnswer(workspace);
    },
  ),
];
