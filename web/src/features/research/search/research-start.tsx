/*
 * Fills the research page while there is no search, with the products opened on this device and
 * links to other tools. The list comes from the store in `recent-products.ts`, so opening or
 * clearing products updates it without any state here. Each entry leads back to its product page
 * through the same link helper as the search results.
 */
import { ArrowRight } from "lucide-react";
import { KeyCombo } from "#frame/keyboard/key-combo.tsx";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Age } from "#ui/display/relative-time.tsx";
import { Section } from "#ui/page/section.tsx";
import { useRecentProducts } from "../recent-products.ts";
import { getProductLink, getProductName } from "./catalog-item.ts";

/** Shown before the first search. */
export const ResearchStart = () => (
  <>
    <RecentProducts />
    <Section title="Other ways to research">
      <nav aria-label="Other ways to research" className="flex flex-wrap gap-2">
        {RESEARCH_LINKS.map(([label, href]) => (
          <Button key={href} asChild size="sm">
            <Link href={href}>
              {label}
              <ArrowRight aria-hidden="true" className="size-3.5 text-ink-3" />
            </Link>
          </Button>
        ))}
      </nav>
      <p className="mt-3 text-ink-3 text-label">
        Tip: press <KeyCombo combo="mod+K" /> to look up a product from any page.
      </p>
    </Section>
  </>
);

/**
 * Declared after `ResearchStart`, which is fine because the list is only read when the component
 * renders, after the module has loaded.
 */
const RESEARCH_LINKS = [
  ["Compare products", "/research/compare"],
  ["Find products in Product Finder", "/keepa"],
  ["Profit Calculator", "/calculator"],
] as const;

function RecentProducts() {
  // Recording a product first drops its earlier entry, so the ASIN can serve as the key of a row.
  // `clear` removes the stored text, and the empty message then replaces the list and the button.
  const [products, clear] = useRecentProducts();
  return (
    <Section
      title="Recent products"
      description="Products you opened here, newest first, on this device only."
      actions={
        products.length > 0 && (
          <Button type="button" variant="ghost" size="sm" onClick={clear}>
            Clear
          </Button>
        )
      }
    >
      {products.length === 0 ? (
        <p className="text-copy text-ink-2">
          No products opened yet. Open one and it is listed here for next time.
        </p>
      ) : (
        <ul className="border-rule border-t">
          {products.map((product) => (
            <li key={product.asin} className="border-rule border-b">
              <Link
                href={getProductLink(product.asin)}
                className="-mx-2 flex items-center gap-4 rounded-ctl px-2 py-2 transition-colors hover:bg-hover"
              >
                <span className="min-w-0 flex-1">
                  <span className="block truncate font-medium text-copy text-ink">
                    {getProductName(product)}
                  </span>
                  <span className="block truncate text-ink-3 text-label">
                    {product.asin}
                    {product.brand && ` · ${product.brand}`}
                  </span>
                </span>
                <span className="shrink-0 text-ink-3 text-label max-sm:hidden">
                  <Age timestamp={toIsoString(product.at)} />
                </span>
              </Link>
            </li>
          ))}
        </ul>
      )}
    </Section>
  );
}

/** Returns null if the number isn't a valid time. */
function toIsoString(timestamp: number): string | null {
  // `at` comes from local storage, where it is only checked to be a number. A value such as 1e20
  // passes that check but lies outside the range of `Date`.
  const date = new Date(timestamp);
  // Tests the time first, because `toISOString` throws a RangeError for an invalid date, which
  // would break the whole list over one entry. A valid 5 gives "1970-01-01T00:00:00.005Z".
  return Number.isNaN(date.getTime()) ? null : date.toISOString();
}
