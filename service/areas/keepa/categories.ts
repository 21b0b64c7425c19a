/*
 * Answers category searches, pages through the category tree and lists a category's best sellers.
 * Each request spends tokens before it returns its rows. The tree and the best sellers first look
 * up the category and cut the list to one page, because the spending depends on what will be
 * listed. Only the best sellers accept a confirmation from the caller; the other two pass
 * `isConfirmed: false`.
 */
import { z } from "zod";
import type {
  KeepaCategory,
  KeepaCategoryLevel,
  KeepaCategoryMatch,
  KeepaRowList,
} from "#core/api/records/keepa.ts";
import { DAY } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { createPageSizeSchema, offsetQuery, searchItems, sortBy } from "#service/kernel/lists.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { type Context, get } from "#service/kernel/route.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { CATEGORY_NODES, getCategoryPath } from "#service/world/categories.ts";
import type { CategoryNode } from "#service/world/world.ts";
import { createRowsRead, KEEPA_ACCESS } from "./reads.ts";
import { getRowsWithIpRisk } from "./rows.ts";
import { MAX_BULK_ASINS } from "./tokens.ts";

const MAX_MATCHES = 40;
const CATEGORIES_PER_TOKEN = 10;

const requireCategory = ({ world }: Context, id: number) =>
  requireFound(world.findCategory(id), `Keepa has no category ${id}.`);

export const categoryTermSchema = z.string().trim().min(2).max(100);

/** Finds categories by name, largest first. This costs Keepa tokens. */
export function searchCategories(context: Context, term: string): { categories: KeepaCategoryMatch[] } {
  // The key is in lower case, so "Toys" and "toys" count as the same read.
  spendTokens(context, {
    isConfirmed: false,
    reads: [
      {
        kind: "category_search",
        keys: [term.toLowerCase()],
        purpose: "category_search",
        cacheMs: 7 * DAY,
      },
    ],
  });
  // The matches are sorted by size before they are cut to 40, so the smallest categories are the
  // ones left out.
  const matches = searchItems([...CATEGORY_NODES.values()], term, ({ name }) => [name]);
  return {
    categories: sortBy(matches, ({ size }) => size, "desc")
      .slice(0, MAX_MATCHES)
      .map(({ id, name, size }) => ({ id, name, products: size })),
  };
}

const toKeepaCategory = ({ id, name, children, size }: CategoryNode): KeepaCategory => ({
  id,
  name,
  is_leaf: children.length === 0,
  child_count: children.length,
  product_count: size,
});

function getCategoryLevel(context: Context): KeepaCategoryLevel {
  const { parent, offset, limit } = context.parseQuery(
    offsetQuery.extend({ parent: z.coerce.number().int().default(0) }),
  );
  // Parent 0 stands for the top level. It has no node of its own, so the children come from the
  // world's root categories and the path stays empty.
  const node = parent === 0 ? null : requireCategory(context, parent);
  const children = sortBy(node?.children ?? context.world.categories, ({ name }) => name);
  // This page must be cut before tokens are spent, because its length sets the price. For example,
  // 25 listed categories cost ceil(25 / 10) = 3 tokens, and an empty page still costs 1.
  const listedCategories = children.slice(offset, offset + limit);
  spendTokens(context, {
    isConfirmed: false,
    reads: [
      {
        kind: "category_search",
        keys: [`level ${parent} from ${offset}`],
        tokens: Math.max(1, Math.ceil(listedCategories.length / CATEGORIES_PER_TOKEN)),
        purpose: "category_tree",
        cacheMs: 7 * DAY,
      },
    ],
  });
  // With 45 children, offset 20 and limit 20, `has_more` is true because 40 < 45. At offset 40 it
  // is false.
  return {
    node: node && toKeepaCategory(node),
    path: node ? getCategoryPath(node).map(({ id, name }) => ({ id, name })) : [],
    children: listedCategories.map(toKeepaCategory),
    total_children: children.length,
    offset,
    has_more: offset + limit < children.length,
  };
}

function getBestSellers(context: Context): KeepaRowList {
  const { world } = context;
  const { category, limit, confirm } = context.parseQuery(
    z.object({
      category: z.coerce.number().int(),
      limit: createPageSizeSchema(MAX_BULK_ASINS, 50),
      confirm: flag,
    }),
  );
  // Sorting needs the rank of every product in the category, so the limit is applied afterwards.
  const products = sortBy(
    world.getCategoryProducts(requireCategory(context, category)),
    (product) => world.getMarket(product).rank,
  ).slice(0, limit);
  const purpose = "best_sellers";
  // Two reads are paid for together: the list itself, keyed by category, and the rows of the
  // products that are left after the limit.
  const meta = spendTokens(context, {
    isConfirmed: confirm,
    reads: [{ kind: "best_sellers", keys: [String(category)], purpose }, createRowsRead(products, purpose)],
  });
  return { rows: getRowsWithIpRisk(context, products), meta };
}

export const categoryRoutes = [
  get("/keepa/categories/search", KEEPA_ACCESS, (member) =>
    searchCategories(member, member.parseQuery(z.object({ term: categoryTermSchema })).term),
  ),
  get("/keepa/categories/tree", KEEPA_ACCESS, getCategoryLevel),
  get("/keepa/best-sellers", KEEPA_ACCESS, getBestSellers),
];
