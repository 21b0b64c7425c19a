import type {
  AlertChannel,
  MonitoredProduct,
  OfferWatchChoices,
  OfferWatchSeller,
  OfferWatchSettings,
} from "#core/api/records/alerts.ts";
import { looksLikeAsin } from "#ui/controls/typed-text.ts";
import { isSame, keepEdits, keepListEdits } from "#ui/form/values.ts";
import { choicesOf } from "../use-offer-watch.ts";
import { manualAsins, OFFER_WATCH_EVENTS, offerWatchChannels, sellersInAlert } from "../vocabulary.ts";

export type ChosenSeller = Pick<OfferWatchSeller, "seller_id" | "display_name">;

export interface OfferWatchFormValue {
  sellers: ChosenSeller[];
  /** The ASINs that the user added. */
  products: string[];
  settings: OfferWatchChoices & { channels: AlertChannel[] };
}

export interface SellerActivityPrefill {
  seller?: string;
  name?: string | null;
  asin?: string;
}

export const loadedValue = (held: {
  sellers: OfferWatchSeller[];
  settings: OfferWatchSettings;
  products: MonitoredProduct[];
}): OfferWatchFormValue => ({
  sellers: sellersInAlert(held.sellers).map(({ seller_id, display_name }) => ({ seller_id, display_name })),
  products: manualAsins(held.products),
  settings: { ...choicesOf(held.settings), channels: offerWatchChannels(held.settings) },
});

type Member = string | ChosenSeller;

const idOf = (member: Member) => (typeof member === "string" ? member : member.seller_id);

export function without<Item extends Member>(list: readonly Item[], others: readonly Item[]): Item[] {
  const ids = new Set(others.map(idOf));
  return list.filter((item) => !ids.has(idOf(item)));
}

export const joined = <Item extends Member>(list: readonly Item[], more: readonly Item[]) => [
  ...list,
  ...without(more, list),
];

export function withPrefill(value: OfferWatchFormValue, prefill: SellerActivityPrefill): OfferWatchFormValue {
  const seller_id = prefill.seller?.trim().toUpperCase();
  const asin = prefill.asin?.trim().toUpperCase() ?? "";
  return {
    ...value,
    sellers: joined(value.sellers, seller_id ? [{ seller_id, display_name: prefill.name || null }] : []),
    products: joined(value.products, looksLikeAsin(asin) ? [asin] : []),
  };
}

/** Applies the differences between `before` and `edited` to `held`, the service's current data. */
const withChanges = (
  held: OfferWatchFormValue,
  before: OfferWatchFormValue,
  edited: OfferWatchFormValue,
): OfferWatchFormValue => ({
  sellers: keepListEdits(edited.sellers, before.sellers, held.sellers, idOf),
  products: keepListEdits(edited.products, before.products, held.products),
  settings: keepEdits(edited.settings, before.settings, held.settings),
});

export const withAllChanges = (
  held: OfferWatchFormValue,
  bases: readonly OfferWatchFormValue[],
  edited: OfferWatchFormValue,
) => bases.reduce((value, base) => withChanges(value, base, edited), held);

export const offerWatchSavePlan = (
  held: OfferWatchFormValue,
  wanted: OfferWatchFormValue,
  canConfigure: boolean,
) => ({
  sellersOn: without(wanted.sellers, held.sellers),
  sellersOff: without(held.sellers, wanted.sellers),
  productsAdd: without(wanted.products, held.products),
  productsRemove: without(held.products, wanted.products),
  settings: canConfigure && !isSame(held.settings, wanted.settings) ? wanted.settings : null,
});

const notAdded = (typed: string) =>
  typed.trim() !== "" && "Choose Add to put this into the alert, or clear the field.";

/** Returns what must be fixed before saving, by form group. */
export const problemsOf = (
  { sellers, settings }: OfferWatchFormValue,
  typed: Record<"seller" | "products", string>,
) => ({
  sellers: sellers.length === 0 ? "Add at least one seller." : notAdded(typed.seller),
  products: notAdded(typed.products),
  events: !OFFER_WATCH_EVENTS.some(({ key }) => settings[key]) && "Choose at least one event.",
  channels: settings.channels.length === 0 && "Choose at least one way to be told.",
});
