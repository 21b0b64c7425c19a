/** Converts the rows of an uploaded file to offers, without contacting Amazon. */

import { Decimal } from "decimal.js";
import type { OfferPayload } from "#core/api/records/listings.ts";
import {
  buildOfferPayload,
  emptyOfferDraft,
  type OfferDraft,
  validateOfferDraft,
} from "#features/listings/offer-draft.ts";
import {
  conditionLabel,
  OFFER_CONDITIONS,
  PREP_CATEGORIES,
  PREP_TYPES,
} from "#features/listings/offer-terms.ts";
import { COST_COLUMN_PATTERNS } from "#features/repricer/cost-columns.ts";
import { getUsualExtraCost } from "#service/areas/inventory/settings.ts";
import { restoreAsin } from "#service/kernel/fields.ts";
import type { Column, TableRecord } from "#service/kernel/tables.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { type Day, getCalendar } from "#service/shop/days.ts";
import { toWholeCents } from "#service/shop/money.ts";
import { isListed, type Sku } from "#service/shop/sku.ts";
import { formatCurrency } from "#shared/format.ts";
import { calculateEconomics } from "../repricer/pricing/limits.ts";
import {
  getFormatOrDefault,
  getFormats,
  getMissingFields,
  previewSku,
  type SkuFormat,
} from "./sku-formats.ts";
import { findSkuConflict, getTakenSkus } from "./submissions.ts";

export interface BatchRow {
  /** The line in the file. */
  row: number;
  /** The parts of the offer that could be read. */
  offer: OfferPayload;
  /** The name of the format that creates the SKU. */
  template: string | null;
  /** Whether the row itself specifies the format. */
  namesTemplate?: boolean;
  errors: string[];
  warnings: string[];
  /** Whether the seller already lists the product, or has deleted a listing of it. */
  relists?: boolean;
  submission: string | null;
}

export const BATCH_COLUMNS = {
  asin: {},
  sku: {},
  template: {},
  condition: {},
  price: { type: "amount" },
  fulfillment: {},
  channel: {},
  quantity: { headingPattern: /^available$/, type: "count" },
  handling_time: { type: "count" },
  cost: { headingPattern: COST_COLUMN_PATTERNS.buy_cost, type: "amount" },
  supplier: {},
  map_price: { headingPattern: COST_COLUMN_PATTERNS.map_price, type: "amount" },
  min_price: { headingPattern: COST_COLUMN_PATTERNS.min_price, type: "amount" },
  max_price: { headingPattern: COST_COLUMN_PATTERNS.max_price, type: "amount" },
  shipping_group: {},
  condition_note: {},
  product_type: {},
  prep_category: {},
  prep_types: {},
} satisfies Record<string, Column>;

type BatchColumn = keyof typeof BATCH_COLUMNS;
type Cells = Partial<Record<BatchColumn, string>>;

const toLetters = (text: string) => text.toLowerCase().replace(/[^a-z]/g, "");

/** Formats an amount. Any other text stays unchanged, so that the offer's validation rejects it. */
const normalizeAmount = (cell = "") => (/^(\d*\.)?\d+$/.test(cell) ? new Decimal(cell).toFixed(2) : cell);

const toCode = (cell = "") =>
  cell
    .trim()
    .toUpperCase()
    .replace(/[\s-]+/g, "_");

/** Converts a row's cells to the values of the offer form. Also returns the errors that the form itself can't have. */
function createDraft(cells: Cells): { draft: OfferDraft; errors: string[] } {
  const conditionText = cells.condition ?? "";
  const conditionLetters = toLetters(conditionText || "new");
  const condition = OFFER_CONDITIONS.find(({ value, label }) =>
    [value, label].map(toLetters).includes(conditionLetters),
  );
  // Only read FBA and FBM from `channel`. In files from other tools, it can also be a marketplace, or say that a SKU
  // has no listing.
  const fulfillmentText = cells.fulfillment || cells.channel?.match(/^FB[AM]$/i)?.[0] || "FBA";
  const fulfillment = toCode(fulfillmentText);
  const prep_category = toCode(cells.prep_category);
  const prep_types = [...new Set((cells.prep_types ?? "").split(/[;|]/).map(toCode).filter(Boolean))];

  const errors: string[] = [];
  if (/^B0EXAMPLE\d$/i.test(cells.asin ?? ""))
    errors.push("asin: This row is the example from the template.");
  if (!condition) errors.push(`condition: “${conditionText}” isn't one of Amazon's conditions.`);
  if (fulfillment !== "FBA" && fulfillment !== "FBM")
    errors.push(`fulfillment: “${fulfillmentText}” is neither FBA nor FBM.`);
  if (prep_category && !PREP_CATEGORIES.includes(prep_category))
    errors.push(`prep_category: “${prep_category}” isn't an FBA prep category.`);
  for (const type of prep_types)
    if (!PREP_TYPES.includes(type)) errors.push(`prep_types: “${type}” isn't an FBA prep type.`);
  if ((cells.condition_note?.length ?? 0) > 1000) errors.push("condition_note: At most 1,000 characters.");

  const draft: OfferDraft = {
    ...emptyOfferDraft(restoreAsin(cells.asin ?? "")),
    sku: cells.sku ?? "",
    condition: condition?.value ?? conditionText,
    fulfillment: fulfillment === "FBM" ? "FBM" : "FBA",
    price: normalizeAmount(cells.price),
    quantity: cells.quantity ?? "",
    handling_time_days: cells.handling_time ?? "",
    merchant_shipping_group: cells.shipping_group ?? "",
    map_price: normalizeAmount(cells.map_price),
    min_price: normalizeAmount(cells.min_price),
    max_price: normalizeAmount(cells.max_price),
    cost: normalizeAmount(cells.cost),
    supplier: cells.supplier ?? "",
    condition_note: cells.condition_note ?? "",
    product_type: toCode(cells.product_type),
    prep_category,
    prep_types,
  };
  return { draft, errors };
}

