/** Simulates Amazon's inventory age report. The report is stored unchanged, and valued at current buy costs. */
import type { AgeBucket, AgingReport, AgingRow } from "#core/api/records/inventory.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { HOUR, SECOND, toIsoString } from "#service/kernel/clock.ts";
import { defineTask } from "#service/kernel/due.ts";
import { hash } from "#service/kernel/random.ts";
import { get, post } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import { defineSwitch, sendToAmazon } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { type Cents, centsToAmount } from "#service/shop/money.ts";
import { getStorageFee } from "#service/world/fees.ts";
import { AMAZON_READ_OPTIONS } from "./sync.ts";

const REPORT_DURATION = 70 * SECOND;

/**
 * Limits are inclusive and must stay in ascending order, because the first one that fits is used.
 * The infinite last limit makes sure that every age finds a bucket.
 */
const BUCKETS: [AgeBucket, upToDays: number][] = [
  ["age_0_90", 90],
  ["age_91_180", 180],
  ["age_181_270", 270],
  ["age_271_365", 365],
  ["age_365_plus", Infinity],
];
const AGED_BUCKETS: AgeBucket[] = ["age_181_270", "age_271_365", "age_365_plus"];

/**
 * Holds the SKU's name instead of its title or cost, which createAgingResponse looks up each time.
 */
interface ReportLine {
  sku: string;
  available: number;
  /** Null if Amazon didn't report the ages. */
  ages: Partial<Record<AgeBucket, number>> | null;
  storage: Cents | null;
}

/**
 * The report is separate from the status, so an earlier report stays available while a new one is
 * pending or has failed.
 */
interface AgingState {
  status: "none" | "pending" | "done" | "failed";
  report: { at: number; lines: ReportLine[] } | null;
}

/**
 * Stock and ages are those of the account at the time of the call. The given time sets the
 * report's date and the month of the storage fee.
 */
function simulateReport(workspace: Workspace, at: number): AgingState["report"] {
  const account = getAccount(workspace);
  // Every month has fewer than 32 days, so this date is in the next one.
  const nextMonth = new Date(at).setUTCDate(32);
  const lines = account.skus.flatMap((sku): ReportLine[] => {
    const { available } = sku;
    // SKUs without stock and those with the channel FBM get no line at all, which differs from a
    // line with unknown ages.
    if (sku.channel === "FBM" || available === 0) return [];
    const ages: ReportLine["ages"] = {};
    for (const { days, units } of account.getStockAges(sku)) {
      // For example, 90 days still falls in the first bucket, 91 in the second and 200 in the
      // third.
      const [bucket] = BUCKETS.find(([, upToDays]) => days <= upToDays)!;
      ages[bucket] = (ages[bucket] ?? 0) + units;
    }
    // Amazon doesn't report everything for some SKUs.
    const hasAges = sku.index % 97 !== 40;
    // The remainders pick out a few fixed SKUs: indexes 40 and 137 have no ages, and 30 and 113 no
    // storage fee. The same SKUs are affected in each report.
    const hasStorageFee = sku.index % 83 !== 30;
    return [
      {
        sku: sku.name,
        available,
        ages: hasAges ? ages : null,
        storage: sku.product && hasStorageFee ? getStorageFee(sku.product, available, nextMonth) : null,
      },
    ];
  });
  return { at, lines };
}

/**
 * Live and demo samples start with a finished report from two hours ago. Other workspaces have
 * none until one is requested.
 */
const getAgingState = defineState("inventory.aging", (workspace: Workspace): AgingState => {
  const hasReport = workspace.sample === "live" || workspace.sample === "demo";
  return hasReport
    ? { status: "done", report: simulateReport(workspace, workspace.clock.now() - 2 * HOUR) }
    : { status: "none", report: null };
});

const getReportOutcome = defineSwitch("inventory.aging", ["done", "failed"]);

/**
 * Runs when the requested report is due. The outcome was chosen at the request, but access to
 * Amazon is checked again here, so losing it in the meantime makes the report fail. A failure
 * leaves the previous report in place.
 */
const scheduleReport = defineTask("inventory.aging-report", (workspace, outcome: "done" | "failed", at) => {
  const aging = getAgingState(workspace);
  aging.status = hasAmazon(workspace) ? outcome : "failed";
  if (aging.status === "done") aging.report = simulateReport(workspace, at);
});

