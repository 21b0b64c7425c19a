import { hash } from "../kernel/random.ts";
import { CATEGORIES, type Category, type ProductKind } from "./catalogue.ts";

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
export interface CategorizedKind {
  category: Category;
  subcategory: string;
  kind: ProductKind;
  getLeaf(variant: string): CategoryNode;
}

/** The path from the top-level category down to this node. */
export const getCategoryPath = (node: CategoryNode): CategoryNode[] =>
  node.parent ? [...getCategoryPath(node.parent), node] : [node];

/** Some categories have no known size, so the sample data needs one too. */
const CATEGORY_WITHOUT_SIZE = "Candles";

function addChild(parent: CategoryNode, name: string, siblingCount: number): CategoryNode {
  const nameHash = hash(`${parent.id} ${name}`);
  const share = (0.2 + (nameHash % 60) / 100) / siblingCount;
  const size =
    parent.size === null || name === CATEGORY_WITHOUT_SIZE ? null : Math.round(parent.size * share);
  const node = { id: 20_000_000_000 + nameHash, name, parent, children: [], size };
  parent.children.push(node);
  return node;
}

const createTopNode = ({ id, name, size }: Category): CategoryNode => ({
  id,
  name,
  parent: null,
  children: [],
  size,
});

export const TOP_CATEGORIES: readonly CategoryNode[] = CATEGORIES.map(createTopNode);

/**
 * Adds all lower categories to the tree. A subcategory with several kinds has a child for each kind. A kind with more
 * than 10 variants has a child for each variant.
 */
function categorizeKinds(): CategorizedKind[] {
  const categorizedKinds: CategorizedKind[] = [];
  for (const [i, category] of CATEGORIES.entries()) {
    const kindsBySubcategory = Map.groupBy(category.kinds, ({ subcategory }) => subcategory);
    for (const [subcategory, kinds] of kindsBySubcategory) {
      const subcategoryNode = addChild(TOP_CATEGORIES[i]!, subcategory, kindsBySubcategory.size);
      for (const kind of kinds) {
        const kindNode =
          kinds.length > 1 ? addChild(subcategoryNode, pluralize(kind.name), kinds.length) : subcategoryNode;
        categorizedKinds.push({ category, subcategory, kind, getLeaf: addVariants(kindNode, kind) });
      }
    }
  }
  return categorizedKinds;
}

const pluralize = (name: string) => name.replace(/(?<!s|Coffee|Honey)$/, "s");

/** Returns a function that finds the category of a variant. */
function addVariants(kindNode: CategoryNode, { variants }: ProductKind): CategorizedKind["getLeaf"] {
  if (variants.length <= 10) return () => kindNode;
  const leaves = new Map(variants.map((variant) => [variant, addChild(kindNode, variant, variants.length)]));
  return (variant) => leaves.get(variant) ?? kindNode;
}

export const CATEGORIZED_KINDS: readonly CategorizedKind[] = categorizeKinds();

const listSubtree = (node: CategoryNode): CategoryNode[] => [node, ...node.children.flatMap(listSubtree)];

export const CATEGORY_NODES: ReadonlyMap<number, CategoryNode> = new Map(
  TOP_CATEGORIES.flatMap(listSubtree).map((node) => [node.id, node]),
);
