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
import { getCalendar } from "#service/shop/days.ts";
import { toWholeCents } from "#service/shop/money.ts";
import { isListed, type Sku } from "#service/shop/sku.ts";
import { formatCurrency } from "#shared/format.ts";
import { calculateEconomics } from "../repricer/pricing/limits.ts";
import { getFormatOrDefault, getFormats, getMissingFields, previewSku } from "./sku-formats.ts";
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

function createDraft(cells: Cells, errors: string[]): OfferDraft {
  const { condition: conditionText = "" } = cells;
  const condition = OFFER_CONDITIONS.find(({ value, label }) =>
    [value, label].map(toLetters).includes(toLetters(conditionText || "new")),
  );
  // Only read FBA and FBM from `channel`. In files from other tools, it can also be a marketplace, or say that a SKU
  // has no listing.
  const fulfillment = cells.fulfillment || cells.channel?.match(/^FB[AM]$/i)?.[0] || "FBA";
  const channel = toCode(fulfillment);
  const prep_category = toCode(cells.prep_category);
  const prep_types = [...new Set((cells.prep_types ?? "").split(/[;|]/).map(toCode).filter(Boolean))];

  if (/^B0EXAMPLE\d$/i.test(cells.asin ?? ""))
    errors.push("asin: This row is the example from the template.");
  if (!condition) errors.push(`condition: “${conditionText}” isn't one of Amazon's conditions.`);
  if (channel !== "FBA" && channel !== "FBM")
    errors.push(`fulfillment: “${fulfillment}” is neither FBA nor FBM.`);
  if (prep_category && !PREP_CATEGORIES.includes(prep_category))
    errors.push(`prep_category: “${prep_category}” isn't an FBA prep category.`);
  for (const type of prep_types)
    if (!PREP_TYPES.includes(type)) errors.push(`prep_types: “${type}” isn't an FBA prep type.`);
  if ((cells.condition_note?.length ?? 0) > 1000) errors.push("condition_note: At most 1,000 characters.");

  return {
    ...emptyOfferDraft(restoreAsin(cells.asin ?? "")),
    sku: cells.sku ?? "",
    condition: condition?.value ?? conditionText,
    fulfillment: channel === "FBM" ? "FBM" : "FBA",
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

const hasSingleUnits = ({ arrivals }: Sku) => arrivals.every(({ units }) => units === 1);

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
  const unavailableSkus = getTakenSkus(workspace);
  const defaultFormat = getFormatOrDefault(workspace, templateId);
  const rowBySku = new Map<string, number>();
  const rowByOffer = new Map<string, number>();

  return records.map(({ line: row, originalValues, values, error }) => {
    if (!values) {
      const offer = buildOfferPayload({
        ...emptyOfferDraft(originalValues.asin),
        sku: originalValues.sku ?? "",
      });
      return { row, offer, template: null, errors: [error], warnings: [], submission: null };
    }
    const errors: string[] = [];
    const warnings: string[] = [];
    const currentCondition = account.findSku(values.sku ?? "")?.condition;
    const draft = createDraft({ ...values, condition: values.condition || currentCondition }, errors);
    const fieldErrors = validateOfferDraft(draft);
    errors.unshift(
      ...Object.entries(fieldErrors).map(([field, message]) => `${field.replace(/_days$/, "")}: ${message}`),
    );

    const format = values.template
      ? getFormats(workspace).find(({ name }) => name.toLowerCase() === values.template?.toLowerCase())
      : defaultFormat;
    const offer = buildOfferPayload({ ...draft, template_id: format?.id || null });
    if (fieldErrors.quantity) offer.quantity = null;
    if (fieldErrors.handling_time_days) offer.handling_time_days = null;
    const { sku, asin, condition } = offer;
    const namesTemplate = Boolean(values.template);
    const duplicateSku = sentSkus.get(getRowKey({ offer, namesTemplate }) ?? "");
    const ownSkus = account
      .getSkusByAsin(asin)
      .filter(({ marketplace }) => marketplace.id === workspace.marketplace.id);
    const listedSkus = ownSkus.filter(isListed);
    const sameConditionSkus = listedSkus.filter((it) => it.condition === condition);
    const sameOffer = sameConditionSkus.find(({ channel }) => channel === offer.fulfillment);
    const closestListing = sameOffer ?? sameConditionSkus[0] ?? listedSkus[0];

    if (sku) {
      const conflict = rowBySku.has(sku)
        ? `Row ${rowBySku.get(sku)} has the same SKU.`
        : findSkuConflict(workspace, sku, asin, unavailableSkus);
      if (conflict) errors.push(`sku: ${conflict}`);
      else rowBySku.set(sku, row);
    } else if (!format) errors.push(`template: No SKU format is named “${values.template}”.`);
    else if (duplicateSku) errors.push(describeEarlierSend(duplicateSku));
    // Used copies that are sold one at a time can each have their own offer.
    else if (
      sameOffer?.channel === "FBM" &&
      !(condition !== "new_new" && offer.quantity === 1 && hasSingleUnits(sameOffer))
    )
      errors.push(
        `sku: You already offer this as ${sameOffer.name}. An upload can't change an offer, and a second one needs its own SKU.`,
      );
    else if (errors.length === 0) {
      const example = previewSku(format, offer, getCalendar(workspace).getDayAt(now));
      const missingFields = getMissingFields(format, offer);
      if (example.error)
        errors.push(`template: This format can't create a valid SKU for this row. ${example.error}`);
      else if (missingFields.length > 0)
        warnings.push(
          `No ${missingFields.join(" and no ")} in this row, so its SKU will be like ${example.sku}.`,
        );
    }

    const deletedListing = !closestListing && ownSkus.findLast(({ offer }) => offer?.removed);
    const duplicateRow = rowByOffer.get(`${asin} ${condition}`);
    if (closestListing && errors.length === 0)
      warnings.push(
        `You already offer this ASIN as ${conditionLabel(closestListing.condition)} (${closestListing.name}). This row creates another SKU.`,
      );
    if (deletedListing) warnings.push(`You deleted your listing of this ASIN (${deletedListing.name}).`);
    if (duplicateRow) warnings.push(`Row ${duplicateRow} offers the same ASIN in the same condition.`);
    else if (!fieldErrors.asin) rowByOffer.set(`${asin} ${condition}`, row);
    const typedSku = sku ?? "";
    const { currency } = workspace.marketplace;
    if (Number(offer.map_price) > Number(offer.price) && !fieldErrors.price)
      warnings.push(`The price is below its MAP of ${formatCurrency(offer.map_price, currency)}.`);
    const product = workspace.world.findProduct(asin);
    if (product && offer.cost && errors.length === 0) {
      const costs = { buy: toWholeCents(offer.cost), additional: getUsualExtraCost(workspace, typedSku) };
      const { getProfit } = calculateEconomics(product, offer.fulfillment, costs);
      const loss = -getProfit(toWholeCents(offer.min_price ?? offer.price));
      const priceName = offer.min_price ? "min" : "price";
      if (loss > 0)
        warnings.push(`A sale at the ${priceName} loses ${formatCurrency(loss / 100, currency)}.`);
    }
    const existingSku = account.findSku(typedSku);
    if (offer.cost && errors.length === 0 && existingSku && account.countUnitsAtHome(existingSku) > 0)
      warnings.push("Units you bought earlier and haven't listed keep their buy cost.");
    if (offer.fulfillment === "FBA" && values.quantity)
      warnings.push("The quantity is ignored: Amazon counts FBA stock.");

    const template = typedSku ? null : format?.name || null;
    return {
      row,
      offer,
      template,
      namesTemplate,
      errors,
      warnings,
      relists: Boolean(closestListing || deletedListing),
      submission: null,
    };
  });
}
