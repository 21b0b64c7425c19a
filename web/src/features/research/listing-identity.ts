/*
 * Turns a catalog record into the short label and value pairs that tell one listing from another.
 * `getListingIdentity` writes the candidates in display order, with an empty value where a fact is
 * missing, and filters those out at the end. The sales rank and package size come from two
 * helpers.
 */
import type { CatalogItem, ProductCatalog } from "#core/api/records/research.ts";
import { capitalize, formatInteger, joinWithDots } from "#shared/format.ts";

/** Returns the rank in the main category, or else the first rank. */
export const findMainRank = ({ sales_ranks: ranks }: Pick<CatalogItem, "sales_ranks">) =>
  ranks?.find(({ is_root }) => is_root) ?? ranks?.[0];

/** Returns what distinguishes a listing from similar ones, as labels and values. */
export function getListingIdentity(
  catalog: ProductCatalog,
  { withRank }: { withRank: boolean },
): [string, string][] {
  const { asin, parent_asin: parentAsin, package_quantity: packSize } = catalog;
  const rank = withRank ? findMainRank(catalog) : undefined;
  // Brand and pack size fall back to "Unknown" and so are always listed; the other entries drop
  // out when empty. A parent equal to the ASIN itself says nothing new and becomes null.
  const entries: [string, string | null | undefined][] = [
    ["Brand", catalog.brand || "Unknown"],
    ["Category", catalog.category],
    ["ASIN", asin],
    ...(catalog.identifiers ?? []).map(({ id_type, value }): [string, string] => [id_type, value]),
    ["Parent", parentAsin === asin ? null : parentAsin],
    ["Pack", packSize ? `${packSize}-pack` : "Unknown"],
    ...Object.entries(catalog.variation_attributes ?? {}).map(([name, value]): [string, string] => [
      capitalize(name),
      value,
    ]),
    ["Package", formatPackage(catalog.dimensions)],
    ["Sales rank", rank && `#${formatInteger(rank.rank)} in ${rank.category}`],
  ];
  return entries.filter((entry): entry is [string, string] => Boolean(entry[1]));
}

function formatPackage(dimensions: ProductCatalog["dimensions"]): string | null {
  if (!dimensions) return null;
  const { length_in, width_in, height_in, weight_lb } = dimensions;
  // The outer `Number` drops trailing zeros after rounding: 10.04 becomes "10.0" and then 10. A
  // missing side gives 0 or NaN here, which is never shown because `size` needs all three.
  const sides = [length_in, width_in, height_in].map((side) => Number(Number(side).toFixed(1)));
  const size = length_in && width_in && height_in ? `${sides.join("×")} in` : null;
  // Weight is independent of size, so either can appear alone. For example, 1.50 is shown as "1.5
  // lb".
  const weight = weight_lb ? `${Number(Number(weight_lb).toFixed(2))} lb` : null;
  return joinWithDots(size, weight);
}
