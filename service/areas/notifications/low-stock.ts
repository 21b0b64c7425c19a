import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf, type Day } from "#service/shop/days.ts";
import { isListed, type Sku } from "#service/shop/sku.ts";
import { countOf } from "#ui/format.ts";
import { notify } from "./notify.ts";
import { lowStockUnits } from "./preferences.ts";

/** The last look at the stock. */
const looks = stateOf("notifications.lowStock", (workspace: Workspace) => {
  const { today, skus } = accountOf(workspace);
  return {
    day: today,
    /** Of each SKU, its fewest units since goods last arrived: what is reserved and released again is no new shortage. */
    lowest: skus.map(({ available }) => available),
    /** By the members' ids. */
    thresholds: new Map<string, number>(),
  };
});

const thresholdOf = (workspace: Workspace, id: string) =>
  lowStockUnits({ workspace, user: workspace.users.get(id)! });

/** Looks once at each day since the last look, so that no dip is missed while nobody asked. */
export function tellLowStock(workspace: Workspace): void {
  const account = accountOf(workspace);
  const last = looks(workspace);
  for (const id of workspace.members.keys())
    if (!last.thresholds.has(id)) last.thresholds.set(id, thresholdOf(workspace, id));
  for (let day = last.day + 1; day <= account.today; day++) {
    const units = account.openingUnits(day);
    if (!units) continue;
    tellDrops(workspace, day, units);
    const hasArrived = (sku: Sku) => sku.arrivals.some((it) => it.day >= last.day && it.day < day);
    last.lowest = units.map((now, i) =>
      hasArrived(account.skus[i]!) ? now : Math.min(now, last.lowest[i] ?? now),
    );
    last.day = day;
  }
}

/** Tells each member of the SKUs that have dropped to that member's threshold, or that a raised one now takes in. */
function tellDrops(workspace: Workspace, day: Day, units: readonly number[]): void {
  const { lowest, thresholds } = looks(workspace);
  const listed = accountOf(workspace).skus.slice(0, units.length).filter(isListed);
  for (const id of workspace.members.keys()) {
    const threshold = thresholdOf(workspace, id);
    const known = Math.min(threshold, thresholds.get(id)!);
    thresholds.set(id, threshold);
    const low = listed
      .filter(({ index }) => units[index]! <= threshold && (lowest[index] ?? 0) > known)
      .sort((a, b) => units[a.index]! - units[b.index]!);
    if (low.length === 0) continue;
    notify(
      workspace,
      {
        plane: "amazon",
        category: "inventory",
        severity: "warning",
        to: [id],
        title: `${countOf(low.length, "SKU")} down to ${countOf(threshold, "unit")} or fewer`,
        body: `${low.map(({ sku, index }) => `${sku} (${units[index]} left)`).join(", ")}.`,
        link: "/inventory",
      },
      calendarOf(workspace).startOf(day),
    );
  }
}