const NO_PRICES = { price: null, min_price: null, max_price: null, map_price: null };

/**
 * Returns a key that is the same for identical rows. It ignores the prices of new products, but used copies with
 * different prices are different offers. Returns null for a row with a SKU, which can't be offered twice anyway.
 */
export const getRowKey = ({ offer, namesTemplate }: Pick<BatchRow, "offer" | "namesTemplate">) =>
  offer.sku
    ? null
    : JSON.stringify({
        ...offer,
        ...(offer.condition === "new_new" && NO_PRICES),
        template_id: namesTemplate ? offer.template_id : null,
      });

export const describeEarlierSend = (sku: string) =>
  `sku: This row was already sent from a file, as ${sku}. To change its price, go to Listings. A second offer needs its own SKU.`;

/** Finds the seller's own listings of the offer's product in this marketplace. */
function findOwnListings(workspace: Workspace, { asin, condition, fulfillment }: OfferPayload) {
  const ownSkus = getAccount(workspace)
    .getSkusByAsin(asin)
    .filter(({ marketplace }) => marketplace.id === workspace.marketplace.id);
  const listedSkus = ownSkus.filter(isListed);
  const sameConditionSkus = listedSkus.filter((it) => it.condition === condition);
  const sameOffer = sameConditionSkus.find(({ channel }) => channel === fulfillment);
  const closestListing = sameOffer ?? sameConditionSkus[0] ?? listedSkus[0];
  const deletedListing = closestListing ? undefined : ownSkus.findLast(({ offer }) => offer?.removed);
  return { sameOffer, closestListing, deletedListing };
}

/** Returns the reason that a row without a SKU would offer the same units again, or null if it wouldn't. */
function findDuplicateError(
  { condition, quantity }: OfferPayload,
  duplicateSku: string | undefined,
  sameOffer: Sku | undefined,
): string | null {
  if (duplicateSku) return describeEarlierSend(duplicateSku);
  if (sameOffer?.channel !== "FBM") return null;
  // Used copies that are sold one at a time can each have their own offer.
  const hasSingleUnits = quantity === 1 && sameOffer.arrivals.every(({ units }) => units === 1);
  if (condition !== "new_new" && hasSingleUnits) return null;
  return `sku: You already offer this as ${sameOffer.name}. An upload can't change an offer, and a second one needs its own SKU.`;
}

/** Checks whether the format can create a SKU for the offer, and whether the offer lacks any details for it. */
function checkFormat(
  format: SkuFormat,
  offer: OfferPayload,
  today: Day,
): { error?: string; warning?: string } {
  const example = previewSku(format, offer, today);
  if (example.error)
    return { error: `template: This format can't create a valid SKU for this row. ${example.error}` };
  const missingFields = getMissingFields(format, offer);
  if (missingFields.length === 0) return {};
  return {
    warning: `No ${missingFields.join(" and no ")} in this row, so its SKU will be like ${example.sku}.`,
  };
}

function getCostWarnings(workspace: Workspace, offer: OfferPayload, cost: string): string[] {
  const warnings: string[] = [];
  const account = getAccount(workspace);
  const sku = offer.sku ?? "";
  const product = workspace.world.findProduct(offer.asin);
  if (product) {
    const costs = { buy: toWholeCents(cost), additional: getUsualExtraCost(workspace, sku) };
    const { getProfit } = calculateEconomics(product, offer.fulfillment, costs);
    const loss = -getProfit(toWholeCents(offer.min_price ?? offer.price));
    const priceName = offer.min_price ? "min" : "price";
    if (loss > 0)
      warnings.push(
        `A sale at the ${priceName} loses ${formatCurrency(loss / 100, workspace.marketplace.currency)}.`,
      );
  }
  const existingSku = account.findSku(sku);
  if (existingSku && account.countUnitsAtHome(existingSku) > 0)
    warnings.push("Units you bought earlier and haven't listed keep their buy cost.");
  return warnings;
}

