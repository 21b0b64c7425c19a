/*
 * Checks the offers on a list of products, stores the changes found, and sends at most one
 * notification per run. A caller gets a run from `startRun`, then passes it to `runChecks`, or to
 * `skipRun` if nothing is to be checked. Each product's changes go to the front of
 * `watch.changes`, marked as waiting or unwanted. After the last product, the waiting changes,
 * including those left from earlier runs, are combined into one message. The steps share the watch
 * and the run, and change both in place.
 */
import { randomUUID } from "node:crypto";
import type { OfferChangeKind, OfferWatchRun, OfferWatchSettingsInput } from "#core/api/records/alerts.ts";
import { offerChangeText } from "#features/alerts/offer-change-text.ts";
import type { NotificationInput } from "#service/areas/notifications/notify.ts";
import type { Observation } from "#service/areas/research/observations.ts";
import { getSimulatedFault } from "#service/areas/research/simulated-faults.ts";
import { DAY, toIsoString } from "#service/kernel/clock.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { formatCount, joinWithDots } from "#shared/format.ts";
import { deliverAlert } from "../delivery.ts";
import { getLastCheckTimes } from "../last-checks.ts";
import { compareOffers } from "./compare.ts";
import { getActiveSellers, getWatchedProduct, type OfferChange, type OfferWatch } from "./records.ts";

interface ChangeKind {
  /** The setting that turns alerts about these changes on or off. */
  setting: keyof OfferWatchSettingsInput;
  /** The words between the seller and the product in the notification's title. */
  action: string;
  /** The view that lists these changes. */
  view: string;
}

/** The most important kinds come first. */
const CHANGE_KINDS: Record<OfferChangeKind, ChangeKind> = {
  buy_box: { setting: "alert_buy_box", action: "won the Buy Box of", view: "prices" },
  new: { setting: "alert_new", action: "began offering", view: "new" },
  returned: { setting: "alert_new", action: "resumed offering", view: "new" },
  removed: { setting: "alert_removed", action: "stopped offering", view: "removed" },
  first_observed: { setting: "alert_first_observed", action: "was first seen on", view: "new" },
  price: { setting: "alert_price", action: "changed the price of", view: "prices" },
  fulfillment: { setting: "alert_fulfillment", action: "switched the fulfillment of", view: "prices" },
  offer_count: { setting: "alert_offer_count", action: "Competing offers changed on", view: "prices" },
};

/**
 * Used only to work out how many API calls a run reports. The loop below checks products one at a
 * time.
 */
const PRODUCTS_PER_CALL = 20;
/**
 * `countRecentChecks` adds up the stored runs, so this must cover at least a day of them.
 * Otherwise, dropped runs would free up budget too early.
 */
const MAX_RUNS = 100;
const MAX_CHANGES = 3000;
const MAX_DESCRIBED_CHANGES = 4;
const MAX_OBSERVATIONS = 54;

/**
 * Stores the run before any product is checked. Its `asins_checked` is 0 until the checks are
 * done, so it doesn't use up its own budget.
 */
export function startRun(watch: OfferWatch, trigger: "manual" | "schedule", now: number): OfferWatchRun {
  const counts = { asins_checked: 0, complete: 0, partial: 0, errors: 0, api_calls: {}, events: {} };
  const run: OfferWatchRun = {
    id: randomUUID(),
    started_at: toIsoString(now),
    trigger,
    status: "running",
    notes: [],
    ...counts,
  };
  watch.runs = [run, ...watch.runs.slice(0, MAX_RUNS - 1)];
  return run;
}

/**
 * Replaces the run's notes and returns the same run. Its `asins_checked` stays 0, so a skipped run
 * costs no budget.
 */
export const skipRun = (run: OfferWatchRun, note: string) =>
  Object.assign(run, { status: "skipped", notes: [note] });

/**
 * ISO times sort as text, so they can be compared as strings. The window moves with `now` and
 * leaves out a run from exactly one `DAY` ago, so daily runs at a fixed time don't use each
 * other's budget.
 */
