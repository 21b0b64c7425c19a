import type { OfferPayload, SkuPreview, SkuTemplate, SkuTemplateFields } from "#core/api/records/listings.ts";
import {
  BUILTIN_SKU_FORMAT,
  OFFER_CONDITIONS,
  SKU_LENGTH,
  SKU_PATTERN,
} from "#features/listings/offer-terms.ts";
import { random, uuidOf } from "#service/kernel/random.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Day, dayText } from "#service/shop/days.ts";
import { centsOf, money } from "#service/shop/money.ts";
import { EXAMPLE } from "#service/world/products.ts";
import { hasPast } from "./listings.ts";

type SkuFormat = Omit<SkuTemplate, "example">;
type SkuValues = Pick<OfferPayload, "asin" | "condition" | "fulfillment" | "cost" | "supplier">;

const SEEDS = [
  { name: "Standard", pattern: "{ASIN}-{COND}-{SEQ:4}", is_default: true, next_seq: 128 },
  { name: "Wholesale", pattern: "{SUPPLIER}-{DATE:YYMMDD}-{COST}-{SEQ:3}", is_default: false, next_seq: 42 },
];

export const formatsOf = stateOf("listings.formats", (workspace: Workspace): SkuFormat[] =>
  hasPast(workspace)
    ? SEEDS.map((seed) => ({ id: uuidOf(`SKU format ${workspace.id} ${seed.name}`), ...seed }))
    : [],
);

export const findFormat = (workspace: Workspace, id: string) =>
  found(
    formatsOf(workspace).find((format) => format.id === id),
    "This SKU format doesn't exist.",
  );

/** Returns the format with this id. Without an id, returns the default format, or else the built-in one. */
export const formatFor = (workspace: Workspace, id: string | null): SkuFormat =>
  (id ? findFormat(workspace, id) : formatsOf(workspace).find((format) => format.is_default)) ?? {
    id: "",
    name: "",
    pattern: BUILTIN_SKU_FORMAT,
    is_default: true,
    next_seq: 1,
  };

export const SAMPLE_VALUES: SkuValues = {
  asin: EXAMPLE.asin,
  condition: "new_new",
  fulfillment: "FBA",
  cost: "12.50",
  supplier: "Acme",
};

interface Draw {
  seq: number;
  today: Day;
  /** The seed for random characters. The same seed always gives the same characters. */
  seed: string;
}

/** Returns undefined if the text isn't a token. */
function tokenText(token: string, values: SkuValues, { seq, today, seed }: Draw): string | undefined {
  const [, name, form] = /^([A-Z]+):?(.*)$/.exec(token) ?? [];
  const cost = centsOf(values.cost ?? 0);
  if (token === "ASIN") return values.asin;
  if (token === "COND") return OFFER_CONDITIONS.find(({ value }) => value === values.condition)?.code;
  if (token === "FC") return values.fulfillment;
  if (token === "COST") return money(cost);
  if (token === "COST:CENTS") return String(cost);
  if (token === "SUPPLIER")
    return (
      values.supplier
        ?.toUpperCase()
        .replace(/[^A-Z0-9]/g, "")
        .slice(0, 12) || "NA"
    );
  if (/^SEQ(:\d\d?)?$/.test(token)) return String(seq).padStart(Number(form), "0");
  if (/^RANDOM[2-8]$/.test(token)) return random(seed).text(Number(form), "ABCDEFGHJKLMNPQRSTUVWXYZ23456789");
  if (name !== "DATE" || !/^DATE(:(YY|MM|DD|[._-])+)?$/.test(token)) return undefined;
  const [year = "", month = "", day = ""] = dayText(today).split("-");
  return (form || "YYMMDD")
    .replaceAll("YYYY", year)
    .replaceAll("YY", year.slice(2))
    .replaceAll("MM", month)
    .replaceAll("DD", day);
}

export function skuProblem(sku: string): string | null {
  if (sku.length > SKU_LENGTH)
    return `It has ${sku.length} characters, but a SKU can have up to ${SKU_LENGTH}.`;
  if (/[^\w.-]/.test(sku)) return "A SKU can only contain letters, digits, '-', '_' and '.'.";
  return SKU_PATTERN.test(sku) ? null : "A SKU must start and end with a letter or digit.";
}

function expand(pattern: string, values: SkuValues, draw: Draw): { sku: string; error: string | null } {
  let unknown: string | undefined;
  const sku = pattern.replace(/\{([^{}]*)\}/g, (whole, token: string, place: number) => {
    const text = tokenText(token, values, { ...draw, seed: `${draw.seed} ${place}` });
    if (text === undefined) unknown ??= whole;
    return text ?? "";
  });
  return { sku, error: unknown ? `${unknown} isn't a token.` : skuProblem(sku) };
}

/** Creates an example SKU without using up the format's next number. */
export function previewSku(
  { pattern, next_seq }: Pick<SkuFormat, "pattern" | "next_seq">,
  values: SkuValues,
  today: Day,
): Omit<SkuPreview, "taken"> {
  const { sku, error } = expand(pattern, values, { seq: next_seq, today, seed: `example ${values.asin}` });
  return error ? { ok: false, sku: null, length: null, error } : { ok: true, sku, length: sku.length, error };
}

/** Returns the fields that the format uses but the offer doesn't have. */
export const lackedBy = ({ pattern }: Pick<SkuFormat, "pattern">, values: SkuValues) =>
  (["supplier", "cost"] as const).filter(
    (name) => !values[name] && pattern.includes(`{${name.toUpperCase()}`),
  );

/** Whether the format creates the same SKU for both offers, apart from its number and date. */
export const makesSame = ({ pattern }: Pick<SkuFormat, "pattern">, one: SkuValues, other: SkuValues) =>
  previewSku({ pattern, next_seq: 1 }, one, 0).sku === previewSku({ pattern, next_seq: 1 }, other, 0).sku;

/** Creates a SKU that isn't taken, and increases the format's next number. */
export function drawSku(
  format: SkuFormat,
  values: SkuValues,
  taken: ReadonlySet<string>,
  today: Day,
): string {
  const most = /\{(SEQ|RANDOM)/.test(format.pattern) ? taken.size : 0;
  for (let tries = 0; tries <= most; tries++) {
    const seq = format.next_seq + tries;
    const { sku, error } = expand(format.pattern, values, {
      seq,
      today,
      seed: `${today} ${taken.size} ${tries}`,
    });
    if (error) refuse(422, `The SKU format can't create a valid SKU for this offer. ${error}`);
    if (taken.has(sku)) continue;
    format.next_seq = seq + 1;
    return sku;
  }
  refuse(409, "Every SKU this format can create is taken. Add {SEQ} or {RANDOM4} to it, or enter a SKU.");
}

export const formatRecord = (format: SkuFormat, today: Day): SkuTemplate => ({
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
  const all = formatsOf(workspace);
  const others = all.filter((format) => format.id !== id);
  const { error } = previewSku({ pattern: fields.pattern, next_seq: 1 }, SAMPLE_VALUES, today);
  if (error) refuse(422, error);
  if (others.some(({ name }) => name.toLowerCase() === fields.name.toLowerCase()))
    refuse(409, `There is already a SKU format named ${fields.name}.`);
  if (fields.is_default) for (const other of others) other.is_default = false;
  if (others.length === all.length) all.push({ id, ...fields, next_seq: 1 });
  return formatRecord(Object.assign(findFormat(workspace, id), fields), today);
}
