/**
 * The sample account is always up to date. A sync only checks that Amazon responds, and returns how much data there is.
 */
import { z } from "zod";
import { syncedOf } from "#service/areas/inventory/sync.ts";
import { missingRoles } from "#service/kernel/access.ts";
import type { AuditAction } from "#service/kernel/audit.ts";
import { HOUR, isoOrNull, SECOND } from "#service/kernel/clock.ts";
import { job } from "#service/kernel/jobs.ts";
import { post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import { sendToAmazon } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";

interface Extent {
  days: number;
  withOrders?: boolean;
  withStock?: boolean;
}

const range = z.object({ days: z.number().int().min(1).max(730) });

const lastSync = stateOf("business.synced", (_: Workspace) => ({ at: 0 }));

/** Returns the time of the last order sync. Orders are also synced automatically every hour. */
export function ordersSyncedAt(workspace: Workspace): string | null {
  const { readAt } = accountOf(workspace);
  return isoOrNull(readAt && Math.max(lastSync(workspace).at, Math.floor(readAt / HOUR) * HOUR));
}

const sync = job(
  "business.sync",
  3 * SECOND,
  ({ workspace, now }, { days, withOrders, withStock }: Extent) => {
    if (withOrders) lastSync(workspace).at = now;
    if (withStock) syncedOf(workspace).at = now;
    return onFile(workspace, days);
  },
);

function onFile(workspace: Workspace, days: number) {
  const account = accountOf(workspace);
  const from = account.today - days + 1;
  return {
    orders: account.orders(from, account.today).length,
    transactions: account.total(from, account.today).lines,
    settlements: account.settlements().filter(({ to }) => to >= from).length,
    missing_role: missingRoles(workspace).has(FINANCE) ? FINANCE : null,
  };
}

const ORDERS = "Inventory and Order Tracking";
const FINANCE = "Finance and Accounting";

/** The request must set the number of days, unless `extent` does. */
const syncRoute = (path: string, audit: AuditAction, role: string, extent: Partial<Extent> = {}) =>
  post(path, { right: "analytics.sync", needs: ["checked"], audit }, (context) => {
    const asked = { ...extent, days: extent.days ?? context.body(range).days };
    sendToAmazon(context.workspace, role);
    context.note({ target: "Amazon Seller Account", details: { days: asked.days } });
    return sync(context, asked, { key: `${path} ${asked.days}` });
  });

export const syncRoutes = [
  // Don't require the finance role here, because a connection without it can still sync orders and stock.
  syncRoute("/business/sync", "finance.sync", ORDERS, { days: 30, withOrders: true, withStock: true }),
  syncRoute("/orders/sync", "order.sync", ORDERS, { withOrders: true }),
  syncRoute("/finance/transactions/sync", "finance.sync", FINANCE),
  syncRoute("/finance/settlements/sync-reports", "finance.sync", FINANCE, { days: 90 }),
];
