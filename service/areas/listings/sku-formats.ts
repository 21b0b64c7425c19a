/*
 * Turns patterns such as {ASIN}-{COND}-{SEQ:4} into SKUs and keeps each workspace's list of
 * patterns. Previews and real SKUs both go through buildSku, which fills in the tokens with
 * resolveToken and checks the result with findSkuProblem. A preview leaves the format alone, while
 * generateSku moves next_seq past the number it used. Formats are changed in place, so generateSku
 * needs the stored object for its counter to last.
 */
import type { OfferPayload, SkuPreview, SkuTemplate, SkuTemplateFields } from "#core/api/records/listings.ts";
import {
  BUILTIN_SKU_FORMAT,
  MAX_SKU_LENGTH,
  OFFER_CONDITIONS,
  SKU_PATTERN,
} from "#features/listings/offer-terms.ts";
import { createRandom, createUuid } from "#service/kernel/random.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Day, formatDay } from "#service/shop/days.ts";
import { centsToAmount, toWholeCents } from "#service/shop/money.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { hasListingHistory } from "./listings.ts";

/**
 * Stored without the example, because that depends on the day and on next_seq. toFormatRecord
 * works it out when a format is returned.
 */
export type SkuFormat = Omit<SkuTemplate, "example">;
type SkuValues = Pick<OfferPayload, "asin" | "condition" | "fulfillment" | "cost" | "supplier">;

const SAMPLE_FORMATS = [
  { name: "Standard", pattern: "{ASIN}-{COND}-{SEQ:4}", is_default: true, next_seq: 128 },
  { name: "Wholesale", pattern: "{SUPPLIER}-{DATE:YYMMDD}-{COST}-{SEQ:3}", is_default: false, next_seq: 42 },
];

/**
 * Copies each seed into a new object. generateSku and saveFormat change formats in place, which
 * would otherwise alter the seeds for other workspaces too.
 */
export const getFormats = defineState("listings.formats", (workspace: Workspace): SkuFormat[] =>
  hasListingHistory(workspace)
    ? SAMPLE_FORMATS.map((seed) => ({ id: createUuid(`SKU format ${workspace.id} ${seed.name}`), ...seed }))
    : [],
);

export const requireFormat = (workspace: Workspace, id: string) =>
  requireFound(
    getFormats(workspace).find((format) => format.id === id),
    "This SKU format doesn't exist.",
  );

/** Returns the format with this id. Without an id, returns the default format, or else the built-in one. */
export const getFormatOrDefault = (workspace: Workspace, id: string | null): SkuFormat =>
  (id ? requireFormat(workspace, id) : getFormats(workspace).find((format) => format.is_default)) ?? {
    id: "",
    name: "",
    pattern: BUILTIN_SKU_FORMAT,
    is_default: true,
    next_seq: 1,
  };

/**
 * Stands in for an offer in examples. saveFormat also tests patterns with it, so each value that a
 * token can use is filled in.
 */
export const SAMPLE_VALUES: SkuValues = {
  asin: EXAMPLE_PRODUCT.asin,
  condition: "new_new",
  fulfillment: "FBA",
  cost: "12.50",
  supplier: "Acme",
};

interface SkuContext {
  seq: number;
  today: Day;
  /** The seed for random characters. The same seed always gives the same characters. */
  seed: string;
}

/** Returns undefined if the text isn't a token. */
function resolveToken(
  token: string,
  values: SkuValues,
  { seq, today, seed }: SkuContext,
): string | undefined {
  // The colon is optional, so SEQ:4 gives SEQ and 4, and RANDOM4 gives RANDOM and 4. Text that
  // doesn't start with a capital letter leaves both undefined and is turned down by the DATE
  // check.
  const [, name, option] = /^([A-Z]+):?(.*)$/.exec(token) ?? [];
  // A missing cost counts as 0 here. getMissingFields is what reports it.
  const cost = toWholeCents(values.cost ?? 0);
  if (token === "ASIN") return values.asin;
  if (token === "COND") return OFFER_CONDITIONS.find(({ value }) => value === values.condition)?.code;
  if (token === "FC") return values.fulfillment;
  if (token === "COST") return centsToAmount(cost);
  if (token === "COST:CENTS") return String(cost);
  // Keeps up to 12 letters and digits, so "Acme" becomes ACME. A supplier that is missing or has
  // none of these characters gives NA.
  if (token === "SUPPLIER")
    return (
      values.supplier
        ?.toUpperCase()
        .replace(/[^A-Z0-9]/g, "")
        .slice(0, 12) || "NA"
    );
  // Pads but doesn't cut: {SEQ:4} turns 128 into 0128 and leaves 12345 as it is. Plain {SEQ} has
  // an empty option, which becomes a width of 0.
  if (/^SEQ(:\d\d?)?$/.test(token)) return String(seq).padStart(Number(option), "0");
  if (/^RANDOM[2-8]$/.test(token))
    return createRandom(seed).text(Number(option), "ABCDEFGHJKLMNPQRSTUVWXYZ23456789");
  // Anything that isn't a date by now is unknown. YYYY passes the pattern as two YY.
  if (name !== "DATE" || !/^DATE(:(YY|MM|DD|[._-])+)?$/.test(token)) return undefined;
  const [year = "", month = "", day = ""] = formatDay(today).split("-");
  // YYYY has to be replaced before YY, or each half would become a two-digit year. For 2025-03-07,
  // YYMMDD gives 250307.
  return (option || "YYMMDD")
    .replaceAll("YYYY", year)
    .replaceAll("YY", year.slice(2))
    .replaceAll("MM", month)
    .replaceAll("DD", day);
}

