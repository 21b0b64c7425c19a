import { skuSettingsOf } from "#service/areas/inventory/settings.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf, type Day } from "#service/shop/days.ts";
import { isListed, type Sku } from "#service/shop/sku.ts";
import { countOf, dotted } from "#ui/format.ts";
import { notify } from "./notify.ts";
import { lowStockUnits } from "./preferences.ts";

interface LastLook {
  day: Day;
  /**
   * By member, the SKUs known to be low: by their index, the fewest units since goods last arrived. So neither what is
   * reserved and released again nor what a threshold takes in again is a new shortage.
   */
  known: Map<string, Map<number, number>>;
  /** Amazon was disconnected since. */
  isInterrupted?: boolean;
}

const looks = stateOf(
  "notifications.low-stock",
  (workspace: Workspace): LastLook => ({ day: accountOf(workspace).today, known: new Map() }),
);

/**
 * Looks once at each day since the last look, so that no dip is missed while nobody asked. Of the days that a new
 * connection brings all at once, only the last is news.
 */
export function tellLowStock(workspace: Workspace): void {
  const account = accountOf(workspace);
  // The first look tells all that is low already, so it waits for a connection.
  if (!account.hasBusiness) return;
  const last = looks(workspace);
  if (account.readAt! < calendarOf(workspace).startOf(account.today)) {
    last.isInterrupted = true;
    return;
  }
  for (const id of workspace.members.keys()) {
    if (last.known.has(id)) continue;
    last.known.set(id, new Map());
    const units = account.skus.map(({ available }) => available);
    tell(workspace, id, account.today, takeDrops(workspace, id, account.today, units, new Set()));
  }
  for (let day = last.isInterrupted ? account.today : last.day + 1; day <= account.today; day++) {
    const units = account.openingUnits(day);
    if (!units) continue;
    const hasArrived = ({ arrivals }: Sku) => arrivals.some((it) => it.day >= last.day && it.day < day);
    const restocked = new Set(account.skus.filter(hasArrived));
    for (const id of workspace.members.keys())
      tell(workspace, id, day, takeDrops(workspace, id, day, units, restocked));
    Object.assign(last, { day, isInterrupted: false });
  }
}

const thresholdOf = (workspace: Workspace, id: string) =>
  lowStockUnits({ workspace, user: workspace.users.get(id)! });

/**
 * Few units that arrive are no shortage yet: it begins when they sell. Where none were left on the evening that they
 * came, it waits a day, as more of the delivery may be checked in.
 */
function hasSold(workspace: Workspace, { arrivals, index }: Sku, day: Day, left: number): boolean {
  const latest = arrivals.findLast((it) => it.day < day);
  if (!latest) return false;
  // What lay there before an older delivery isn't known any more.
  const arrived = accountOf(workspace).openingUnits(latest.day + 1)?.[index] ?? latest.units;
  return left < arrived || (left === 0 && latest.day < day - 1);
}

/** Nobody reads more. Whoever connects a large shop, or raises the threshold, gets the rest as a number. */
const MOST_NAMED = 200;

interface Drop extends Pick<Sku, "sku" | "title"> {
  left: number;
}

/** The SKUs that a member doesn't know to be low yet, by that member's threshold of today. From now on they are known. */
function takeDrops(
  workspace: Workspace,
  id: string,
  day: Day,
  units: readonly number[],
  restocked: ReadonlySet<Sku>,
): Drop[] {
  const known = looks(workspace).known.get(id)!;
  const threshold = thresholdOf(workspace, id);
  const skus = accountOf(workspace).skus.slice(0, units.length);
  const settings = skuSettingsOf(workspace);
  const isMissed = (it: Sku) => isListed(it) && !settings.get(it.sku)?.hidden;
  return skus.flatMap((it) => {
    const left = units[it.index]!;
    const before = known.get(it.index) ?? Infinity;
    if (restocked.has(it)) known.delete(it.index);
    if (left > threshold || !hasSold(workspace, it, day, left)) return [];
    known.set(it.index, Math.min(left, known.get(it.index) ?? left));
    return before > threshold && isMissed(it) ? [{ sku: it.sku, title: it.title, left }] : [];
  });
}

function tell(workspace: Workspace, id: string, day: Day, drops: Drop[]): void {
  if (drops.length === 0) return;
  const threshold = countOf(thresholdOf(workspace, id), "unit");
  const lines = drops
    .sort((a, b) => a.left - b.left)
    .map(({ sku, title, left }) => dotted(`${sku} (${left} left)`, title));
  const others = lines.splice(MOST_NAMED).length;
  if (others > 0) lines.push(`and ${countOf(others, "other")}`);
  notify(
    workspace,
    {
      plane: "amazon",
      category: "inventory",
      severity: "warning",
      to: [id],
      title: `${countOf(drops.length, "SKU")} down to ${threshold} or fewer`,
      body: lines.join("\n"),
      link: "/inventory",
    },
    calendarOf(workspace).startOf(day),
  );
}
