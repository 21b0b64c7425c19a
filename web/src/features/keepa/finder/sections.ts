/** Groups the fields of Keepa's catalog into sections for browsing. */
import type { KeepaFinderField, KeepaFinderFields, KeepaFinderSelection } from "#core/api/records/keepa.ts";
import { omitFilters } from "../finder-search.ts";

/**
 * The field groups as the catalog response delivers them, each pairing a group name with its
 * fields.
 */
type FieldGroups = KeepaFinderFields["groups"];

/**
 * Kept apart from the list below because it doubles as the fallback for groups that no section
 * names, and its id decides when the listing keys are counted.
 */
const LISTING_SECTION = {
  id: "listing",
  title: "Listing & brand",
  blurb: "Category, brand, product details, reviews, size and weight, variations, compliance.",
  groups: [
    "Category",
    "Product details",
    "Reviews & content",
    "Size & weight",
    "Variations",
    "Compliance & handling",
    "Other attributes",
  ],
};

/**
 * Group names must match the catalog's exactly, since the lookup compares whole strings. A name
 * that matches nothing here ends up under the listing section.
 */
export const FINDER_SECTIONS = [
  {
    id: "price",
    title: "Price & profit",
    blurb: "Current prices, historical averages, changes, lows, deals and Keepa's FBA fee.",
    groups: [
      "Current values",
      "Historical averages",
      "Price & rank changes",
      "Historical lows",
      "Deals & coupons",
      "Fees",
    ],
  },
  {
    id: "demand",
    title: "Sales rank & demand",
    blurb: "Sales rank, its drops over time, and Amazon's bought-in-past-month figure.",
    groups: ["Sales rank & demand"],
  },
  {
    id: "competition",
    title: "Competition & Buy Box",
    blurb: "Who holds the Buy Box, offer counts by channel, stock and availability.",
    groups: ["Buy Box", "Offers & competition", "Stock & availability"],
  },
  LISTING_SECTION,
  {
    id: "dates",
    title: "Dates",
    blurb: "When it was listed, tracked, updated or released.",
    groups: ["Dates"],
  },
];

/**
 * Never returns undefined: a group the catalog adds later still shows up, under the listing
 * section, without a change here.
 */
export const sectionOfGroup = (group: string) =>
  FINDER_SECTIONS.find(({ groups }) => groups.includes(group)) ?? LISTING_SECTION;

/** Returns the groups of one section, or of all sections, with only the fields that match the search. */
export function filterFieldGroups(groups: FieldGroups, section: string | null, search = ""): FieldGroups {
  // Both sides are lowercased, so " Brand " finds a field labelled "Brand".
  const text = search.trim().toLowerCase();
  // "Sorting & paging" has to be dropped by name, or the fallback would put it in the listing
  // section. Groups left without a matching field disappear at the end, so callers never get an
  // empty group.
  return groups
    .filter(
      ({ group }) =>
        group !== "Sorting & paging" && (section === null || sectionOfGroup(group).id === section),
    )
    .map(({ group, fields }) => ({
      group,
      fields: fields.filter(({ label, name }) => `${label} ${name}`.toLowerCase().includes(text)),
    }))
    .filter(({ fields }) => fields.length > 0);
}

/**
 * Counts fields, not keys: a field with both its `_gte` and `_lte` bound set adds 1, not 2.
 */
export const countSetFields = (selection: KeepaFinderSelection, fields: readonly KeepaFinderField[]) =>
  fields.filter(({ name }) => name in selection || `${name}_gte` in selection || `${name}_lte` in selection)
    .length;

/** Filters with their own controls in the listing section. They work without the catalog. */
const LISTING_KEYS = ["categories_include", "brand", "packageWeight_lte", "rootCategory"];

/**
 * With an empty catalog, the listing section still counts its own keys, while the other sections
 * give 0.
 */
export function countFiltersInSection(
  selection: KeepaFinderSelection,
  groups: FieldGroups,
  section: string,
): number {
  const listingKeys = section === LISTING_SECTION.id ? LISTING_KEYS.filter((key) => key in selection) : [];
  // The catalog may list these too, so don't count them twice.
  const fields = filterFieldGroups(groups, section).flatMap(({ fields }) => fields);
  // If only `brand` is set and the catalog lists it too, this gives 1 + 0 instead of 1 + 1.
  return listingKeys.length + countSetFields(omitFilters(selection, listingKeys), fields);
}
