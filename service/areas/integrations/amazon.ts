/**
 * A workspace's connection to Amazon. The workspace's mode goes from "setup" to "connecting" during the checks, and
 * then to "live".
 */
import type { SpapiCheck, SpapiCheckReport } from "#core/api/records/integrations.ts";
import { syncedOf } from "#service/areas/inventory/sync.ts";
import { missingRoles } from "#service/kernel/access.ts";
import { HOUR, iso, SECOND } from "#service/kernel/clock.ts";
import { routine, task } from "#service/kernel/due.ts";
import { job } from "#service/kernel/jobs.ts";
import { stateOf } from "#service/kernel/state.ts";
import { switchOf } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";

const OPERATIONS = [
  ["catalog", "Product catalog", "searchCatalogItems", "Product Listing"],
  ["pricing", "Prices and offers", "getItemOffers", "Pricing"],
  ["fees", "Fee estimates", "getMyFeesEstimates", "Pricing"],
  ["restrictions", "Selling eligibility", "getListingsRestrictions", "Product Listing"],
  ["inventory", "FBA inventory", "getInventorySummaries", "Amazon Fulfillment"],
  ["orders", "Orders", "getOrders", "Inventory and Order Tracking"],
  ["finance", "Payouts", "listTransactions", "Finance and Accounting"],
] as const;
const STEP = 3 * SECOND;

const WITHHELD = { granted: null, optional_missing: "Finance and Accounting", required_missing: "Pricing" };
const roles = switchOf("integrations.roles", ["granted", "optional_missing", "required_missing"]);
const activation = switchOf("integrations.activation", ["started", "manual", "dispatch_failed"]);

/** Returns the report after the first `tried` operations have been checked. */
function reportOf(at: number, withheld: string | null, tried: number = OPERATIONS.length): SpapiCheckReport {
  const checks = OPERATIONS.slice(0, tried).map(([key, label, operation, role]) => ({
    key,
    label,
    operation,
    role,
    required: key !== "finance",
    ok: role !== withheld,
    detail: role === withheld ? "Access denied" : "Answered",
  }));
  const failed = checks.filter(({ ok }) => !ok);
  const next = OPERATIONS[tried];
  const ready = !next && !failed.some(({ required }) => required);
  const problem = ready ? null : "Amazon refused an operation that Zanquill needs.";
  return {
    checked_at: iso(at),
    sandbox: false,
    status: ready ? "ready" : next ? "running" : "failed",
    ready,
    detail: next ? `Checking ${tried + 1} of ${OPERATIONS.length}: ${next[1]}` : problem,
    missing_roles: [...new Set(failed.map(({ role }) => role))],
    checks,
  };
}

/** Increasing `run` cancels the running checks. */
const connection = stateOf("integrations.amazon", ({ mode, clock }: Workspace) => ({
  run: 0,
  report: mode === "live" ? reportOf(clock.now() - 6 * HOUR, null) : null,
}));

export const storedCheck = (workspace: Workspace): SpapiCheck => ({ report: connection(workspace).report });

function keepReport(workspace: Workspace, report: SpapiCheckReport | null): void {
  connection(workspace).report = report;
  const missing = missingRoles(workspace);
  missing.clear();
  for (const role of report?.missing_roles ?? []) missing.add(role);
}

function keep(workspace: Workspace, report: SpapiCheckReport): void {
  keepReport(workspace, { ...report, sandbox: workspace.mode === "demo" });
  if (!report.ready || workspace.mode !== "connecting") return;
  workspace.mode = "live";
  syncedOf(workspace).at = workspace.clock.now();
}

type Step = { run: number; tried: number };

const check = (workspace: Workspace, at: number, tried?: number) =>
  keep(workspace, reportOf(at, WITHHELD[roles(workspace)], tried));

const tryNext = task("integrations.activate", (workspace, { run, tried }: Step, at) => {
  if (run === connection(workspace).run) check(workspace, at, tried);
});

/**
 * Runs a new check every hour while a role is missing. Nothing else can show that Amazon has granted the role, because
 * requests that need it aren't sent.
 */
routine("integrations.missing-roles", { every: HOUR }, (workspace, at) => {
  if (missingRoles(workspace).size > 0 && connection(workspace).report?.status !== "running")
    check(workspace, at);
});

export const checkAmazon = job("integrations.check", STEP, ({ workspace, now }) => {
  connection(workspace).run++;
  check(workspace, now);
  return storedCheck(workspace);
});

export function disconnectAmazon(workspace: Workspace): void {
  workspace.mode = "setup";
  // Load the account now, so that it registers the disconnection and adds no new data.
  accountOf(workspace);
  connection(workspace).run++;
  keepReport(workspace, null);
}

/** Returns "started" if the checks have started. Otherwise, returns the reason that the user has to start them. */
export function connectAmazon(workspace: Workspace, now: number) {
  disconnectAmazon(workspace);
  workspace.mode = "connecting";
  const how = activation(workspace);
  if (how === "started") {
    const { run } = connection(workspace);
    for (let tried = 0; tried <= OPERATIONS.length; tried++)
      tryNext(workspace, now + tried * STEP, { run, tried });
  }
  return how;
}

/** The state of the connection, for the user's record. */
export function amazonProgress(workspace: Workspace) {
  const detail = connection(workspace).report?.detail ?? "Waiting for the connection check";
  return {
    data_mode_detail: workspace.mode === "connecting" ? detail : null,
    missing_amazon_roles: [...missingRoles(workspace)],
  };
}
