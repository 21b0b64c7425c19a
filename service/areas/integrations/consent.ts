/** The host opens https alone, so no page of this service can ask for consent. This address stands for one. */
const CONSENT_ORIGIN = "https://consent.zanquill.example";

export const consentAddress = (provider: string, code: string) =>
  `${CONSENT_ORIGIN}/?${new URLSearchParams({ link: code, provider })}`;

/** The query with which the consent given at this address comes back; nothing for any other address. */
export function returnQueryOf(address: string): string | undefined {
  const url = URL.parse(address);
  return url?.origin === CONSENT_ORIGIN ? url.search : undefined;
}