export const countRecentChecks = ({ runs }: OfferWatch, now: number) =>
  sumBy(runs, (run) => (run.started_at > toIsoString(now - DAY) ? run.asins_checked : 0));

/** Checks as many products as the daily budget allows, starting with those that have waited longest. */
export function runChecks(
  workspace: Workspace,
  watch: OfferWatch,
  run: OfferWatchRun,
  asins: readonly string[],
  now: number,
): OfferWatchRun {
  const remainingBudget = watch.settings.daily_asin_budget - countRecentChecks(watch, now);
  if (remainingBudget <= 0) return skipRun(run, "Today's budget for product checks is used up.");
  // A product that was never checked gets time 0 and so comes first.
  const getCheckTime = (asin: string) => watch.products.get(asin)?.checkedAt ?? 0;
  // With a budget of 400 and 390 recent checks, 10 of 25 products are checked now, and the note
  // below reports the other 15.
  const asinsToCheck = asins.toSorted((a, b) => getCheckTime(a) - getCheckTime(b)).slice(0, remainingBudget);

  for (const asin of asinsToCheck) checkProduct(workspace, watch, run, asin, now);

  // Products that failed count as well, so errors also use up the budget.
  run.asins_checked = asinsToCheck.length;
  // For example, 45 products count as 3 calls.
  run.api_calls = { item_offers_batch: Math.ceil(asinsToCheck.length / PRODUCTS_PER_CALL) };
  // If each product failed, the sellers keep their old `checkedAt`, so their data can become
  // stale.
  if (run.errors === asinsToCheck.length) run.status = "failed";
  else {
    // A single partial or failed product is enough to make the whole run partial.
    run.status = run.complete === asinsToCheck.length ? "succeeded" : "partial";
    for (const seller of getActiveSellers(watch)) seller.checkedAt = now;
  }
  if (asins.length > remainingBudget)
    run.notes.push(
      `${formatCount(asins.length - remainingBudget, "product")} will be checked later, because the daily budget is used up.`,
    );
  if (run.errors > 0) run.notes.push(`Amazon returned no offers for ${formatCount(run.errors, "product")}.`);
  if (notifyAboutChanges(workspace, watch, now))
    run.notes.push("The alert wasn't delivered to Discord: no webhook is set up.");
  // The list is sorted newest first, so this drops the oldest changes. It comes after the
  // notification, so that waiting changes beyond the limit can still be reported.
  watch.changes.splice(MAX_CHANGES);
  return run;
}

/** Checks one product, and adds the result to the run. */
function checkProduct(
  workspace: Workspace,
  watch: OfferWatch,
  run: OfferWatchRun,
  asin: string,
  now: number,
): void {
  const product = workspace.world.findProduct(asin);
  const watched = getWatchedProduct(watch, asin);
  // A failed product isn't compared, so its stored offers stay as they are. The new `checkedAt`
  // still moves it to the back of the queue, so it can't block the others.
  if (!product || getSimulatedFault(product) === "fails") {
    Object.assign(watched, { checkedAt: now, status: "error" });
    run.errors++;
    return;
  }
  // The alert rules record their checks in this map too.
  getLastCheckTimes(workspace).set(asin, now);
  watched.pastObservations = addObservation(watched.pastObservations, {
    asin,
    at: now,
    source: "competition",
  });
  for (const change of compareOffers(watch, asin, workspace.world.getOffers(product, now), now)) {
    // Decided once, when the change is found. Turning a setting on later doesn't report changes
    // that were stored as unwanted.
    const alert = shouldReport(watch, change) ? "waiting" : "unwanted";
    watch.changes.unshift({ ...change, id: randomUUID(), asin, at: now, alert });
    // Counts unwanted changes too, so the run shows everything that was found.
    run.events[change.kind] = (run.events[change.kind] ?? 0) + 1;
  }
  // Must be read after `compareOffers`, which gets the watch that holds this record. This function
  // itself sets a status only for errors.
  if (watched.status === "partial") run.partial++;
  else run.complete++;
}

