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
import { COST_COLUMN_NAMES } from "#features/repricer/cost-columns.ts";
import { usualExtra } from "#service/areas/inventory/settings.ts";
import { wholeAsin } from "#service/kernel/fields.ts";
import type { Column, TableRecord } from "#service/kernel/tables.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf } from "#service/shop/days.ts";
import { centsOf } from "#service/shop/money.ts";
import { isListed, type Sku } from "#service/shop/sku.ts";
import { formatCurrency } from "#shared/format.ts";
import { unitEconomics } from "../repricer/pricing/limits.ts";
import { formatFor, formatsOf, lackedBy, previewSku } from "./sku-formats.ts";
import { skuConflict, takenSkus } from "./submissions.ts";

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
  price: { holds: "amount" },
  fulfillment: {},
  channel: {},
  quantity: { named: /^available$/, holds: "count" },
  handling_time: { holds: "count" },
  cost: { named: COST_COLUMN_NAMES.buy_cost, holds: "amount" },
  supplier: {},
  map_price: { named: COST_COLUMN_NAMES.map_price, holds: "amount" },
  min_price: { named: COST_COLUMN_NAMES.min_price, holds: "amount" },
  max_price: { named: COST_COLUMN_NAMES.max_price, holds: "amount" },
  shipping_group: {},
  condition_note: {},
  product_type: {},
  prep_category: {},
  prep_types: {},
} satisfies Record<string, Column>;

type BatchColumn = keyof typeof BATCH_COLUMNS;
type Cells = Partial<Record<BatchColumn, string>>;

const letters = (text: string) => text.toLowerCase().replace(/[^a-z]/g, "");

/** Formats an amount. Any other text stays unchanged, so that the offer's validation rejects it. */
const amountOf = (cell = "") => (/^(\d*\.)?\d+$/.test(cell) ? new Decimal(cell).toFixed(2) : cell);

const codeOf = (cell = "") =>
  cell
    .trim()
    .toUpperCase()
    .replace(/[\s-]+/g, "_");

function draftOf(cells: Cells, errors: string[]): OfferDraft {
  const { condition: named = "" } = cells;
  const condition = OFFER_CONDITIONS.find(({ value, label }) =>
    [value, label].map(letters).includes(letters(named || "new")),
  );
  // Only read FBA and FBM from `channel`. In files from other tools, it can also be a marketplace, or say that a SKU
  // has no listing.
  const fulfillment = cells.fulfillment || cells.channel?.match(/^FB[AM]$/i)?.[0] || "FBA";
  const channel = codeOf(fulfillment);
  const prep_category = codeOf(cells.prep_category);
  const prep_types = [...new Set((cells.prep_types ?? "").split(/[;|]/).map(codeOf).filter(Boolean))];

  if (/^B0EXAMPLE\d$/i.test(cells.asin ?? ""))
    errors.push("asin: This row is the example from the template.");
  if (!condition) errors.push(`condition: “${named}” isn't one of Amazon's conditions.`);
  if (channel !== "FBA" && channel !== "FBM")
    errors.push(`fulfillment: “${fulfillment}” is neither FBA nor FBM.`);
  if (prep_category && !PREP_CATEGORIES.includes(prep_category))
    errors.push(`prep_category: “${prep_category}” isn't an FBA prep category.`);
  for (const type of prep_types)
    if (!PREP_TYPES.includes(type)) errors.push(`prep_types: “${type}” isn't an FBA prep type.`);
  if ((cells.condition_note?.length ?? 0) > 1000) errors.push("condition_note: At most 1,000 characters.");

  return {
    ...emptyOfferDraft(wholeAsin(cells.asin ?? "")),
    sku: cells.sku ?? "",
    condition: condition?.value ?? named,
    fulfillment: channel === "FBM" ? "FBM" : "FBA",
    price: amountOf(cells.price),
    quantity: cells.quantity ?? "",
    handling_time_days: cells.handling_time ?? "",
    merchant_shipping_group: cells.shipping_group ?? "",
    map_price: amountOf(cells.map_price),
    min_price: amountOf(cells.min_price),
    max_price: amountOf(cells.max_price),
    cost: amountOf(cells.cost),
    supplier: cells.supplier ?? "",
    condition_note: cells.condition_note ?? "",
    product_type: codeOf(cells.product_type),
    prep_category,
    prep_types,
  };
}

const NO_PRICES = { price: null, min_price: null, max_price: null, map_price: null };

/**
 * Returns a key that is the same for identical rows. It ignores the prices of new products, but used copies with
 * different prices are different offers. Returns null for a row with a SKU, which can't be offered twice anyway.
 */
export const contentOf = ({ offer, namesTemplate }: Pick<BatchRow, "offer" | "namesTemplate">) =>
  offer.sku
    ? null
    : JSON.stringify({
        ...offer,
        ...(offer.condition === "new_new" && NO_PRICES),
        template_id: namesTemplate ? offer.template_id : null,
      });

export const sentBefore = (sku: string) =>
  `sku: This row was already sent from a file, as ${sku}. To change its price, go to Listings. A second offer needs its own SKU.`;

const isSingle = ({ arrivals }: Sku) => arrivals.every(({ units }) => units === 1);