type LineWithCost = ReportLine & { cost: Cents | null };

/**
 * Adds up the reported units in these buckets, and their value. The value is null if a SKU with such units has no buy
 * cost.
 */
function sumBuckets(lines: readonly LineWithCost[], buckets: readonly AgeBucket[]) {
  let units = 0;
  let value: Cents | null = 0;
  for (const { ages, cost } of lines) {
    // Missing buckets and unreported ages count as zero here. The result below tells them apart
    // from a real zero.
    const lineUnits = buckets.reduce((sum, bucket) => sum + (ages?.[bucket] ?? 0), 0);
    units += lineUnits;
    // Once the value is null, it stays null. With 5 units at 300 cents the value is 1500, but 2
    // more units without a cost make the whole value null. A SKU with no units in these buckets
    // doesn't affect it.
    if (lineUnits > 0) value = value === null || cost === null ? null : value + lineUnits * cost;
  }
  // One line with ages is enough for a total, while complete needs ages on every line. Without any
  // lines, the totals are null and complete is true.
  const isReported = lines.some(({ ages }) => ages);
  return {
    units: isReported ? units : null,
    value: isReported ? centsToAmount(value) : null,
    complete: lines.every(({ ages }) => ages),
  };
}

function createAgingResponse(workspace: Workspace): AgingReport {
  const account = getAccount(workspace);
  const { status, report } = getAgingState(workspace);
  // Joins the stored lines with the current account. If the SKU is no longer found there, the line
  // stays, but its title, ASIN and cost are null.
  const lines = (report?.lines ?? []).map((line) => {
    const accountSku = account.findSku(line.sku);
    return { ...line, accountSku, cost: (accountSku && account.getStock(accountSku).lot?.landed) ?? null };
  });
  const rows = lines.map((line): AgingRow => {
    // Gives null if the ages weren't reported, but 0 if they were and this bucket is empty.
    const getUnits = (bucket: AgeBucket) => line.ages && (line.ages[bucket] ?? 0);
    return {
      seller_sku: line.sku,
      asin: line.accountSku?.asin ?? null,
      product_name: line.accountSku?.title ?? null,
      available: line.available,
      age_0_90: getUnits("age_0_90"),
      age_91_180: getUnits("age_91_180"),
      age_181_270: getUnits("age_181_270"),
      age_271_365: getUnits("age_271_365"),
      age_365_plus: getUnits("age_365_plus"),
      value_aged_181_plus: sumBuckets([line], AGED_BUCKETS).value,
      unit_cost: centsToAmount(line.cost),
      est_storage_cost_next_month: centsToAmount(line.storage),
    };
  });
  const agedTotals = sumBuckets(lines, AGED_BUCKETS);
  const isDemo = workspace.mode === "demo";
  // The report ID is a hash of the workspace and the report's time, so it stays the same until a
  // new report replaces this one.
  return {
    status,
    rows,
    buckets: BUCKETS.map(([bucket]) => ({ bucket, ...sumBuckets(lines, [bucket]) })),
    as_of: report && toIsoString(report.at),
    report_id: report && String(hash(`${workspace.id} ${report.at}`)),
    is_demo: isDemo,
    source: isDemo ? "sample" : "amazon_spapi",
    currency: workspace.marketplace.currency,
    units_aged_181_plus: agedTotals.units,
    units_aged_complete: agedTotals.complete,
    value_aged_181_plus: agedTotals.value,
    notes: ["Ages are as of the day of the report. Values use your current buy costs."],
  };
}

export const agingRoutes = [
  get("/inventory/aging", "inventory.see", ({ workspace }) => createAgingResponse(workspace)),

  post(
    "/inventory/aging/refresh",
    { ...AMAZON_READ_OPTIONS, audit: "inventory.aging_request" },
    ({ workspace, now }) => {
      const aging = getAgingState(workspace);
      // While a report is pending, another request schedules nothing and returns the current
      // state.
      if (aging.status !== "pending") {
        // This comes before the status change. If it throws, the status doesn't get stuck at
        // pending without a scheduled task to end it.
        sendToAmazon(workspace, "Amazon Fulfillment");
        aging.status = "pending";
        scheduleReport(workspace, now + REPORT_DURATION, getReportOutcome(workspace));
      }
      return createAgingResponse(workspace);
    },
  ),
];
