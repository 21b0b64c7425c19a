/*
 * Turns raw seller locations into counts by place for the map and the table. Each source is
 * summarized on its own: its points are reduced to one location per seller, then counted by
 * country and by US state. The summaries are joined only afterwards, by place key, so a seller
 * found in both sources counts once in each. The opening view is chosen from the same summaries.
 */
import { sumBy } from "#shared/arithmetic.ts";
import { pluralize } from "#shared/format.ts";
import { countryDisplayName, normalizeCountryCode, normalizeUsState, US_STATE_NAMES } from "./places.ts";

/** The source of a seller's location. The sources are always shown in this order. */
export type SellerLayer = "amazon" | "keepa";

export const SELLER_LAYER_LABELS: Record<SellerLayer, string> = {
  amazon: "Live offers",
  keepa: "Seller profiles",
};

export const SELLER_LAYER_SOURCES: Record<SellerLayer, string> = {
  amazon: "where each offer ships from",
  keepa: "the country on each seller's profile",
};

/** A seller's location from an offer or profile, as received. */
export interface SellerLocationPoint {
  /**
   * If this is missing or blank, the point counts as a seller of its own.
   */
  sellerId?: string | null;
  country?: string | null;
  /**
   * A code or a name. Ignored unless the country is the US.
   */
  state?: string | null;
}

interface LocatedOffer {
  seller_id: string | null;
  ships_from: string | null;
  ships_from_state: string | null;
}

/**
 * An undefined list stays undefined instead of becoming empty, so callers can tell the two apart.
 */
export const offerLocationPoints = (
  offers: readonly LocatedOffer[] | undefined,
): SellerLocationPoint[] | undefined =>
  offers?.map((offer) => ({
    sellerId: offer.seller_id,
    country: offer.ships_from,
    state: offer.ships_from_state,
  }));

interface LocatedProfile {
  seller_id: string | null;
  seller_country: string | null;
}

/**
 * Profiles have no state, so their US sellers are counted in usNoState and never in a state.
 */
export const profileLocationPoints = (
  profiles: readonly LocatedProfile[] | undefined,
): SellerLocationPoint[] | undefined =>
  profiles?.map((profile) => ({ sellerId: profile.seller_id, country: profile.seller_country }));

export interface PlaceCount {
  /** The country code, or "US-" followed by the state code. */
  key: string;
  country: string;
  state: string | null;
  /**
   * For a state, this ends in ", US", as in "Texas, US". The table uses the plain state name
   * instead.
   */
  name: string;
  count: number;
}

/** The number of sellers from one source, in total and by place. */
export interface SellerLayerSummary {
  layer: SellerLayer;
  /**
   * Always the sum of located and unknown.
   */
  sellers: number;
  /**
   * Sellers with a valid country code, which is also the sum of the country counts.
   */
  located: number;
  unknown: number;
  countries: PlaceCount[];
  states: PlaceCount[];
  /** The number of US sellers whose state is unknown. */
  usNoState: number;
}

interface Location {
  country: string | null;
  state: string | null;
}

export function summarizeSellerLocations(
  layer: SellerLayer,
  points: readonly SellerLocationPoint[],
): SellerLayerSummary {
  // Reducing to one location per seller has to come first; otherwise a seller with several offers
  // would be counted several times.
  const locations = locateSellers(points);
  const located = locations.filter(({ country }) => country !== null);
  const inUs = located.filter(({ country }) => country === "US");
  // US sellers without a state are dropped here and counted in usNoState, so the state counts and
  // usNoState add up to the US count.
  const states = countByKey(inUs.map(({ state }) => state));
  const countries = countByKey(located.map(({ country }) => country));
  return {
    layer,
    sellers: locations.length,
    located: located.length,
    unknown: locations.length - located.length,
    countries: [...countries]
      .map(([country, count]) => {
        return { key: country, country, state: null, name: countryDisplayName(country), count };
      })
      .sort((a, b) => b.count - a.count || a.name.localeCompare(b.name)),
    states: [...states]
      .map(([state, count]) => {
        // The name is always found, because normalizeUsState returns only keys of US_STATE_NAMES.
        return { key: `US-${state}`, country: "US", state, name: `${US_STATE_NAMES[state]}, US`, count };
      })
      .sort((a, b) => b.count - a.count || a.name.localeCompare(b.name)),
    usNoState: inUs.filter(({ state }) => state === null).length,
  };
}

