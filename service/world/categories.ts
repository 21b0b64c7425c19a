import { hash } from "../kernel/random.ts";
import { CATEGORIES, type Category, type Kind } from "./catalogue.ts";

/** A node of the category tree. A top-level node has the ID of its `Category`. */
export interface CategoryNode {
  id: number;
  name: string;
  parent: CategoryNode | null;
  children: CategoryNode[];
  /** How many products the marketplace ranks here. The world only contains some of them. Null if unknown. */
  size: number | null;
}

/** Where products of one kind belong in the category tree. */
export interface Shelf {
  category: Category;
  subcategory: string;
  kind: Kind;
  leafOf(variant: string): CategoryNode;
}

/** The path from the top-level category down to this node. */
export const pathOf = (node: CategoryNode): CategoryNode[] =>
  node.parent ? [...pathOf(node.parent), node] : [node];

function branch(parent: CategoryNode, name: string, siblings: number): CategoryNode {
  const luck = hash(`${parent.id} ${name}`);
  const share = (0.2 + (luck % 60) / 100) / siblings;
  const size = parent.size === null || name === "Candles" ? null : Math.round(parent.size * share);
  const node = { id: 20_000_000_000 + luck, name, parent, children: [], size };
  parent.children.push(node);
  return node;
}

const topOf = ({ id, name, size }: Category): CategoryNode => ({
  id,
  name,
  parent: null,
  children: [],
  size,
});

export const TOP_CATEGORIES: readonly CategoryNode[] = CATEGORIES.map(topOf);

/**
 * A subcategory with several kinds has a child for each kind. A kind with more than 10 variants has a child for each
 * variant.
 */
export const SHELVES: readonly Shelf[] = CATEGORIES.flatMap((category, i) =>
  [...Map.groupBy(category.kinds, ({ subcategory }) => subcategory)].flatMap(
    ([subcategory, kinds], _, all) => {
      const middle = branch(TOP_CATEGORIES[i]!, subcategory, all.length);
      return kinds.map((kind): Shelf => {
        const own =
          kinds.length > 1
            ? branch(middle, kind.name.replace(/(?<!s|Coffee|Honey)$/, "s"), kinds.length)
            : middle;
        const variants = kind.variants.length > 10 ? kind.variants : [];
        const leaves = new Map(variants.map((variant) => [variant, branch(own, variant, variants.length)]));
        return { category, subcategory, kind, leafOf: (variant) => leaves.get(variant) ?? own };
      });
    },
  ),
);

const below = (node: CategoryNode): CategoryNode[] => [node, ...node.children.flatMap(below)];

export const CATEGORY_NODES: ReadonlyMap<number, CategoryNode> = new Map(
  TOP_CATEGORIES.flatMap(below).map((node) => [node.id, node]),
);
