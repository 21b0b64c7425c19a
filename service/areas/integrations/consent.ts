/** The host only opens HTTPS URLs, so the sample service can't show a consent page. This URL takes its place. */
const CONSENT_ORIGIN = "https://consent.zanquill.example";

export const consentAddress = (provider: string, code: string) =>
  `${CONSENT_ORIGIN}/?${new URLSearchParams({ link: code, provider })}`;

/** Returns the query that leads back from the consent URL, or undefined for any other URL. */
export function returnQueryOf(address: string): string | undefined {
  const url = URL.parse(address);
  return url?.origin === CONSENT_ORIGIN ? url.search : undefined;
}
