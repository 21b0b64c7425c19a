import { accountOf } from "#service/account/account.ts";
import { calendarOf } from "#service/account/days.ts";
import { isListed } from "#service/account/sku.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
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

/** Once a day, tells each member of the SKUs that have dropped to that member's threshold since the last look. */
export function tellLowStock(workspace: Workspace): void {
  const { today, skus } = accountOf(workspace);
  const last = looks(workspace);
  if (today <= last.day) return;
  for (const id of workspace.members.keys()) {
    const threshold = lowStockUnits({ workspace, user: workspace.users.get(id)! });
    const low = skus
      .filter(
        (sku) => isListed(sku) && sku.available <= threshold && (last.units[sku.index] ?? 0) > threshold,
      )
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
      calendarOf(workspace).startOf(today),
    );
  }
  Object.assign(last, { day: today, units: skus.map(({ available }) => available) });
}
