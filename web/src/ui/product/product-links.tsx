/*
 * Builds links to product pages and offers them as a menu item and a button. The product code and
 * the home marketplace are both normalized first, and `asinProductUrl` returns null for an invalid
 * code, which is the signal to show or open nothing. The components read the marketplace from the
 * cached settings and pass it on with each call.
 */
import { useQuery } from "@tanstack/react-query";
import { ExternalLink } from "lucide-react";
import { sourcingSettingsQuery } from "#core/api/queries.ts";
import { Button, type ButtonVariant } from "../controls/button.tsx";
import { looksLikeAsin } from "../controls/typed-text.ts";
import { openExternalLink } from "../external.ts";
import { ContextMenuItem } from "../overlay/context-menu.tsx";

const US_HOST = "amazon.com";

/** The stores that product links can open. */
export const MARKETPLACE_HOSTS: readonly string[] = [
  US_HOST,
  "amazon.ca",
  "amazon.com.mx",
  "amazon.co.uk",
  "amazon.de",
  "amazon.fr",
  "amazon.it",
  "amazon.es",
  "amazon.co.jp",
  "amazon.com.au",
  "amazon.in",
  "amazon.com.br",
];

/**
 * A missing code becomes an empty string, so callers can pass null or undefined.
 */
const normalizeAsin = (text: string | null | undefined) => (text ?? "").trim().toUpperCase();

export const isValidAsin = (text: string | null | undefined) => looksLikeAsin(normalizeAsin(text));

/** Returns the store's host for a home marketplace, which can be a host or a URL. The default is the US store. */
export function marketplaceHost(homeMarketplace: string | null | undefined): string {
  const host = (homeMarketplace ?? "")
    .trim()
    .toLowerCase()
    .replace(/^https?:\/\//, "")
    .replace(/^www\./, "")
    .replace(/\/.*$/s, "");
  // Only an exact match counts, so another subdomain or a port leads to the US store.
  return MARKETPLACE_HOSTS.includes(host) ? host : US_HOST;
}

export const asinProductUrl = (
  asin: string | null | undefined,
  homeMarketplace?: string | null,
): string | null =>
  isValidAsin(asin) ? `https://www.${marketplaceHost(homeMarketplace)}/dp/${normalizeAsin(asin)}` : null;

/**
 * Does nothing for an invalid code. In the desktop shell the link goes through `openExternalLink`,
 * otherwise it opens in a new tab.
 */
export function openProductPage(asin: string | null | undefined, homeMarketplace?: string | null): void {
  const url = asinProductUrl(asin, homeMarketplace);
  if (!url) return;
  if (globalThis.zanquill?.shell) openExternalLink(url);
  else window.open(url, "_blank", "noopener,noreferrer");
}

/**
 * Returns the store that the user sells on. This is a hook, despite its name. It only fetches the settings if no page
 * has loaded them yet.
 */
export const getHomeMarketplace = (): string | null =>
  useQuery({ ...sourcingSettingsQuery, staleTime: Infinity }).data?.home_marketplace ?? null;

export function OpenOnAmazonMenuItem({ asin }: { asin: string | null | undefined }) {
  // Must stay above the early return, because hooks have to run in the same order on each render.
  const homeMarketplace = getHomeMarketplace();
  if (!isValidAsin(asin)) return null;
  return (
    <ContextMenuItem onSelect={() => openProductPage(asin, homeMarketplace)}>
      <ExternalLink aria-hidden="true" />
      Open on Amazon
    </ContextMenuItem>
  );
}

interface OpenOnAmazonButtonProps {
  asin: string | null | undefined;
  label?: string;
  size?: "sm" | "xs";
  variant?: ButtonVariant;
  iconOnly?: boolean;
}

export function OpenOnAmazonButton({
  asin,
  label = "Open on Amazon",
  size = "sm",
  variant,
  iconOnly,
}: OpenOnAmazonButtonProps) {
  const homeMarketplace = getHomeMarketplace();
  // Serves as the validity check and as the button's tooltip; the click builds the URL again from
  // the same inputs.
  const url = asinProductUrl(asin, homeMarketplace);
  if (!url) return null;
  return (
    <Button
      type="button"
      variant={variant}
      size={iconOnly ? `icon-${size}` : size}
      aria-label={iconOnly ? `${label} (${asin})` : undefined}
      title={url}
      onClick={(event) => {
        // Keeps the click from also triggering a handler on a parent element, such as a clickable
        // row.
        event.stopPropagation();
        openProductPage(asin, homeMarketplace);
      }}
    >
      <ExternalLink aria-hidden="true" />
      {!iconOnly && label}
    </Button>
  );
}