/** Adds an observation. It replaces the latest one if the one before that is less than a week old. */
function addObservation(observations: readonly Observation[] = [], observation: Observation): Observation[] {
  // Daily checks on days 0 to 6 leave days 0 and 6. On day 7, day 0 is a full week old, so day 7
  // is added. Day 8 then replaces day 7, which leaves 0, 6 and 8.
  const secondLatest = observations.at(-2);
  const replacesLatest = secondLatest !== undefined && secondLatest.at > observation.at - 7 * DAY;
  const earlierObservations = replacesLatest ? observations.slice(0, -1) : observations;
  return [...earlierObservations, observation].slice(-MAX_OBSERVATIONS);
}

/** Whether the alert should report a change. `followedId` is null if the number of offers changed. */
const shouldReport = (
  { settings, sellers }: OfferWatch,
  { kind, followedId }: Pick<OfferChange, "kind" | "followedId">,
) =>
  Boolean(settings[CHANGE_KINDS[kind].setting]) &&
  (followedId === null || sellers.some((it) => it.id === followedId && it.known_asin_enabled));

/**
 * Sends one notification about all waiting changes, unless the daily limit is reached. Returns the error from Discord,
 * if any.
 */
function notifyAboutChanges(workspace: Workspace, watch: OfferWatch, now: number): string | null {
  // Once old times are gone, the length of this list is the number of notifications in the past
  // day.
  watch.alertTimes = watch.alertTimes.filter((time) => time > now - DAY);
  // Most important first, like `CHANGE_KINDS`.
  const waitingChanges = Object.keys(CHANGE_KINDS).flatMap((kind) =>
    watch.changes.filter((change) => change.kind === kind && change.alert === "waiting"),
  );
  const [firstChange, ...otherChanges] = waitingChanges;
  // At the limit, the changes keep waiting, and a later run includes them. A limit of 0 therefore
  // holds back every notification.
  if (!firstChange || watch.alertTimes.length >= watch.settings.max_notifications_per_day) return null;
  // The time and the "sent" marks are set before delivery, so a delivery that fails still counts
  // toward the limit and isn't repeated by the next run.
  watch.alertTimes.unshift(now);
  for (const change of waitingChanges) change.alert = "sent";
  const notification = createNotification(workspace, watch, firstChange, otherChanges);
  return deliverAlert(workspace, watch.settings.channels, notification, now);
}

/** The title describes the first change, and the body lists a few of them. */
function createNotification(
  workspace: Workspace,
  watch: OfferWatch,
  firstChange: OfferChange,
  otherChanges: readonly OfferChange[],
): NotificationInput {
  // Finds nothing for a change to the whole listing, because its `followedId` is null.
  const findSeller = ({ followedId }: OfferChange) => watch.sellers.find(({ id }) => id === followedId);
  const lines = [firstChange, ...otherChanges].slice(0, MAX_DESCRIBED_CHANGES).map((change) => {
    const seller = findSeller(change);
    const title = workspace.world.findProduct(change.asin)?.title;
    return joinWithDots(seller?.display_name ?? seller?.seller_id, title, offerChangeText(change));
  });

  const seller = findSeller(firstChange);
  const { action, view } = CHANGE_KINDS[firstChange.kind];
  // Only an explicit `won: false` means that the Buy Box was lost. A change in the number of
  // offers has no seller, so its title has no prefix: "Competing offers changed on a product".
  let title = `${firstChange.details?.won === false ? "lost the Buy Box of" : action} a product`;
  if (seller) title = `${seller.seller_id}: ${title}`;
  if (otherChanges.length > 0) title += `, and ${formatCount(otherChanges.length, "more change")}`;
  return {
    plane: "amazon",
    category: "competitors",
    title,
    body: lines.join("\n"),
    link: `/alerts?activity=${view}`,
    payload: seller && {
      competitor_id: seller.id,
      seller_id: seller.seller_id,
      seller_name: seller.display_name ?? undefined,
    },
  };
}
