/*
 * Translates between the three shapes of a seller search: the form with its typed text, the
 * request body, and the saved item. `sellerFinderFormOf` turns a saved query into form values and
 * `sellerSearchBody` turns form values into a request, so a new filter has to be added to both or
 * it's lost when a search is restored. Saved items are matched by keys made from the serialized
 * query, which ties them to its exact content.
 */
import { z } from "zod";
import type { SellerFinderQuery, SellerSearchRequest } from "#core/api/records/sellers.ts";
import type { SavedItemInput } from "#core/api/records/sourcing.ts";
import { isInvalidNumber, NUMBER_OR_BLANK_MESSAGE } from "#ui/controls/typed-number.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { hashText } from "#ui/digest.ts";
import { toFormText } from "#ui/form/number-text.ts";
import { toBooleanOrNull, toYesNoAny } from "../parts/yes-no-any.ts";
import {
  parseWholeNumber,
  pickSellerFinderQuery,
  sellerFinderSavedData,
  splitLines,
} from "../seller-search.ts";

/**
 * Numbers stay text in the form, so that a half-typed value isn't lost. The check only rejects
 * what can't be read, and the conversion happens in `sellerSearchBody`.
 */
const numberOrBlank = z.string().refine((text) => !isInvalidNumber(text), NUMBER_OR_BLANK_MESSAGE);

/**
 * A category's name can be null because a saved query stores only IDs.
 */
export const sellerFinderSchema = z.object({
  brands: z.string(),
  primaryBrand: z.string(),
  categories: z.array(z.object({ id: z.number(), name: z.string().nullable() })),
  countries: z.string(),
  fba: z.enum(["any", "yes", "no"]),
  activeOnly: z.boolean(),
  minRating: numberOrBlank,
  minRatingCount: numberOrBlank,
  minRatings30: numberOrBlank,
  minBuybox: numberOrBlank,
  minStorefront: numberOrBlank,
  maxStorefront: numberOrBlank,
  maxWithAmazon: numberOrBlank,
  competitorsOf: z.string(),
  sort: z.string(),
  order: z.enum(["asc", "desc"]),
  perPage: z.enum(["50", "100"]),
});

export type SellerFinderForm = z.input<typeof sellerFinderSchema>;

export const SELLER_FINDER_NUMBER_FIELDS = [
  { name: "minRating", label: "Min rating %", placeholder: "90" },
  { name: "minRatingCount", label: "Min lifetime ratings", placeholder: "1000" },
  { name: "minRatings30", label: "Min ratings, last 30 days", placeholder: "10" },
  { name: "minBuybox", label: "Min Buy Box ownership %", placeholder: "20" },
  { name: "minStorefront", label: "Storefront ASINs from", placeholder: "50" },
  { name: "maxStorefront", label: "Storefront ASINs to", placeholder: "5000" },
  { name: "maxWithAmazon", label: "Max products with an Amazon offer", placeholder: "10" },
] as const;

/**
 * Joins with a comma, which `splitLines` splits at again when the form is sent. A missing list
 * becomes an empty text.
 */
const formatList = (list: readonly string[] = []) => list.join(", ");

/** Returns the form values for a saved search's filters. Leaves out the search text, because it has its own field. */
export const sellerFinderFormOf = (query: SellerFinderQuery): SellerFinderForm => ({
  brands: formatList(query.brands),
  primaryBrand: formatList(query.primary_brand),
  categories: (query.root_categories ?? []).map((id) => ({ id, name: null })),
  countries: formatList(query.countries),
  fba: toYesNoAny(query.has_fba),
  activeOnly: query.active_only ?? true,
  minRating: toFormText(query.min_rating),
  minRatingCount: toFormText(query.min_rating_count),
  minRatings30: toFormText(query.min_ratings_30d),
  minBuybox: toFormText(query.min_buybox_rate),
  minStorefront: toFormText(query.min_storefront),
  maxStorefront: toFormText(query.max_storefront),
  maxWithAmazon: toFormText(query.max_with_amazon),
  competitorsOf: formatList(query.competitors_of),
  sort: query.sort ?? "currentRatingCount",
  order: query.order ?? "desc",
  perPage: query.per_page === 100 ? "100" : "50",
});

/**
 * An empty query takes every fallback: active sellers only, sorted by `currentRatingCount` in
 * descending order, 50 per page.
 */
export const SELLER_FINDER_DEFAULTS = sellerFinderFormOf({});

/**
 * The body is for the first page and unconfirmed. A caller that wants another page or has the
 * user's confirmation overrides `page` or `confirm`. Case is changed before splitting, so "US, GB"
 * gives "us" and "gb".
 */
export const sellerSearchBody = (text: string, form: SellerFinderForm): SellerSearchRequest => ({
  search: blankToNull(text),
  brands: splitLines(form.brands),
  primary_brand: splitLines(form.primaryBrand),
  root_categories: form.categories.map(({ id }) => id),
  countries: splitLines(form.countries.toLowerCase()),
  has_fba: toBooleanOrNull(form.fba),
  active_only: form.activeOnly,
  min_rating: parseWholeNumber(form.minRating),
  min_rating_count: parseWholeNumber(form.minRatingCount),
  min_ratings_30d: parseWholeNumber(form.minRatings30),
  min_storefront: parseWholeNumber(form.minStorefront),
  max_storefront: parseWholeNumber(form.maxStorefront),
  min_buybox_rate: parseWholeNumber(form.minBuybox),
  max_with_amazon: parseWholeNumber(form.maxWithAmazon),
  competitors_of: splitLines(form.competitorsOf.toUpperCase()),
  sort: form.sort,
  order: form.order,
  page: 0,
  per_page: form.perPage === "100" ? 100 : 50,
  confirm: false,
});

export function hasSellerCriteria(body: SellerSearchRequest): boolean {
  // Sort order, direction and page size don't narrow the search, so they are taken out.
  // `active_only` is also taken out because its false value isn't null and would otherwise count
  // as a filter.
  const { sort, order, per_page, active_only, ...criteria } = pickSellerFinderQuery(body);
  // False and 0 count as set, as in `has_fba: false`. An unset filter has to be null or an empty
  // list, since undefined would pass as set.
  const isSet = (value: unknown) => (Array.isArray(value) ? value.length > 0 : value !== null);
  return active_only === true || Object.values(criteria).some(isSet);
}

/**
 * The text depends on the order of the properties as well as their values. Changing either the
 * order or the set of fields gives existing searches new keys, so they no longer match the saved
 * ones.
 */
const serializeQuery = (body: SellerSearchRequest) => JSON.stringify(pickSellerFinderQuery(body));

/** The key format of older saved items. It's cut off, so long searches can share a key. */
export const getOlderSearchKey = (body: SellerSearchRequest) =>
  `sellers:${serializeQuery(body)}`.slice(0, 300);

/**
 * Hashing the full text keeps the key short without cutting it off, so a difference near the end
 * of a long query still changes the key.
 */
export const toSavedSellerSearch = (body: SellerSearchRequest): SavedItemInput => ({
  entity_type: "search",
  entity_key: `sellers:v2:${hashText(serializeQuery(body))}`,
  label: body.search ? `Sellers: ${body.search}` : "Seller search",
  data: sellerFinderSavedData(body),
  shared: false,
});
