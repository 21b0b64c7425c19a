/*
 * Draws one list item for a product, with its image, name and detail at the start and whatever the
 * caller passes as children at the end.
 */
import type { ReactNode } from "react";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { ProductLine } from "../../parts/product-line.tsx";

export const SALES_LIST_STYLE = "divide-y divide-rule text-copy";

const LAYOUT_OPTIONS = byLayout({ hasImages: true }, { hasImages: false });

interface SalesRowProps {
  testId: string;
  image: string | null;
  name: string;
  detail: ReactNode;
  /** Shown at the end of the row. */
  children: ReactNode;
}

/**
 * Sleek passes null for a product without an image, while Aura passes undefined for every product,
 * so ProductLine receives two different values.
 */
export const SalesRow = ({ testId, image, name, detail, children }: SalesRowProps) => (
  <li data-testid={testId} className="flex items-center gap-4 py-2">
    <ProductLine image={LAYOUT_OPTIONS.hasImages ? (image ?? null) : undefined} name={name}>
      <div className="text-ink-3 text-meta">{detail}</div>
    </ProductLine>
    <div className="grid shrink-0 justify-items-end">{children}</div>
  </li>
);
