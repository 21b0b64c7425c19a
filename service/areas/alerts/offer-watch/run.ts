import { randomUUID } from "node:crypto";
import type { OfferChangeKind, OfferWatchChoices, OfferWatchRun } from "#core/api/records/alerts.ts";
import { offerChangeText } from "#features/alerts/offer-change-text.ts";
import type { Observation } from "#service/areas/research/observations.ts";
import { quirkOf } from "#service/areas/research/quirks.ts";
import { DAY, iso } from "#service/kernel/clock.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { countOf, dotted } from "#shared/format.ts";
import { deliver } from "../delivery.ts";
import { lastChecks } from "../last-checks.ts";
import { compareOffers } from "./compare.ts";
import { type Change, checkedSellers, type OfferWatch, watchedOf } from "./records.ts";

/**
 * For each kind of change: its setting, the words for the notification's title, and the view that lists it. The most
 * important kinds come first.
 */
const KINDS = new Map<OfferChangeKind, [keyof OfferWatchChoices, string, string]>([
  ["buy_box", ["alert_buy_box", "won the Buy Box of", "prices"]],
  ["new", ["alert_new", "began offering", "new"]],
  ["returned", ["alert_new", "resumed offering", "new"]],
  ["removed", ["alert_removed", "stopped offering", "removed"]],
  ["first_observed", ["alert_first_observed", "was first seen on", "new"]],
  ["price", ["alert_price", "changed the price of", "prices"]],
  ["fulfillment", ["alert_fulfillment", "switched the fulfillment of", "prices"]],
  ["offer_count", ["alert_offer_count", "Competing offers changed on", "prices"]],
]);
const PRODUCTS_PER_CALL = 20;
const [RUNS_KEPT, CHANGES_KEPT, CHANGES_NAMED, LOOKS_KEPT] = [100, 3000, 4, 54];

export function startRun(watch: OfferWatch, trigger: "manual" | "schedule", at: number): OfferWatchRun {
  const counts = { asins_checked: 0, complete: 0, partial: 0, errors: 0, api_calls: {}, events: {} };
  const run: OfferWatchRun = {
    id: randomUUID(),
    started_at: iso(at),
    trigger,
    status: "running",
    notes: [],
    ...counts,
  };
  watch.runs = [run, ...watch.runs.slice(0, RUNS_KEPT - 1)];
  return run;
}

export const skip = (run: OfferWatchRun, note: string) =>
  Object.assign(run, { status: "skipped", notes: [note] });

export const checksOfLastDay = ({ runs }: OfferWatch, at: number) =>
  sumOf(runs, (run) => (run.started_at > iso(at - DAY) ? run.asins_checked : 0));

/** Checks as many products as the daily budget allows, starting with those that have waited longest. */
export function finishRun(
  workspace: Workspace,
  watch: OfferWatch,
  run: OfferWatchRun,
  asins: readonly string[],
  at: number,
): OfferWatchRun {
  const { world } = workspace;
  const left = watch.settings.daily_asin_budget - checksOfLastDay(watch, at);
  if (left <= 0) return skip(run, "Today's budget for product checks is used up.");
  const checkedAt = (asin: string) => watch.products.get(asin)?.checkedAt ?? 0;
  const taken = asins.toSorted((a, b) => checkedAt(a) - checkedAt(b)).slice(0, left);

  for (const asin of taken) {
    const product = world.product(asin);
    const watched = watchedOf(watch, asin);
    if (!product || quirkOf(product) === "fails") {
      Object.assign(watched, { checkedAt: at, status: "error" });
      run.errors++;
      continue;
    }
    lastChecks(workspace).set(asin, at);
    watched.looks = withLook(watched.looks, { asin, at, source: "competition" });
    for (const found of compareOffers(watch, asin, world.offers(product, at), at)) {
      const alert = isWanted(watch, found) ? "waiting" : "unwanted";
      watch.changes.unshift({ ...found, id: randomUUID(), asin, at, alert });
      run.events[found.kind] = (run.events[found.kind] ?? 0) + 1;
    }
    run[watched.status === "partial" ? "partial" : "complete"]++;
  }

  const hasFailed = run.errors === taken.length;
  if (!hasFailed) for (const seller of checkedSellers(watch)) seller.checkedAt = at;
  run.asins_checked = taken.length;
  run.api_calls = { item_offers_batch: Math.ceil(taken.length / PRODUCTS_PER_CALL) };
  run.status = hasFailed ? "failed" : run.complete === taken.length ? "succeeded" : "partial";
  if (asins.length > left)
    run.notes.push(
      `${countOf(asins.length - left, "product")} will be checked later, because the daily budget is used up.`,
    );
  if (run.errors > 0) run.notes.push(`Amazon returned no offers for ${countOf(run.errors, "product")}.`);
  if (tell(workspace, watch, at))
    run.notes.push("The alert wasn't delivered to Discord: no webhook is set up.");
  watch.changes.splice(CHANGES_KEPT);
  return run;
}

function withLook(looks: readonly Observation[] = [], look: Observation): Observation[] {
  const isOfThisWeek = looks.length > 1 && looks.at(-2)!.at > look.at - 7 * DAY;
  return [...(isOfThisWeek ? looks.slice(0, -1) : looks), look].slice(-LOOKS_KEPT);
}

/** Whether the alert should report a change. `followedId` is null if the number of offers changed. */
const isWanted = (
  { settings, sellers }: OfferWatch,
  { kind, followedId }: Pick<Change, "kind" | "followedId">,
) =>
  Boolean(settings[KINDS.get(kind)![0]]) &&
  (followedId === null || sellers.some((it) => it.id === followedId && it.known_asin_enabled));

/**
 * Sends one notification about all waiting changes, unless the daily limit is reached. Returns the error from Discord,
 * if any.
 */
function tell(workspace: Workspace, watch: OfferWatch, at: number): string | null {
  watch.alertTimes = watch.alertTimes.filter((time) => time > at - DAY);
  const waiting = [...KINDS.keys()].flatMap((kind) =>
    watch.changes.filter((change) => change.kind === kind && change.alert === "waiting"),
  );
  const [first] = waiting;
  if (!first || watch.alertTimes.length >= watch.settings.max_notifications_per_day) return null;
  watch.alertTimes.unshift(at);
  for (const change of waiting) change.alert = "sent";

  const sellerOf = (followedId: string | null) => watch.sellers.find(({ id }) => id === followedId);
  const lines = waiting.slice(0, CHANGES_NAMED).map((change) => {
    const seller = sellerOf(change.followedId);
    const title = workspace.world.product(change.asin)?.title;
    return dotted(seller?.display_name ?? seller?.seller_id, title, offerChangeText(change));
  });
  const seller = sellerOf(first.followedId);
  const [, words, view] = KINDS.get(first.kind)!;
  const deed = first.details?.won === false ? "lost the Buy Box of" : words;
  const more = waiting.length > 1 ? `, and ${countOf(waiting.length - 1, "more change")}` : "";
  const news = {
    plane: "amazon",
    category: "competitors",
    title: `${seller ? `${seller.seller_id}: ` : ""}${deed} a product${more}`,
    body: lines.join("\n"),
    link: `/alerts?activity=${view}`,
    payload: seller && {
      competitor_id: seller.id,
      seller_id: seller.seller_id,
      seller_name: seller.display_name ?? undefined,
    },
  } as const;
  return deliver(workspace, watch.settings.channels, news, at);
}
