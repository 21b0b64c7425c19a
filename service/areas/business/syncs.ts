/**
 * The sample account is always up to date. A sync only checks that Amazon responds, and returns how much data there is.
 */
import { z } from "zod";
import { getSyncState } from "#service/areas/inventory/sync.ts";
import { getMissingRoles } from "#service/kernel/access.ts";
import type { AuditAction } from "#service/kernel/audit.ts";
import { HOUR, SECOND, toIsoString } from "#service/kernel/clock.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { post } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import { sendToAmazon } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";

interface SyncScope {
  days: number;
  withOrders?: boolean;
  withStock?: boolean;
}

const syncBody = z.object({ days: z.number().int().min(1).max(730) });

const getLastSync = defineState("business.synced", (_: Workspace) => ({ at: 0 }));

/** Returns the time of the last order sync. Orders are also synced automatically every hour. */
export function getOrdersSyncedAt(workspace: Workspace): string | null {
  const { lastReadAt } = getAccount(workspace);
  if (lastReadAt === null) return null;
  const lastAutomaticSync = Math.floor(lastReadAt / HOUR) * HOUR;
  return toIsoString(Math.max(getLastSync(workspace).at, lastAutomaticSync));
}

const sync = defineJob(
  "business.sync",
  3 * SECOND,
  ({ workspace, now }, { days, withOrders, withStock }: SyncScope) => {
    if (withOrders) getLastSync(workspace).at = now;
    if (withStock) getSyncState(workspace).at = now;
    return countAvailableData(workspace, days);
  },
);

function countAvailableData(workspace: Workspace, days: number) {
  const account = getAccount(workspace);
  const from = account.today - days + 1;
  return {
    orders: account.getOrders(from, account.today).length,
    transactions: account.getTotal(from, account.today).lines,
    settlements: account.getSettlements().filter(({ to }) => to >= from).length,
    missing_role: getMissingRoles(workspace).has(FINANCE_ROLE) ? FINANCE_ROLE : null,
  };
}

const ORDERS_ROLE = "Inventory and Order Tracking";
const FINANCE_ROLE = "Finance and Accounting";

/** The request must set the number of days, unless `fixedScope` does. */
const createSyncRoute = (
  path: string,
  audit: AuditAction,
  role: string,
  fixedScope: Partial<SyncScope> = {},
) =>
  post(path, { permission: "analytics.sync", requirements: ["checked"], audit }, (context) => {
    const scope = { ...fixedScope, days: fixedScope.days ?? context.parseBody(syncBody).days };
    sendToAmazon(context.workspace, role);
    context.addAuditDetails({ target: "Amazon Seller Account", details: { days: scope.days } });
    return sync(context, scope, { key: `${path} ${scope.days}` });
  });

export const syncRoutes = [
  // Don't require the finance role here, because a connection without it can still sync orders and stock.
  createSyncRoute("/business/sync", "finance.sync", ORDERS_ROLE, {
    days: 30,
    withOrders: true,
    withStock: true,
  }),
  createSyncRoute("/orders/sync", "order.sync", ORDERS_ROLE, { withOrders: true }),
  createSyncRoute("/finance/transactions/sync", "finance.sync", FINANCE_ROLE),
  createSyncRoute("/finance/settlements/sync-reports", "finance.sync", FINANCE_ROLE, { days: 90 }),
];
