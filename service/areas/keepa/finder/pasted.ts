/**
 * Reads filter lists copied from Keepa's own finder. Each filter is a name, an optional measure, and bounds or a value.
 */
import type { KeepaFinderSelection, KeepaParsedFilters } from "#core/api/records/keepa.ts";
import { parseFilterNumber } from "#features/keepa/filter-number.ts";
import { finderChips } from "#features/keepa/finder-chips.ts";
import { parseListField } from "#features/keepa/finder-simple-filters.ts";
import { isWholeUnit, parseKeepaValue } from "#features/keepa/keepa-values.ts";
import { FIELDS } from "./catalogue.ts";
import type { Field } from "./field.ts";
import { parseSearch } from "./selection.ts";

const normalizeName = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, " ")
    .trim();

const FIELD_NAMES_BY_LABEL = new Map<string, string>([
  ...[...FIELDS.values()].map(({ name, label }) => [normalizeName(label), name] as const),
  ["new", "current_NEW"],
  ["new 3rd party fba", "current_NEW_FBA"],
  ["new 3rd party fbm", "current_NEW_FBM"],
  ["new offer count", "current_COUNT_NEW"],
  ["reviews rating", "current_RATING"],
  ["reviews review count", "current_COUNT_REVIEWS"],
  ["monthly sold", "monthlySold"],
]);

/** For example, "Current", "90 days avg." or "30 days drop %". */
const MEASURE_PATTERN =
  /^(?:current|(?<days>\d+)[ -]days? (?<type>avg|average|drop|change)\.?\s*(?<percent>%)?)$/i;
