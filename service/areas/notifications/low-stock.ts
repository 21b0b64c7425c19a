/*
 * The hourly routine acts only in the run where the marketplace day changes. It then compares the
 * opening units of two successive days, found by each SKU's `index`, with the threshold that the
 * member set in `preferences.ts`. A member with newly low SKUs gets one message that lists them
 * all, lowest stock first, and the others get nothing.
 */
import { getSkuSettings } from "#service/areas/inventory/settings.ts";
import { HOUR } from "#service/kernel/clock.ts";
import { defineRoutine } from "#service/kernel/due.ts";
import { getAccount } from "#service/shop/account.ts";
import { getCalendar } from "#service/shop/days.ts";
import { isListed } from "#service/shop/sku.ts";
import { formatCount, joinWithDots } from "#shared/format.ts";
import { notify } from "./notify.ts";
import { getLowStockThreshold } from "./preferences.ts";

/**
 * At the start of each marketplace day, tells each member which SKUs have dropped to the member's threshold since the
 * day before.
 */
defineRoutine("notifications.low-stock", { every: HOUR, maxMissedRuns: 30 * 24 }, (workspace, now) => {
  const { getDayAt } = getCalendar(workspace);
  // Without this, each hourly run would send the day's message again.
  if (getDayAt(now - HOUR) === getDayAt(now)) return;
  const account = getAccount(workspace);
  const previousUnits = account.getOpeningUnits(account.today - 1);
  const currentUnits = account.getOpeningUnits(account.today);
  if (!previousUnits || !currentUnits) return;
  const settings = getSkuSettings(workspace);
  const skus = account.skus.filter((it) => isListed(it) && !settings.get(it.name)?.hidden);
  for (const id of workspace.members.keys()) {
    const threshold = getLowStockThreshold({ workspace, user: workspace.users.get(id)! });
    // Both conditions are needed to catch only the drop itself: with a threshold of 10, going from
    // 12 to 9 counts, but going from 9 to 7 doesn't.
    const lowSkus = skus
      .filter(({ index }) => previousUnits[index]! > threshold && currentUnits[index]! <= threshold)
      .sort((a, b) => currentUnits[a.index]! - currentUnits[b.index]!);
    if (lowSkus.length === 0) continue;
    notify(workspace, {
      plane: "amazon",
      category: "inventory",
      severity: "warning",
      to: [id],
      title: `${formatCount(lowSkus.length, "SKU")} down to ${formatCount(threshold, "unit")} or fewer`,
      body: lowSkus
        .map(({ name, title, index }) => joinWithDots(`${name} (${currentUnits[index]} left)`, title))
        .join("\n"),
      link: "/inventory",
    });
  }
});
