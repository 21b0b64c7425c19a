/** Describes the filters of a search in words. */
import type { KeepaFinderField, KeepaFinderSelection, KeepaFinderValue } from "#core/api/records/keepa.ts";
import { formatDecimal, formatInteger, pluralize } from "#shared/format.ts";
import { NON_FILTER_KEYS } from "./finder-search.ts";
import {
  amazonFilterState,
  CORE_SIMPLE_FILTERS,
  formatDollars,
  formatPounds,
  SIMPLE_FILTER_FIELDS,
} from "./finder-simple-filters.ts";
import { formatKeepaValue } from "./keepa-values.ts";

/**
 * One chip can stand for several keys of the selection: a price range with both bounds set is a
 * single chip whose keys are the _gte and the _lte filter.
 */
interface FinderChip {
  /** Removing the chip removes all of these filters. */
  keys: string[];
  label: string;
  /**
   * True for chips built from filters that no simple chip has claimed. countMoreFilters counts
   * these whatever their keys are.
   */
  advanced: boolean;
}

type FieldInfo = Pick<KeepaFinderField, "label" | "unit">;

/**
 * Both sources are optional. Without fields, the fallback labels apply, and a category without a
 * name is shown by its number, such as "#7".
 */
interface LabelSources {
  fields?: readonly KeepaFinderField[];
  categoryNames?: Partial<Record<number, string>>;
}

/** Labels for the presets' fields until the catalog has loaded. */
const FINDER_FALLBACK_LABELS = new Map<string, FieldInfo>([
  ["current_COUNT_NEW", { label: "New offers", unit: "count" }],
  ["current_SALES", { label: "Sales rank", unit: "rank" }],
  ["deltaPercent90_BUY_BOX_SHIPPING", { label: "Buy Box change vs 90-day average", unit: "percent" }],
  ["deltaPercent30_BUY_BOX_SHIPPING", { label: "Buy Box change vs 30-day average", unit: "percent" }],
  ["buyBoxStatsAmazon90", { label: "Amazon's Buy Box share (90 days)", unit: "percent" }],
  ["isLowest90_BUY_BOX_SHIPPING", { label: "Buy Box at its 90-day low", unit: "flag" }],
]);
/**
 * The unit also decides how the value is written, so an unknown field's 5000 becomes "5,000".
 */
const UNKNOWN_FIELD: FieldInfo = { label: "Advanced filter", unit: "count" };

/**
 * The minus sign is put before the dollar sign, so -500 cents reads "-$5" rather than "$-5".
 */
function formatFinderValue(unit: string, value: number): string {
  if (unit === "cents") return `${value < 0 ? "-" : ""}$${formatDollars(Math.abs(value))}`;
  if (unit === "percent") return `${value}%`;
  if (unit === "grams") return `${formatPounds(value)} lb`;
  // Stays null for the remaining units, which then fall through to formatKeepaValue.
  const decimalText = unit === "count" || unit === "rank" ? formatDecimal(value, 3) : null;
  return decimalText ?? formatKeepaValue(unit, value);
}

/** Returns null if the range has no bounds. */
function formatRange(
  unit: string,
  min: KeepaFinderValue | undefined,
  max: KeepaFinderValue | undefined,
  separator: string,
): string | null {
  // A bound that isn't a number counts as missing.
  const formatBound = (value?: KeepaFinderValue) =>
    typeof value === "number" ? formatFinderValue(unit, value) : null;
  const minText = formatBound(min);
  const maxText = formatBound(max);
  // These checks test the formatted text, not the number, so a bound of 0 still counts as set.
  if (minText && maxText) return `${minText}${separator}${maxText}`;
  if (minText) return `at least ${minText}`;
  return maxText && `up to ${maxText}`;
}

/**
 * The null label makes createChips return no chip.
 */
const AMAZON_LABELS = { no: "Amazon not selling", yes: "Amazon selling", "": null };

