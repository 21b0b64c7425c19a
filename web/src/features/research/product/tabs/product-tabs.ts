/**
 * Defines the product tabs and resolves URL text to one of them. The array sets the display order
 * and, through "as const", the ProductTabKey type, so adding a tab here also requires content for
 * it wherever a record is keyed by that type.
 */
export const PRODUCT_TABS = [
  { key: "overview", label: "Overview" },
  { key: "profit", label: "Profit breakdown" },
  { key: "offers", label: "Offers" },
  { key: "history", label: "History" },
  { key: "eligibility", label: "Eligibility & risks" },
  { key: "opportunity", label: "Opportunity" },
  { key: "notes", label: "Notes" },
  { key: "assistant", label: "Ask the assistant" },
] as const;

export type ProductTabKey = (typeof PRODUCT_TABS)[number]["key"];

/**
 * Keys must be lowercase, because findTab lowercases the text before the lookup.
 */
const PRODUCT_TAB_ALIASES = new Map<string, ProductTabKey>([
  ["ip-risk", "eligibility"],
  ["risks", "eligibility"],
  ["risk", "eligibility"],
  ["breakdown", "profit"],
  ["ask", "assistant"],
]);

export const productTabId = (tab: ProductTabKey) => `product-tab-${tab}`;
export const productPanelId = (tab: ProductTabKey) => `product-panel-${tab}`;

/**
 * Real keys win over aliases: " Risks " becomes "risks", matches no key and resolves to
 * "eligibility".
 */
function findTab(text: string): ProductTabKey | undefined {
  const name = text.trim().toLowerCase();
  return PRODUCT_TABS.find(({ key }) => key === name)?.key ?? PRODUCT_TAB_ALIASES.get(name);
}

/** Returns the tab that a URL asks for. */
export const resolveProductTab = (parameter: string | null, fragment: string) =>
  findTab(parameter ?? "") ?? findTab(fragment.replace(/^#/, ""));
