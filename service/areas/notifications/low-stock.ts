import { skuSettingsOf } from "#service/areas/inventory/settings.ts";
import { HOUR } from "#service/kernel/clock.ts";
import { routine } from "#service/kernel/due.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf } from "#service/shop/days.ts";
import { isListed } from "#service/shop/sku.ts";
import { countOf, dotted } from "#shared/format.ts";
import { notify } from "./notify.ts";
import { lowStockUnits } from "./preferences.ts";

/**
 * At the start of each marketplace day, tells each member which SKUs have dropped to the member's threshold since the
 * day before.
 */
routine("notifications.low-stock", { every: HOUR, most: 30 * 24 }, (workspace, at) => {
  const { dayAt } = calendarOf(workspace);
  if (dayAt(at - HOUR) === dayAt(at)) return;
  const account = accountOf(workspace);
  const before = account.openingUnits(account.today - 1);
  const units = account.openingUnits(account.today);
  if (!before || !units) return;
  const settings = skuSettingsOf(workspace);
  const skus = account.skus.filter((it) => isListed(it) && !settings.get(it.sku)?.hidden);
  for (const id of workspace.members.keys()) {
    const threshold = lowStockUnits({ workspace, user: workspace.users.get(id)! });
    const dropped = skus
      .filter(({ index }) => before[index]! > threshold && units[index]! <= threshold)
      .sort((a, b) => units[a.index]! - units[b.index]!);
    if (dropped.length === 0) continue;
    notify(workspace, {
      plane: "amazon",
      category: "inventory",
      severity: "warning",
      to: [id],
      title: `${countOf(dropped.length, "SKU")} down to ${countOf(threshold, "unit")} or fewer`,
      body: dropped.map(({ sku, title, index }) => dotted(`${sku} (${units[index]} left)`, title)).join("\n"),
      link: "/inventory",
    });
  }
});