/**
 * Returns one location per seller: the first one with a country. Points without a seller id count as separate
 * sellers.
 */
function locateSellers(points: readonly SellerLocationPoint[]): Location[] {
  const byId = new Map<string, Location>();
  const withoutId: Location[] = [];
  for (const { sellerId, ...place } of points) {
    const country = normalizeCountryCode(place.country);
    const location = { country, state: normalizeUsState(country, place.state) };
    const id = sellerId?.trim();
    // A stored location without a country gives way to the next point with the same id. One with a
    // country stays, even if its state is null: "US" followed by "US", "TX" remains a US seller
    // with no state. Locations are replaced whole, never merged, so a state can't end up with
    // another point's country.
    if (!id) withoutId.push(location);
    else if (!byId.get(id)?.country) byId.set(id, location);
  }
  return [...byId.values(), ...withoutId];
}

function countByKey(keys: readonly (string | null)[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const key of keys) if (key !== null) counts.set(key, (counts.get(key) ?? 0) + 1);
  return counts;
}

export type LayerCounts = Partial<Record<SellerLayer, number>>;

/** A row in the table of seller counts. */
export interface SellerCountRow {
  key: string;
  name: string;
  /** Whether this is a state, listed below its country. */
  nested: boolean;
  counts: LayerCounts;
  /**
   * The sum over the layers, used for sorting. A seller in both sources adds 2.
   */
  total: number;
}

export function sellerCountRows(summaries: readonly SellerLayerSummary[]): SellerCountRow[] {
  const countries = joinLayers(summaries, ({ countries }) => countries);
  const states = joinLayers(summaries, ({ states }) =>
    states.map((place) => ({ ...place, name: US_STATE_NAMES[place.state!]!, nested: true })),
  );
  // Without any known state, a "State not given" row would only repeat the US row.
  if (states.length === 0) return countries;
  // The "?" keeps this key apart from real state keys, which end in two letters.
  const unknownState = joinLayers(summaries, ({ usNoState }) =>
    usNoState > 0 ? [{ key: "US-?", name: "State not given", count: usNoState, nested: true }] : [],
  );
  // The nested rows are inserted after the countries are sorted, so they stay directly below the
  // US wherever it lands.
  return countries.flatMap((row) => (row.key === "US" ? [row, ...states, ...unknownState] : row));
}

interface JoinedPlace extends Pick<PlaceCount, "key" | "name" | "count"> {
  nested?: boolean;
}

/**
 * Merges the places of all layers into one row per key. A layer without a place leaves no entry in
 * counts, and a row takes its name from the first layer that has it.
 */
function joinLayers(
  summaries: readonly SellerLayerSummary[],
  getPlaces: (summary: SellerLayerSummary) => JoinedPlace[],
): SellerCountRow[] {
  const rows = new Map<string, SellerCountRow>();
  for (const summary of summaries)
    for (const { key, name, count, nested = false } of getPlaces(summary)) {
      const row = rows.get(key) ?? { key, name, nested, counts: {}, total: 0 };
      row.counts[summary.layer] = count;
      row.total += count;
      rows.set(key, row);
    }
  // Has to sort again, since the order within one layer says nothing about the totals across
  // layers.
  return [...rows.values()].sort((a, b) => b.total - a.total || a.name.localeCompare(b.name));
}

export type SellerMapView = "world" | "us";

/**
 * Returns the US map if most sellers are in the US and at least one state is known. Otherwise, returns the
 * world map.
 */
export function defaultMapView(summaries: readonly SellerLayerSummary[]): SellerMapView {
  const sumLayers = (getCount: (summary: SellerLayerSummary) => number) => sumBy(summaries, getCount);
  const inUs = sumLayers(({ countries }) => countries.find(({ key }) => key === "US")?.count ?? 0);
  // Exactly half isn't enough, and with no located sellers 0 > 0 is false, so both cases give the
  // world map.
  const isMostlyUs = inUs * 2 > sumLayers(({ located }) => located);
  return isMostlyUs && summaries.some(({ states }) => states.length > 0) ? "us" : "world";
}

export const sellerCountText = (count: number): string => `${count} ${pluralize(count, "seller")}`;
