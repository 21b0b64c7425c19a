/*
 * Explains an empty lead list and links to the page where leads of that plane are made.
 * LEAD_SOURCES holds the wording, link and button style by plane, and the component picks one
 * entry and places it in the shared empty state.
 */
import type { DataPlane } from "#core/api/plane.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { formatResearchLabel, type PlaneSource } from "#ui/product/data-plane.tsx";
import { EmptyState } from "#ui/status/states.tsx";

/** Where the leads of each plane come from. */
export const LEAD_SOURCES = {
  amazon: {
    name: "Product Research",
    href: "/research",
    action: "Research a product",
    variant: "primary",
    text: (
      <>
        A lead is a product you're considering. Look one up in Product Research, enter what you'd pay for it,
        then choose <strong>Save as lead</strong>. It shows up here with its profit, ROI and stage.
      </>
    ),
  },
  keepa: {
    name: "Product Finder",
    href: "/keepa",
    action: "Open Product Finder",
    variant: "keepa",
    text: (
      <>
        Keepa leads come from Keepa data: select products in Product Finder (filters, best sellers, price
        drops) or a storefront and choose <strong>Save to Leads</strong>. They are never analyzed on Amazon.
      </>
    ),
  },
} as const;

export function NoLeadsYet({ plane, source }: { plane: DataPlane; source: PlaneSource }) {
  // The plane chooses the explanation and the link, while source only affects the title. So a
  // title for both planes can stand above the instructions for one. A new plane needs its own
  // entry in LEAD_SOURCES.
  const { href, action, variant, text } = LEAD_SOURCES[plane];
  return (
    <EmptyState
      title={`No ${formatResearchLabel(source)} leads yet`}
      actions={
        <Button asChild variant={variant} size="sm">
          <Link href={href}>{action}</Link>
        </Button>
      }
    >
      {text}
    </EmptyState>
  );
}
