/** Generates a listing's text and its search terms from the product. */
import { createRandom } from "#service/kernel/random.ts";
import { CATEGORIZED_KINDS } from "#service/world/categories.ts";
import type { Product } from "#service/world/world.ts";

/**
 * Returns the product's name without the brand and the size. For example, "Insulated Water Bottle" for "Northpeak
 * Insulated Water Bottle, 32 oz".
 */
const getShortName = ({ title, brand }: Product) => title.slice(brand.length + 1).split(",")[0]!;

/** Returns what the product is, such as "Water Bottle". */
export const getKind = (product: Product) =>
  CATEGORIZED_KINDS.find(
    ({ subcategory, kind }) => subcategory === product.subcategory && product.title.includes(kind.name),
  )!.kind.name;

/** Returns the search terms for a product, from the broadest to the narrowest. */
export function getSearchTerms(product: Product): string[] {
  const kind = getKind(product);
  return [kind, getShortName(product), `${product.brand} ${kind}`, `${kind} ${product.size}`].map((term) =>
    term.toLowerCase(),
  );
}

export function createListingText(product: Product) {
  const { title, brand, size, color, weight, dimensions, subcategory } = product;
  const rng = createRandom(`${product.asin} listing`);
  const name = getShortName(product).toLowerCase();
  const kind = getKind(product).toLowerCase();
  const bullets = [
    `${rng.pick(["Made for every day", "Premium quality", "A customer favorite"])}: the ${name} from ${brand}, checked before it leaves the factory.`,
    `The right size: ${size}${color ? `, in ${color.toLowerCase()}` : ""}, so you know exactly what you get.`,
    `Easy to store: the box measures ${dimensions.join(" x ")} inches and weighs ${weight} lb.`,
    `${rng.pick(["A thoughtful gift", "Ready to give", "For home and travel"])}: this ${kind} comes in recyclable packaging.`,
    `Buy with confidence: ${brand} answers within a day and offers ${rng.pick(["a 30-day refund", "a free replacement"])}.`,
  ];
  return {
    title,
    bullets: bullets.slice(0, rng.pick([5, 5, 5, 4, 3])),
    description: rng.chance(0.85)
      ? `${brand} has been a name in ${subcategory.toLowerCase()} for years. Our ${name} (${size}) is good value for the whole family.`
      : "",
  };
}