export function findSkuProblem(sku: string): string | null {
  if (sku.length > MAX_SKU_LENGTH)
    return `It has ${sku.length} characters, but a SKU can have up to ${MAX_SKU_LENGTH}.`;
  if (/[^\w.-]/.test(sku)) return "A SKU can only contain letters, digits, '-', '_' and '.'.";
  // Length and characters have passed by now, so a mismatch is put down to the first or last
  // character.
  return SKU_PATTERN.test(sku) ? null : "A SKU must start and end with a letter or digit.";
}

function buildSku(
  pattern: string,
  values: SkuValues,
  context: SkuContext,
): { sku: string; error: string | null } {
  let unknownToken: string | undefined;
  const sku = pattern.replace(/\{([^{}]*)\}/g, (match, token: string, position: number) => {
    // Adding the position gives two random tokens in one pattern different seeds, so they don't
    // simply repeat each other.
    const text = resolveToken(token, values, { ...context, seed: `${context.seed} ${position}` });
    if (text === undefined) unknownToken ??= match;
    return text ?? "";
  });
  // An unknown token is reported first, because the SKU has a gap where it stood.
  return { sku, error: unknownToken ? `${unknownToken} isn't a token.` : findSkuProblem(sku) };
}

/** Creates an example SKU without using up the format's next number. */
export function previewSku(
  { pattern, next_seq }: Pick<SkuFormat, "pattern" | "next_seq">,
  values: SkuValues,
  today: Day,
): Omit<SkuPreview, "taken"> {
  // The seed uses just the ASIN, so random characters stay the same between previews of a product.
  // createsSameSku needs this to compare two offers.
  const { sku, error } = buildSku(pattern, values, { seq: next_seq, today, seed: `example ${values.asin}` });
  return error ? { ok: false, sku: null, length: null, error } : { ok: true, sku, length: sku.length, error };
}

/** Returns the fields that the format uses but the offer doesn't have. */
export const getMissingFields = ({ pattern }: Pick<SkuFormat, "pattern">, values: SkuValues) =>
  (["supplier", "cost"] as const).filter(
    (name) => !values[name] && pattern.includes(`{${name.toUpperCase()}`),
  );

/** Whether the format creates the same SKU for both offers, apart from its number and date. */
export const createsSameSku = (
  { pattern }: Pick<SkuFormat, "pattern">,
  values: SkuValues,
  otherValues: SkuValues,
) =>
  previewSku({ pattern, next_seq: 1 }, values, 0).sku ===
  previewSku({ pattern, next_seq: 1 }, otherValues, 0).sku;

/** Creates a SKU that isn't taken, and increases the format's next number. */
export function generateSku(
  format: SkuFormat,
  values: SkuValues,
  takenSkus: ReadonlySet<string>,
  today: Day,
): string {
  const canVary = /\{(SEQ|RANDOM)/.test(format.pattern);
  // Without a number or random part, another try would give the same SKU. With a number, one more
  // try than there are taken SKUs must reach a free one: 3 taken SKUs allow 4 tries.
  const maxRetries = canVary ? takenSkus.size : 0;
  for (let retries = 0; retries <= maxRetries; retries++) {
    const seq = format.next_seq + retries;
    const { sku, error } = buildSku(format.pattern, values, {
      seq,
      today,
      seed: `${today} ${takenSkus.size} ${retries}`,
    });
    if (error) rejectRequest(422, `The SKU format can't create a valid SKU for this offer. ${error}`);
    if (takenSkus.has(sku)) continue;
    // Continues after the number that worked. If 128 is taken and 129 is free, next_seq becomes
    // 130.
    format.next_seq = seq + 1;
    return sku;
  }
  rejectRequest(
    409,
    "Every SKU this format can create is taken. Add {SEQ} or {RANDOM4} to it, or enter a SKU.",
  );
}

export const toFormatRecord = (format: SkuFormat, today: Day): SkuTemplate => ({
  ...format,
  example: previewSku(format, SAMPLE_VALUES, today).sku,
});

/** Adds a format, or updates the one with this id. Only one format can be the default. */
export function saveFormat(
  workspace: Workspace,
  id: string,
  fields: SkuTemplateFields,
  today: Day,
): SkuTemplate {
  const formats = getFormats(workspace);
  const others = formats.filter((format) => format.id !== id);
  const isNew = others.length === formats.length;
  // The checks come before the first change, so a rejected request leaves the formats as they
  // were.
  const { error } = previewSku({ pattern: fields.pattern, next_seq: 1 }, SAMPLE_VALUES, today);
  if (error) rejectRequest(422, error);
  // The format itself isn't among the others, so an update can keep its name. Case is ignored:
  // "standard" clashes with "Standard".
  if (others.some(({ name }) => name.toLowerCase() === fields.name.toLowerCase()))
    rejectRequest(409, `There is already a SKU format named ${fields.name}.`);
  if (fields.is_default) for (const other of others) other.is_default = false;
  // Has to come before requireFormat below, which looks the new ID up in this list.
  if (isNew) formats.push({ id, ...fields, next_seq: 1 });
  return toFormatRecord(Object.assign(requireFormat(workspace, id), fields), today);
}
