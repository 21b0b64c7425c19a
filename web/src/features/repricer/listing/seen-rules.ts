/** Presses that make a price or give one up: they rest on what the person saw of the listing. */
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { RepricerListingDetail, RepricerListingSettings } from "#core/api/records/repricer.ts";
import { areAllSaved } from "#ui/form/all-saved.ts";
import { sendSeen } from "#ui/form/read-then-write.ts";

/** What the forms that decide on the price call their edits. */
export const UNSAVED = { fixedPrice: "the fixed price", limits: "this listing's limits and costs" };

/** No price is sent past one that is typed, but not set. */
export const maySendPrice = () => areAllSaved(Object.values(UNSAVED));

/** Undefined where the strategy makes the price: that is nobody's to lose. */
const fixedPriceOf = ({ mode, manual_price, manual_until }: RepricerListingSettings) =>
  mode === "manual" ? { manual_price, manual_until } : undefined;

/** A price that a colleague has fixed meanwhile is shown before it is given up or replaced. */
export const sendForFixedPrice = <Answer>(settings: RepricerListingSettings, send: () => Promise<Answer>) =>
  sendSeen(fixedPriceOf(settings), () => repricerApi.listing(settings.id).then(fixedPriceOf), send);

/** What a price is made of, besides the market. */
const rulesOf = ({ strategy, settings }: RepricerListingDetail) => {
  const { strategy_id, min_price, max_price, map_price, limit_rule } = settings;
  const limits = { min_price, max_price, map_price, limit_rule };
  return { ...limits, strategy_id, config: strategy?.config, fixed: fixedPriceOf(settings) };
};

/** For what makes prices from now on, or sends one. */
export function sendByRules<Answer>(detail: RepricerListingDetail, send: () => Promise<Answer>) {
  const seen = rulesOf(detail);
  async function read() {
    const stored = rulesOf(await repricerApi.detail(detail.settings.id));
    // Another strategy counts as another choice, which may be one's own of a moment ago.
    return stored.strategy_id === seen.strategy_id ? stored : { ...stored, config: seen.config };
  }
  return sendSeen(seen, read, send);
}