/**
 * Checks the rows of a file. `sent` contains the SKUs of rows that were sent from other files, keyed by the row's
 * `contentOf`.
 */
export function checkRows(
  workspace: Workspace,
  records: readonly TableRecord<BatchColumn>[],
  templateId: string | null,
  sent: ReadonlyMap<string, string>,
  now: number,
): BatchRow[] {
  const account = accountOf(workspace);
  const taken = takenSkus(workspace);
  const usual = formatFor(workspace, templateId);
  const rowOfSku = new Map<string, number>();
  const rowOfOffer = new Map<string, number>();

  return records.map(({ line: row, written, values, refused }) => {
    if (!values) {
      const offer = buildOfferPayload({ ...emptyOfferDraft(written.asin), sku: written.sku ?? "" });
      return { row, offer, template: null, errors: [refused], warnings: [], submission: null };
    }
    const errors: string[] = [];
    const warnings: string[] = [];
    const standing = account.sku(values.sku ?? "")?.condition;
    const draft = draftOf({ ...values, condition: values.condition || standing }, errors);
    const wrong = validateOfferDraft(draft);
    errors.unshift(
      ...Object.entries(wrong).map(([field, message]) => `${field.replace(/_days$/, "")}: ${message}`),
    );

    const format = values.template
      ? formatsOf(workspace).find(({ name }) => name.toLowerCase() === values.template?.toLowerCase())
      : usual;
    const offer = buildOfferPayload({ ...draft, template_id: format?.id || null });
    if (wrong.quantity) offer.quantity = null;
    if (wrong.handling_time_days) offer.handling_time_days = null;
    const { sku, asin, condition } = offer;
    const namesTemplate = Boolean(values.template);
    const twinSku = sent.get(contentOf({ offer, namesTemplate }) ?? "");
    const own = account.skusOf(asin).filter(({ marketplace }) => marketplace.id === workspace.marketplace.id);
    const onSale = own.filter(isListed);
    const alike = onSale.filter((it) => it.condition === condition);
    const same = alike.find(({ channel }) => channel === offer.fulfillment);
    const listed = same ?? alike[0] ?? onSale[0];

    if (sku) {
      const conflict = rowOfSku.has(sku)
        ? `Row ${rowOfSku.get(sku)} has the same SKU.`
        : skuConflict(workspace, sku, asin, taken);
      if (conflict) errors.push(`sku: ${conflict}`);
      else rowOfSku.set(sku, row);
    } else if (!format) errors.push(`template: No SKU format is named “${values.template}”.`);
    else if (twinSku) errors.push(sentBefore(twinSku));
    // Used copies that are sold one at a time can each have their own offer.
    else if (same?.channel === "FBM" && !(condition !== "new_new" && offer.quantity === 1 && isSingle(same)))
      errors.push(
        `sku: You already offer this as ${same.sku}. An upload can't change an offer, and a second one needs its own SKU.`,
      );
    else if (errors.length === 0) {
      const example = previewSku(format, offer, calendarOf(workspace).dayAt(now));
      const lacking = lackedBy(format, offer);
      if (example.error)
        errors.push(`template: This format can't create a valid SKU for this row. ${example.error}`);
      else if (lacking.length > 0)
        warnings.push(`No ${lacking.join(" and no ")} in this row, so its SKU will be like ${example.sku}.`);
    }

    const deleted = !listed && own.findLast(({ offer }) => offer?.removed);
    const twin = rowOfOffer.get(`${asin} ${condition}`);
    if (listed && errors.length === 0)
      warnings.push(
        `You already offer this ASIN as ${conditionLabel(listed.condition)} (${listed.sku}). This row creates another SKU.`,
      );
    if (deleted) warnings.push(`You deleted your listing of this ASIN (${deleted.sku}).`);
    if (twin) warnings.push(`Row ${twin} offers the same ASIN in the same condition.`);
    else if (!wrong.asin) rowOfOffer.set(`${asin} ${condition}`, row);
    const ownSku = sku ?? "";
    const { currency } = workspace.marketplace;
    if (Number(offer.map_price) > Number(offer.price) && !wrong.price)
      warnings.push(`The price is below its MAP of ${formatCurrency(offer.map_price, currency)}.`);
    const product = workspace.world.product(asin);
    if (product && offer.cost && errors.length === 0) {
      const costs = { buy: centsOf(offer.cost), additional: usualExtra(workspace, ownSku) };
      const { profit } = unitEconomics(product, offer.fulfillment, costs);
      const loss = -profit(centsOf(offer.min_price ?? offer.price));
      const where = offer.min_price ? "min" : "price";
      if (loss > 0) warnings.push(`A sale at the ${where} loses ${formatCurrency(loss / 100, currency)}.`);
    }
    const known = account.sku(ownSku);
    if (offer.cost && errors.length === 0 && known && account.unitsAtHome(known) > 0)
      warnings.push("Units you bought earlier and haven't listed keep their buy cost.");
    if (offer.fulfillment === "FBA" && values.quantity)
      warnings.push("The quantity is ignored: Amazon counts FBA stock.");

    const template = ownSku ? null : format?.name || null;
    return {
      row,
      offer,
      template,
      namesTemplate,
      errors,
      warnings,
      relists: Boolean(listed || deleted),
      submission: null,
    };
  });
}
