import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf, type Day } from "#service/shop/days.ts";
import { isListed } from "#service/shop/sku.ts";
import { countOf } from "#ui/format.ts";
import { notify } from "./notify.ts";
import { lowStockUnits } from "./preferences.ts";

const MOST_NAMED = 3;

/** The last look at the stock: its day, and the fulfillable units of each SKU. */
const looks = stateOf("notifications.stock", (workspace: Workspace) => {
  const { today, skus } = accountOf(workspace);
  // As they were before yesterday's orders reserved some.
  return { day: today - 1, units: skus.map(({ available, reserved }) => available + reserved) };
});

/** Looks once at each day since the last look, so that no dip is missed while nobody asked. */
export function tellLowStock(workspace: Workspace): void {
  const account = accountOf(workspace);
  const last = looks(workspace);
  while (last.day < account.today) {
    const units = account.openingUnits(++last.day);
    if (!units) continue;
    tellDrops(workspace, last.day, last.units, units);
    last.units = [...units];
  }
}

/** Tells each member of the SKUs that have dropped to that member's threshold. */
function tellDrops(
  workspace: Workspace,
  day: Day,
  before: readonly number[],
  units: readonly number[],
): void {
  const listed = accountOf(workspace)
    .skus.slice(0, units.length)
    .filter(isListed)
    .map(({ sku, index }) => ({ sku, had: before[index] ?? 0, available: units[index]! }));
  for (const id of workspace.members.keys()) {
    const threshold = lowStockUnits({ workspace, user: workspace.users.get(id)! });
    const low = listed
      .filter(({ had, available }) => available <= threshold && had > threshold)
      .sort((a, b) => a.available - b.available);
    if (low.length === 0) continue;
    const named = low.slice(0, MOST_NAMED).map(({ sku, available }) => `${sku} (${available} left)`);
    const more = low.length > MOST_NAMED ? ` and ${low.length - MOST_NAMED} more` : "";
    notify(
      workspace,
      {
        plane: "amazon",
        category: "inventory",
        severity: "warning",
        to: [id],
        title: `${countOf(low.length, "SKU")} down to ${countOf(threshold, "unit")} or fewer`,
        body: `${named.join(", ")}${more}.`,
        link: "/inventory",
      },
      calendarOf(workspace).startOf(day),
    );
  }
}
