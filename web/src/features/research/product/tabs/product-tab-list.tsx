import type { ReactNode } from "react";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { PRODUCT_TABS, type ProductTabKey, productPanelId, productTabId } from "./product-tabs.ts";
import type { ProductTabsState } from "./use-product-tabs.ts";

export const ProductTabList = ({
  tabs: { tab, openProductTab },
  contentByTab,
}: {
  tabs: ProductTabsState;
  contentByTab: Record<ProductTabKey, ReactNode>;
}) => (
  <Tabs
    mode="tabs"
    value={tab}
    onValueChange={(key) => openProductTab(key as ProductTabKey)}
    // Keep the tabs at least as tall as the window. Otherwise, opening a short tab would scroll the page and move the
    // tabs away from the pointer.
    className="min-h-[calc(100dvh-var(--app-header-h)-2rem)]"
  >
    <TabsList sticky aria-label="Product details">
      {PRODUCT_TABS.map(({ key, label }) => (
        <TabsTrigger key={key} value={key} id={productTabId(key)} aria-controls={productPanelId(key)}>
          {label}
        </TabsTrigger>
      ))}
    </TabsList>
    {PRODUCT_TABS.map(({ key }) => (
      <TabsContent
        key={key}
        value={key}
        id={productPanelId(key)}
        aria-labelledby={productTabId(key)}
        className="scroll-mt-[calc(var(--app-header-h)+3.75rem)]"
      >
        {contentByTab[key]}
      </TabsContent>
    ))}
  </Tabs>
);
