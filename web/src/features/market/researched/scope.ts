/*
 * Converts the scope between its forms: URL parameters, a display name, a link and an item to
 * save.
 */
import type { SubcategoryQuery } from "#core/api/records/market.ts";

/** A level of the researched categories, with an optional brand filter. */
export type Scope = Required<SubcategoryQuery>;

/**
 * An empty parameter, as in `?brand=`, counts as no filter.
 */
export const parseScope = (query: Pick<URLSearchParams, "get">): Scope => ({
  category: query.get("category") || null,
  subcategory: query.get("subcategory") || null,
  brand: query.get("brand") || null,
});

/**
 * The deepest level gives the name. A brand filter doesn't change it.
 */
export const getScopeName = ({ category, subcategory }: Scope) => subcategory ?? category ?? "All categories";

export function researchedCategoriesLink(
  path: string,
  { category, subcategory, brand }: SubcategoryQuery,
): string {
  // Without any parameters, the link would open Amazon's category tree instead.
  if (!category && !brand) return `${path}?view=researched`;
  const parameters = new URLSearchParams();
  // Skips missing levels, and sets the others in this fixed order.
  for (const [name, value] of Object.entries({ category, subcategory, brand }))
    if (value) parameters.set(name, value);
  return `${path}?${parameters}`;
}

export function toSavedCategory(category: string, subcategory: string | null) {
  // Includes the category, so that subcategories of the same name in two categories get different
  // keys, such as "Kitchen › Storage" and "Office › Storage".
  const name = subcategory ? `${category} › ${subcategory}` : category;
  return {
    entity_type: "category",
    entity_key: name,
    label: name,
    data: { category, subcategory },
    shared: false,
  } as const;
}
