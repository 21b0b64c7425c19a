/*
 * Renders a button that names a tab by its PRODUCT_TABS label and hands the key to onOpen.
 * Switching tabs is up to the caller.
 */
import { ArrowRight } from "lucide-react";
import { Button } from "#ui/controls/button.tsx";
import { PRODUCT_TABS, type ProductTabKey } from "./product-tabs.ts";

export const SeeTabButton = ({
  tab,
  onOpen,
}: {
  tab: ProductTabKey;
  onOpen: (tab: ProductTabKey) => void;
}) => (
  <Button type="button" variant="ghost" size="sm" className="-mr-2.5" onClick={() => onOpen(tab)}>
    See {PRODUCT_TABS.find(({ key }) => key === tab)?.label}
    <ArrowRight aria-hidden="true" />
  </Button>
);
