/**
 * A workspace's connection to Amazon. The workspace's mode goes from "setup" to "connecting" during the checks, and
 * then to "live".
 */
import type { SpapiCheck, SpapiCheckReport } from "#core/api/records/integrations.ts";
import { getSyncState } from "#service/areas/inventory/sync.ts";
import { getMissingRoles } from "#service/kernel/access.ts";
import { HOUR, SECOND, toIsoString } from "#service/kernel/clock.ts";
import { defineRoutine, defineTask } from "#service/kernel/due.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { defineState } from "#service/kernel/state.ts";
import { defineSwitch } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";

const OPERATIONS = [
  ["catalog", "Product catalog", "searchCatalogItems", "Product Listing"],
  ["pricing", "Prices and offers", "getItemOffers", "Pricing"],
  ["fees", "Fee estimates", "getMyFeesEstimates", "Pricing"],
  ["restrictions", "Selling eligibility", "getListingsRestrictions", "Product Listing"],
  ["inventory", "FBA inventory", "getInventorySummaries", "Amazon Fulfillment"],
  ["orders", "Orders", "getOrders", "Inventory and Order Tracking"],
  ["finance", "Payouts", "listTransactions", "Finance and Accounting"],
] as const;
const STEP_MS = 3 * SECOND;

const DENIED_ROLES = {
  granted: null,
  optional_missing: "Finance and Accounting",
  required_missing: "Pricing",
};
const getRolesOutcome = defineSwitch("integrations.roles", [
  "granted",
  "optional_missing",
  "required_missing",
]);
const getActivationOutcome = defineSwitch("integrations.activation", [
  "started",
  "manual",
  "dispatch_failed",
]);

type Outcome = Pick<SpapiCheckReport, "status" | "ready" | "detail">;

function getOutcome(checks: readonly { ok: boolean; required: boolean }[]): Outcome {
  const [, nextLabel] = OPERATIONS[checks.length] ?? [];
  if (nextLabel) {
    const detail = `Checking ${checks.length + 1} of ${OPERATIONS.length}: ${nextLabel}`;
    return { status: "running", ready: false, detail };
  }
  if (checks.some(({ ok, required }) => required && !ok)) {
    const detail = "Amazon refused an operation that Zanquill needs.";
    return { status: "failed", ready: false, detail };
  }
  return { status: "ready", ready: true, detail: null };
}

interface ReportOptions {
  checkedAt: number;
  /** The role that Amazon hasn't granted, if any. */
  deniedRole?: string | null;
  /** How many operations have been checked so far. By default, all of them. */
  checkedCount?: number;
}

function createReport({
  checkedAt,
  deniedRole,
  checkedCount = OPERATIONS.length,
}: ReportOptions): SpapiCheckReport {
  const checks = OPERATIONS.slice(0, checkedCount).map(([key, label, operation, role]) => ({
    key,
    label,
    operation,
    role,
    required: key !== "finance",
    ok: role !== deniedRole,
    detail: role === deniedRole ? "Access denied" : "Answered",
  }));
  const failedChecks = checks.filter(({ ok }) => !ok);
  return {
    checked_at: toIsoString(checkedAt),
    sandbox: false,
    ...getOutcome(checks),
    missing_roles: [...new Set(failedChecks.map(({ role }) => role))],
    checks,
  };
}

/** Increasing `run` cancels the running checks. */
const getConnection = defineState("integrations.amazon", ({ mode, clock }: Workspace) => ({
  run: 0,
  report: mode === "live" ? createReport({ checkedAt: clock.now() - 6 * HOUR }) : null,
}));

export const getStoredCheck = (workspace: Workspace): SpapiCheck => ({
  report: getConnection(workspace).report,
});

function storeReport(workspace: Workspace, report: SpapiCheckReport | null): void {
  getConnection(workspace).report = report;
  const missingRoleSet = getMissingRoles(workspace);
  missingRoleSet.clear();
  for (const role of report?.missing_roles ?? []) missingRoleSet.add(role);
}

function applyReport(workspace: Workspace, report: SpapiCheckReport): void {
  storeReport(workspace, { ...report, sandbox: workspace.mode === "demo" });
  if (!report.ready || workspace.mode !== "connecting") return;
  workspace.mode = "live";
  getSyncState(workspace).at = workspace.clock.now();
}

type Step = { run: number; tried: number };

function runCheck(workspace: Workspace, checkedAt: number, checkedCount?: number): void {
  const deniedRole = DENIED_ROLES[getRolesOutcome(workspace)];
  applyReport(workspace, createReport({ checkedAt, deniedRole, checkedCount }));
}

const scheduleCheck = defineTask(
  "integrations.activate",
  (workspace, { run, tried: checkedCount }: Step, now) => {
    if (run === getConnection(workspace).run) runCheck(workspace, now, checkedCount);
  },
);

/**
 * Runs a new check every hour while a role is missing. Nothing else can show that Amazon has granted the role, because
 * requests that need it aren't sent.
 */
defineRoutine("integrations.missing-roles", { every: HOUR }, (workspace, now) => {
  if (getMissingRoles(workspace).size > 0 && getConnection(workspace).report?.status !== "running")
    runCheck(workspace, now);
});

export const checkAmazon = defineJob("integrations.check", STEP_MS, ({ workspace, now }) => {
  getConnection(workspace).run++;
  runCheck(workspace, now);
  return getStoredCheck(workspace);
});

export function disconnectAmazon(workspace: Workspace): void {
  workspace.mode = "setup";
  // Load the account now, so that it registers the disconnection and adds no new data.
  getAccount(workspace);
  getConnection(workspace).run++;
  storeReport(workspace, null);
}

/** Returns "started" if the checks have started. Otherwise, returns the reason that the user has to start them. */
export function connectAmazon(workspace: Workspace, now: number) {
  // Cancel the checks of an earlier connection, and remove its results.
  disconnectAmazon(workspace);
  workspace.mode = "connecting";
  const outcome = getActivationOutcome(workspace);
  if (outcome === "started") {
    const { run } = getConnection(workspace);
    for (let checkedCount = 0; checkedCount <= OPERATIONS.length; checkedCount++)
      scheduleCheck(workspace, now + checkedCount * STEP_MS, { run, tried: checkedCount });
  }
  return outcome;
}

/** The state of the connection, for the user's record. */
export function getAmazonProgress(workspace: Workspace) {
  const detail = getConnection(workspace).report?.detail ?? "Waiting for the connection check";
  return {
    data_mode_detail: workspace.mode === "connecting" ? detail : null,
    missing_amazon_roles: [...getMissingRoles(workspace)],
  };
}
