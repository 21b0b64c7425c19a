/*
 * Lays out the new-offer page as two columns: panels that edit the shared `flow` on the left, and
 * a summary with the action buttons on the right. It keeps no state of its own; each section gets
 * the same `flow`, so an edit in one panel shows up in the summary on the next render. Once `flow`
 * holds a result or an error, a further panel appears below the others and scrolls into view.
 */
import type { ReactNode } from "react";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Panel } from "#ui/page/panel.tsx";
import { StickyColumn } from "#ui/page/sticky-column.tsx";
import { floatingFootBarRef } from "#ui/page/window-foot.ts";
import { OfferSummary } from "./offer-summary.tsx";
import { OfferAsinSection } from "./sections/asin-section.tsx";
import { ProductTypeSection } from "./sections/product-type-section.tsx";
import { OfferSkuSection } from "./sections/sku-section.tsx";
import { OfferTermsSection } from "./sections/terms-section.tsx";
import type { OfferFlow } from "./use-offer-draft.ts";

interface OfferFormProps {
  flow: OfferFlow;
  /**
   * In a narrow window the summary list is hidden and its heading is left to screen readers, so
   * these buttons are all that the foot bar visibly holds. A falsy value therefore adds `hidden`
   * to the bar, which would otherwise float there empty.
   */
  actions: ReactNode;
  /** Amazon's response, once it has arrived. */
  children: ReactNode;
}

/** Scrolls to Amazon's response, which appears below the form. */
const scrollToPanel = (panel: HTMLElement | null) => panel?.scrollIntoView({ block: "nearest" });

/**
 * `scrollToPanel` is a callback ref defined outside the component, so its identity stays the same
 * between renders and React calls it when the panel mounts, not on each render. An inline function
 * would scroll the page again at every keystroke. React may also pass null on unmount, which the
 * ref's `?.` absorbs.
 */
export function OfferForm({ flow, actions, children }: OfferFormProps) {
  // Repeated in the disclosure's summary so that the choice stays readable while the section is
  // closed, e.g. "Product type: HOME_BED_AND_BATH". An empty string shows the hint about leaving
  // it blank instead.
  const productType = flow.form.product_type;
  return (
    <div className="flex flex-col gap-4 @5xl/main:grid @5xl/main:grid-cols-[minmax(0,45rem)_minmax(18rem,22rem)]">
      <div className="grid content-start gap-4">
        <Panel
          title="Product"
          description="The ASIN you're offering, what's stored about it, and its product type."
        >
          <OfferAsinSection flow={flow} />
          <Disclosure
            summary={`Product type${productType ? `: ${productType}` : " (most offers can leave it blank)"}`}
            className="mt-4 border-rule border-t pt-4"
          >
            <ProductTypeSection flow={flow} />
          </Disclosure>
        </Panel>
        <Panel
          title="Offer"
          description="Condition, price (with the stored Buy Box to compare), who ships it, and prep."
        >
          <OfferTermsSection flow={flow} />
        </Panel>
        <Panel title="SKU" description="Your own SKU, or one made from a SKU format.">
          <OfferSkuSection flow={flow} />
        </Panel>
        {Boolean(flow.result || flow.error) && (
          <div ref={scrollToPanel} className="scroll-mb-(--foot-occupied)">
            <Panel title="Amazon's answer" description="What Amazon answered to what you sent.">
              {children}
            </Panel>
          </div>
        )}
      </div>
      <StickyColumn className="@max-5xl/main:contents">
        {/* In a wide window, this element has no box, so it takes up no space at the bottom. */}
        <div
          ref={floatingFootBarRef}
          className={mergeClasses("sticky z-10 @5xl/main:contents", !actions && "hidden")}
        >
          <aside
            aria-label="Offer summary"
            className="grid gap-3 rounded-panel border border-edge bg-panel p-panel shadow-card @max-5xl/main:grid-cols-[1fr_auto] @max-5xl/main:items-baseline @max-5xl/main:gap-2 @max-5xl/main:border-float-edge @max-5xl/main:bg-raised @max-5xl/main:py-3 @max-5xl/main:shadow-pop"
          >
            <h2 className="font-semibold text-ink text-section @max-5xl/main:sr-only">What you're sending</h2>
            <OfferSummary flow={flow} className="@max-5xl/main:hidden" />
            {actions}
          </aside>
        </div>
      </StickyColumn>
    </div>
  );
}
