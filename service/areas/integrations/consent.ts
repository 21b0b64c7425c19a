/** The host only opens HTTPS URLs, so the sample service can't show a consent page. This URL takes its place. */
const CONSENT_ORIGIN = "https://consent.zanquill.example";

export const buildConsentUrl = (provider: string, code: string) =>
  `${CONSENT_ORIGIN}/?${new URLSearchParams({ link: code, provider })}`;

/**
 * Returns the query string of a consent URL, which the application needs to finish the authorization. Returns undefined
 * for any other URL.
 */
export function getReturnQuery(address: string): string | undefined {
  const url = URL.parse(address);
  return url?.origin === CONSENT_ORIGIN ? url.search : undefined;
}
