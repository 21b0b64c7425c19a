/** Groups the fields of Keepa's catalog into sections for browsing. */
import type { KeepaFinderField, KeepaFinderFields, KeepaFinderSelection } from "#core/api/records/keepa.ts";
import { withoutKeys } from "../finder-search.ts";

type Groups = KeepaFinderFields["groups"];

const LISTING = {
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
  LISTING,
  {
    id: "dates",
    title: "Dates",
    blurb: "When it was listed, tracked, updated or released.",
    groups: ["Dates"],
  },
];

export const sectionOfGroup = (group: string) =>
  FINDER_SECTIONS.find(({ groups }) => groups.includes(group)) ?? LISTING;

/** Returns the groups of one section, or of all sections, with only the fields that match the search. */
export function filterFieldGroups(groups: Groups, section: string | null, search = ""): Groups {
  const text = search.trim().toLowerCase();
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

export const countSetFields = (sel: KeepaFinderSelection, fields: readonly KeepaFinderField[]) =>
  fields.filter(({ name }) => name in sel || `${name}_gte` in sel || `${name}_lte` in sel).length;

/** Filters with their own controls in the listing section. They work without the catalog. */
const LISTING_KEYS = ["categories_include", "brand", "packageWeight_lte", "rootCategory"];

export function countSetInSection(sel: KeepaFinderSelection, groups: Groups, section: string): number {
  const own = section === LISTING.id ? LISTING_KEYS.filter((key) => key in sel) : [];
  // The catalog may list these too, so don't count them twice.
  const fields = filterFieldGroups(groups, section).flatMap(({ fields }) => fields);
  return own.length + countSetFields(withoutKeys(sel, own), fields);
}