function createSimpleChips(
  selection: KeepaFinderSelection,
  { categoryNames = {} }: LabelSources,
): FinderChip[] {
  // These are the names of the selection's keys, not the values stored under them.
  const { priceMin, priceMax, soldMin, topPctMax, fbaMax, amazon, category, brands, weightMaxLb } =
    SIMPLE_FILTER_FIELDS;
  // Returns an empty array without a label, so that the list below can spread each result without
  // checking it.
  const createChips = (keys: string[], label?: string | null) =>
    label ? [{ keys, label, advanced: false }] : [];
  // The typeof check keeps a value of 0, which is a real filter: "At most 0 FBA sellers".
  const createNumberChips = (key: string, formatLabel: (value: number) => string) =>
    createChips([key], typeof selection[key] === "number" ? formatLabel(selection[key]) : null);
  // A value that isn't a filled array gets no chip here. Its key then stays unclaimed, and
  // finderChips describes it as an advanced filter instead.
  function createListChips(
    key: string,
    prefix: string,
    formatItem: (item: string | number) => string = String,
  ) {
    const items = selection[key];
    if (!Array.isArray(items) || items.length === 0) return [];
    return createChips([key], `${prefix}: ${items.map(formatItem).join(", ")}`);
  }
  // Ids can be strings, as in a rootCategory of ["12"], so they are converted before the lookup.
  const getCategoryName = (id: string | number) => categoryNames[Number(id)] ?? `#${id}`;

  const priceText = formatRange("cents", selection[priceMin], selection[priceMax], "–");
  return [
    ...createChips(
      [priceMin, priceMax].filter((key) => key in selection),
      priceText && `Buy Box ${priceText}`,
    ),
    ...createNumberChips(soldMin, (count) => `Bought in past month: ${formatInteger(count)}+`),
    ...createNumberChips(topPctMax, (share) => `Sales rank in the top ${share}% of its category`),
    ...createNumberChips(fbaMax, (count) => `At most ${count} FBA ${pluralize(count, "seller")}`),
    ...createChips([amazon], AMAZON_LABELS[amazonFilterState(selection)]),
    ...createListChips(category, "Category", getCategoryName),
    ...createListChips("rootCategory", "Category", getCategoryName),
    ...createListChips(brands, "Brand"),
    ...createNumberChips(weightMaxLb, (grams) => `Package up to ${formatFinderValue("grams", grams)}`),
  ];
}

/**
 * The filters are those of one field. A range is tried first; otherwise the first value decides.
 * True on a flag needs only the label, while other units get ": yes". Lists are joined with
 * commas.
 */
function formatAdvancedLabel(
  { label, unit }: FieldInfo,
  fieldName: string,
  filters: KeepaFinderSelection,
): string {
  const rangeText = formatRange(unit, filters[`${fieldName}_gte`], filters[`${fieldName}_lte`], " to ");
  if (rangeText) return `${label}: ${rangeText}`;
  const [value] = Object.values(filters);
  if (value === true) return unit === "flag" ? label : `${label}: yes`;
  return `${label}: ${value === false ? "no" : [value].flat().join(", ")}`;
}

/** Simple filters come first, then the others in the order in which they were set. */
export function finderChips(selection: KeepaFinderSelection, labelSources: LabelSources = {}): FinderChip[] {
  // Simple chips have to be built first, because their keys decide which filters are left for the
  // advanced chips.
  const simpleChips = createSimpleChips(selection, labelSources);
  // The Amazon key is listed separately because codes such as [-1, 0] match neither state and give
  // no simple chip. Without it, those raw codes would show up as an advanced filter.
  const handledKeys = [
    ...NON_FILTER_KEYS,
    SIMPLE_FILTER_FIELDS.amazon,
    ...simpleChips.flatMap(({ keys }) => keys),
  ];
  const otherFilters = Object.entries(selection).filter(([key]) => !handledKeys.includes(key));
  // Dropping the suffix puts both bounds of a field in one group, so a _gte of -10 and an _lte of
  // 10 become one chip, "-10% to 10%".
  const advancedChips = Array.from(
    Map.groupBy(otherFilters, ([key]) => key.replace(/_[gl]te$/, "")),
    ([fieldName, filters]) => {
      // The loaded catalog takes precedence over the fallback labels.
      const fieldInfo =
        labelSources.fields?.find(({ name }) => name === fieldName) ??
        FINDER_FALLBACK_LABELS.get(fieldName) ??
        UNKNOWN_FIELD;
      return {
        keys: filters.map(([key]) => key),
        label: formatAdvancedLabel(fieldInfo, fieldName, Object.fromEntries(filters)),
        advanced: true,
      };
    },
  );
  return [...simpleChips, ...advancedChips];
}

/**
 * Holds Keepa's field names rather than the filters' short names, because chips carry field names
 * as keys.
 */
const CORE_KEYS: readonly string[] = CORE_SIMPLE_FILTERS.map((filter) => SIMPLE_FILTER_FIELDS[filter]);

/** How many of the filters are under "More filters". */
export const countMoreFilters = (chips: readonly FinderChip[]) =>
  chips.filter(({ advanced, keys }) => advanced || keys.some((key) => !CORE_KEYS.includes(key))).length;