/**
 * Checks the rows of a file. `sentSkus` contains the SKUs of rows that were sent from other files, keyed by the row's
 * `getRowKey`.
 */
export function checkRows(
  workspace: Workspace,
  records: readonly TableRecord<BatchColumn>[],
  templateId: string | null,
  sentSkus: ReadonlyMap<string, string>,
  now: number,
): BatchRow[] {
  const account = getAccount(workspace);
  const takenSkus = getTakenSkus(workspace);
  const defaultFormat = getFormatOrDefault(workspace, templateId);
  const today = getCalendar(workspace).getDayAt(now);
  const rowBySku = new Map<string, number>();
  const rowByOffer = new Map<string, number>();

  function findTypedSkuError(sku: string, asin: string): string | null {
    const conflict = rowBySku.has(sku)
      ? `Row ${rowBySku.get(sku)} has the same SKU.`
      : findSkuConflict(workspace, sku, asin, takenSkus);
    return conflict && `sku: ${conflict}`;
  }

  return records.map(({ line: row, originalValues, values, error }) => {
    if (!values) {
      const offer = buildOfferPayload({
        ...emptyOfferDraft(originalValues.asin),
        sku: originalValues.sku ?? "",
      });
      return { row, offer, template: null, errors: [error], warnings: [], submission: null };
    }
    const currentCondition = account.findSku(values.sku ?? "")?.condition;
    const { draft, errors: cellErrors } = createDraft({
      ...values,
      condition: values.condition || currentCondition,
    });
    const fieldErrors = validateOfferDraft(draft);
    const errors = [
      ...Object.entries(fieldErrors).map(([field, message]) => `${field.replace(/_days$/, "")}: ${message}`),
      ...cellErrors,
    ];
    const warnings: string[] = [];

    const format = values.template
      ? getFormats(workspace).find(({ name }) => name.toLowerCase() === values.template?.toLowerCase())
      : defaultFormat;
    const offer = buildOfferPayload({ ...draft, template_id: format?.id || null });
    if (fieldErrors.quantity) offer.quantity = null;
    if (fieldErrors.handling_time_days) offer.handling_time_days = null;
    const namesTemplate = Boolean(values.template);
    const { sameOffer, closestListing, deletedListing } = findOwnListings(workspace, offer);

    if (offer.sku) {
      const skuError = findTypedSkuError(offer.sku, offer.asin);
      if (skuError) errors.push(skuError);
      else rowBySku.set(offer.sku, row);
    } else if (!format) {
      errors.push(`template: No SKU format is named “${values.template}”.`);
    } else {
      const duplicateSku = sentSkus.get(getRowKey({ offer, namesTemplate }) ?? "");
      const duplicateError = findDuplicateError(offer, duplicateSku, sameOffer);
      if (duplicateError) errors.push(duplicateError);
      if (errors.length === 0) {
        const formatCheck = checkFormat(format, offer, today);
        if (formatCheck.error) errors.push(formatCheck.error);
        if (formatCheck.warning) warnings.push(formatCheck.warning);
      }
    }

    const isValid = errors.length === 0;
    const offerKey = `${offer.asin} ${offer.condition}`;
    const duplicateRow = rowByOffer.get(offerKey);
    if (!duplicateRow && !fieldErrors.asin) rowByOffer.set(offerKey, row);
    if (closestListing && isValid)
      warnings.push(
        `You already offer this ASIN as ${conditionLabel(closestListing.condition)} (${closestListing.name}). This row creates another SKU.`,
      );
    if (deletedListing) warnings.push(`You deleted your listing of this ASIN (${deletedListing.name}).`);
    if (duplicateRow) warnings.push(`Row ${duplicateRow} offers the same ASIN in the same condition.`);
    if (Number(offer.map_price) > Number(offer.price) && !fieldErrors.price)
      warnings.push(
        `The price is below its MAP of ${formatCurrency(offer.map_price, workspace.marketplace.currency)}.`,
      );
    if (offer.cost && isValid) warnings.push(...getCostWarnings(workspace, offer, offer.cost));
    if (offer.fulfillment === "FBA" && values.quantity)
      warnings.push("The quantity is ignored: Amazon counts FBA stock.");

    return {
      row,
      offer,
      template: offer.sku ? null : format?.name || null,
      namesTemplate,
      errors,
      warnings,
      relists: Boolean(closestListing || deletedListing),
      submission: null,
    };
  });
}
