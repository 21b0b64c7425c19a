/*
 * Defines the value edited in the seller activity form and the pure functions around it.
 * `toFormValue` builds it from the service's data, and `applyPrefill` adds a seller or product
 * suggested from outside. To save, `applyAllChanges` carries the user's edits over to the current
 * data, and `offerWatchSavePlan` works out what must be switched on, off, added or removed. Lists
 * are compared by id throughout, and the functions return new values instead of changing their
 * input.
 */
import type {
  AlertChannel,
  MonitoredProduct,
  OfferWatchSeller,
  OfferWatchSettings,
  OfferWatchSettingsInput,
} from "#core/api/records/alerts.ts";
import { looksLikeAsin } from "#ui/controls/typed-text.ts";
import { isSame, keepEdits, keepListEdits } from "#ui/form/values.ts";
import { toSettingsInput } from "../use-offer-watch.ts";
import { manualAsins, OFFER_WATCH_EVENTS, offerWatchChannels, sellersInAlert } from "../vocabulary.ts";

export type ChosenSeller = Pick<OfferWatchSeller, "seller_id" | "display_name">;

export interface OfferWatchFormValue {
  sellers: ChosenSeller[];
  /** The ASINs that the user added. */
  products: string[];
  /**
   * `channels` is required here, so the form can read its length without checking for undefined.
   */
  settings: OfferWatchSettingsInput & { channels: AlertChannel[] };
}

/**
 * Unprocessed text: `applyPrefill` trims and capitalizes the ids and drops what it can't use.
 */
export interface SellerActivityPrefill {
  seller?: string;
  name?: string | null;
  asin?: string;
}

/**
 * Sellers are cut down to two fields, so that their other data doesn't become part of the form or
 * its comparisons.
 */
export const toFormValue = (data: {
  sellers: OfferWatchSeller[];
  settings: OfferWatchSettings;
  products: MonitoredProduct[];
}): OfferWatchFormValue => ({
  sellers: sellersInAlert(data.sellers).map(({ seller_id, display_name }) => ({ seller_id, display_name })),
  products: manualAsins(data.products),
  settings: { ...toSettingsInput(data.settings), channels: offerWatchChannels(data.settings) },
});

type SellerOrAsin = string | ChosenSeller;

const getItemId = (item: SellerOrAsin) => (typeof item === "string" ? item : item.seller_id);

/**
 * Matches by id and keeps the order of `list`. A seller is thus removed even if its display name
 * differs, and plain id strings can be used to remove seller objects.
 */
export function removeItems<Item extends SellerOrAsin>(
  list: readonly Item[],
  itemsToRemove: readonly SellerOrAsin[],
): Item[] {
  const ids = new Set(itemsToRemove.map(getItemId));
  return list.filter((item) => !ids.has(getItemId(item)));
}

/**
 * Existing entries win and keep their place: adding [A, B] to [A] gives [A, B], with the old A.
 * Duplicates within `newItems` itself aren't removed.
 */
export const addItems = <Item extends SellerOrAsin>(list: readonly Item[], newItems: readonly Item[]) => [
  ...list,
  ...removeItems(newItems, list),
];

export function applyPrefill(
  value: OfferWatchFormValue,
  prefill: SellerActivityPrefill,
): OfferWatchFormValue {
  // " a1mine " becomes "A1MINE", so it matches a seller that is already in the list. Blank text
  // becomes "", which adds no seller below.
  const seller_id = prefill.seller?.trim().toUpperCase();
  // A missing ASIN becomes "" so that `looksLikeAsin` gets a string. Text that fails that check is
  // dropped without an error.
  const asin = prefill.asin?.trim().toUpperCase() ?? "";
  return {
    ...value,
    sellers: addItems(value.sellers, seller_id ? [{ seller_id, display_name: prefill.name || null }] : []),
    products: addItems(value.products, looksLikeAsin(asin) ? [asin] : []),
  };
}

/** Applies the differences between `original` and `edited` to `current`, the service's current data. */
const applyChanges = (
  current: OfferWatchFormValue,
  original: OfferWatchFormValue,
  edited: OfferWatchFormValue,
): OfferWatchFormValue => ({
  sellers: keepListEdits(edited.sellers, original.sellers, current.sellers, getItemId),
  products: keepListEdits(edited.products, original.products, current.products),
  settings: keepEdits(edited.settings, original.settings, current.settings),
});

/**
 * Applies the edits once per original, each time to the result of the previous round. With no
 * originals, `current` is returned unchanged.
 */
export const applyAllChanges = (
  current: OfferWatchFormValue,
  originals: readonly OfferWatchFormValue[],
  edited: OfferWatchFormValue,
) => originals.reduce((value, original) => applyChanges(value, original, edited), current);

/**
 * Compares the lists in both directions. With sellers [A, B] stored and [B, C] wanted, C is
 * switched on, A is switched off and B causes no request. `settings` is null if nothing changed or
 * the user may not configure them, so callers must check it before sending.
 */
export const offerWatchSavePlan = (
  current: OfferWatchFormValue,
  next: OfferWatchFormValue,
  canConfigure: boolean,
) => ({
  sellersOn: removeItems(next.sellers, current.sellers),
  sellersOff: removeItems(current.sellers, next.sellers),
  productsAdd: removeItems(next.products, current.products),
  productsRemove: removeItems(current.products, next.products),
  settings: canConfigure && !isSame(current.settings, next.settings) ? next.settings : null,
});

/**
 * Returns false for empty or blank text, which stands for no error. In the seller group, a missing
 * seller is reported first, so this message appears there only once the list has an entry.
 */
const getNotAddedError = (text: string) =>
  text.trim() !== "" && "Choose Add to put this into the alert, or clear the field.";

/** Returns what must be fixed before saving, by form group. */
export const getFormErrors = (
  { sellers, settings }: OfferWatchFormValue,
  pendingText: Record<"seller" | "products", string>,
) => ({
  sellers: sellers.length === 0 ? "Add at least one seller." : getNotAddedError(pendingText.seller),
  products: getNotAddedError(pendingText.products),
  events: !OFFER_WATCH_EVENTS.some(({ key }) => settings[key]) && "Choose at least one event.",
  channels: settings.channels.length === 0 && "Choose at least one way to be told.",
});
