import { z } from "zod";
import type {
  KeepaCategory,
  KeepaCategoryLevel,
  KeepaCategoryMatch,
  KeepaRowList,
} from "#core/api/records/keepa.ts";
import { DAY } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { offsetQuery, pageSize, searched, sorted } from "#service/kernel/lists.ts";
import { found } from "#service/kernel/refusal.ts";
import { type Context, get } from "#service/kernel/route.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { CATEGORY_NODES, pathOf } from "#service/world/categories.ts";
import type { CategoryNode } from "#service/world/world.ts";
import { KEEPA_READ, rowsRead } from "./reads.ts";
import { markedRows } from "./rows.ts";
import { MAX_BULK_ASINS } from "./tokens.ts";

const MOST_MATCHES = 40;
const CATEGORIES_PER_TOKEN = 10;

const categoryOf = ({ world }: Context, id: number) =>
  found(world.category(id), `Keepa has no category ${id}.`);

export const categoryTerm = z.string().trim().min(2).max(100);

/** Finds categories by name, largest first. This costs Keepa tokens. */
export function searchCategories(member: Context, term: string): { categories: KeepaCategoryMatch[] } {
  spendTokens(member, false, {
    kind: "category_search",
    keys: [term.toLowerCase()],
    purpose: "category_search",
    cacheMs: 7 * DAY,
  });
  const matches = searched([...CATEGORY_NODES.values()], term, ({ name }) => [name]);
  return {
    categories: sorted(matches, ({ size }) => size, "desc")
      .slice(0, MOST_MATCHES)
      .map(({ id, name, size }) => ({ id, name, products: size })),
  };
}

const keepaCategory = ({ id, name, children, size }: CategoryNode): KeepaCategory => ({
  id,
  name,
  is_leaf: children.length === 0,
  child_count: children.length,
  product_count: size,
});

function level(member: Context): KeepaCategoryLevel {
  const { parent, offset, limit } = member.query(
    offsetQuery.extend({ parent: z.coerce.number().int().default(0) }),
  );
  const node = parent === 0 ? null : categoryOf(member, parent);
  const children = sorted(node?.children ?? member.world.categories, ({ name }) => name);
  const listed = children.slice(offset, offset + limit);
  spendTokens(member, false, {
    kind: "category_search",
    keys: [`level ${parent} from ${offset}`],
    tokens: Math.max(1, Math.ceil(listed.length / CATEGORIES_PER_TOKEN)),
    purpose: "category_tree",
    cacheMs: 7 * DAY,
  });
  return {
    node: node && keepaCategory(node),
    path: node ? pathOf(node).map(({ id, name }) => ({ id, name })) : [],
    children: listed.map(keepaCategory),
    total_children: children.length,
    offset,
    has_more: offset + limit < children.length,
  };
}

function bestSellers(member: Context): KeepaRowList {
  const { world } = member;
  const { category, limit, confirm } = member.query(
    z.object({ category: z.coerce.number().int(), limit: pageSize(MAX_BULK_ASINS, 50), confirm: flag }),
  );
  const best = sorted(
    world.productsIn(categoryOf(member, category)),
    (product) => world.market(product).rank,
  ).slice(0, limit);
  const purpose = "best_sellers";
  const meta = spendTokens(
    member,
    confirm,
    { kind: "best_sellers", keys: [String(category)], purpose },
    rowsRead(best, purpose),
  );
  return { rows: markedRows(member, best), meta };
}

export const categoryRoutes = [
  get("/keepa/categories/search", KEEPA_READ, (member) =>
    searchCategories(member, member.query(z.object({ term: categoryTerm })).term),
  ),
  get("/keepa/categories/tree", KEEPA_READ, level),
  get("/keepa/best-sellers", KEEPA_READ, bestSellers),
];