/** Splits the text at line breaks and colons, and before comparison signs. */
const PIECE_SEPARATOR = /\n|:|(?=[≥≤<>])/;
const BOUND_START = /^[≥≤<>$\d-]/;
/** The first number of a range and the dash after it, for example in "5 – 20", "5 - 20" or "5 to 20". */
const RANGE_START = /^([^≥≤<>].*?)(?:\s*–\s*|\s+(?:-|to)\s+)/;
/** Comparison signs, units and other characters around a number. */
const SIGNS_AND_UNITS = /^[≥≤<>=\s#]+|[,\s★]+$|\s*(?:g|mm)$/g;

interface Entry {
  name: string;
  field: Field;
  measure?: RegExpExecArray;
  values: string[];
}

function parseEntries(text: string, errors: string[]): Entry[] {
  const pieces = text
    .split(PIECE_SEPARATOR)
    .map((piece) => piece.trim())
    .filter(Boolean);
  const entries: Entry[] = [];
  for (const piece of pieces) {
    const lastEntry = entries.at(-1);
    const field = FIELDS.get(FIELD_NAMES_BY_LABEL.get(normalizeName(piece)) ?? "");
    const measure = MEASURE_PATTERN.exec(piece);
    const needsValue = lastEntry && lastEntry.field.kind !== "range" && lastEntry.values.length === 0;
    const isBound = lastEntry?.field.kind === "range" && BOUND_START.test(piece);
    if (field && !needsValue) entries.push({ name: piece, field, values: [] });
    else if (measure && lastEntry) {
      // A name can be followed by several measures.
      if (lastEntry.values.length > 0) entries.push({ ...lastEntry, measure, values: [] });
      else lastEntry.measure = measure;
    } else if (needsValue || isBound) lastEntry.values.push(piece);
    else {
      errors.push(`“${piece}” isn't a filter that Keepa has.`);
      // Without this entry, the unknown filter's bounds would be added to the previous filter.
      entries.push({ name: "", field: UNKNOWN_FIELD, values: [] });
    }
  }
  return entries.filter(({ field }) => field !== UNKNOWN_FIELD);
}

const UNKNOWN_FIELD: Field = {
  name: "",
  label: "",
  unit: "count",
  kind: "range",
  effort: 0,
  getValue: () => null,
};

/** Returns the field for the entry's measure. If Keepa has none for that number of days, returns the closest one. */
function findMeasuredField({ name, field, measure }: Entry, approximations: string[]): Field | undefined {
  const { days, type = "", percent } = measure?.groups ?? {};
  if (!days) return field;
  let prefix = percent ? "deltaPercent" : "delta";
  if (/^av/i.test(type)) prefix = "avg";
  const namePattern = new RegExp(`^${prefix}(\\d+)_${field.name.replace("current_", "")}$`);
  const getDistance = (it: Field) => Math.abs(Number(namePattern.exec(it.name)?.[1]) - Number(days));
  const [nearest] = [...FIELDS.values()]
    .filter((it) => namePattern.test(it.name))
    .sort((a, b) => getDistance(a) - getDistance(b));
  if (nearest && getDistance(nearest) > 0)
    approximations.push(`${name} isn't available for ${days} days, so “${nearest.label}” is used.`);
  return nearest;
}

/** Splits a range such as "5 – 20" into two bounds, "≥5" and "≤20". */
const splitRange = (text: string) => text.replace(RANGE_START, "≥$1\n≤").split("\n");

/** Returns null if a bound can't be read. A drop is a negative change, so its bounds are swapped. */
function parseBounds(
  { name, unit }: Field,
  values: readonly string[],
  isDrop: boolean,
): KeepaFinderSelection | null {
  if (values.length === 0) return null;
  const selection: KeepaFinderSelection = {};
  const minKey = `${name}_${isDrop ? "lte" : "gte"}`;
  const maxKey = `${name}_${isDrop ? "gte" : "lte"}`;
  for (const bound of values.flatMap(splitRange)) {
    const numberText = bound.replace(SIGNS_AND_UNITS, "");
    const kind = isWholeUnit(unit) ? "count" : undefined;
    const valueText = unit === "minutes" ? numberText : String(parseFilterNumber(numberText, kind));
    const value = parseKeepaValue(unit, valueText);
    if (value === null) return null;
    // A number without a sign is both the minimum and the maximum.
    if (!/^[≤<]/.test(bound)) selection[minKey] = isDrop ? -value : value;
    if (!/^[≥>]/.test(bound)) selection[maxKey] = isDrop ? -value : value;
  }
  return selection;
}

function parseFilter(field: Field, { values, measure }: Entry): KeepaFinderSelection | null {
  const isDrop = measure?.groups?.type?.toLowerCase() === "drop";
  if (field.kind === "range") return parseBounds(field, values, isDrop);
  const [value = ""] = values;
  if (field.kind === "flag") return /^(yes|no)$/i.test(value) ? { [field.name]: /yes/i.test(value) } : null;
  const parsedValue = field.kind === "text" ? value : parseListField(field.kind, value);
  return parsedValue ? { [field.name]: parsedValue } : null;
}

export function parsePastedFilters(text: string): KeepaParsedFilters {
  const errors: string[] = [];
  const approximations: string[] = [];
  const entries = parseEntries(text, errors);
  const emptyResult = { token_estimate: null, interpretation: [], approximations, selection: null };
  if (entries.length === 0) {
    return {
      ...emptyResult,
      recognized: false,
      errors: ["This doesn't look like a filter list from Keepa's Product Finder."],
    };
  }

  const selection: KeepaFinderSelection = {};
  const interpretation = entries.flatMap((entry) => {
    const field = findMeasuredField(entry, approximations);
    const filter = field && parseFilter(field, entry);
    if (!filter) {
      errors.push(`“${entry.name}” has no valid value.`);
      return [];
    }
    if (entry.values.some((value) => /^[<>](?!=)/.test(value)))
      approximations.push(`${entry.name}: Keepa's bounds include the number itself.`);
    Object.assign(selection, filter);
    const label = [entry.name, entry.measure?.[0]].filter(Boolean).join(", ");
    return finderChips(filter, { fields: [field] }).map((chip) => ({ label, value: chip.label }));
  });

  const search = parseSearch(selection);
  if (search.errors && errors.length === 0) errors.push(...search.errors);
  return {
    recognized: true,
    token_estimate: search.errors ? null : search.tokens + search.rowTokens,
    interpretation,
    approximations: [...new Set(approximations)],
    errors: [...new Set(errors)],
    selection,
  };
}
