import { getReturnQuery } from "#service/areas/integrations/consent.ts";

const CONSENT_MS = 2000;

/**
 * Simulates the consent pages of external services, because the sample service has no real ones. Instead of
 * opening such a page, it follows the link back to the application after a moment. Other URLs open in the
 * real browser.
 */
export const withSampleConsent =
  (open: (address: string) => Promise<void>, returnToApp: (query: string) => void) =>
  async (address: string): Promise<void> => {
    const query = getReturnQuery(address);
    if (!query) return open(address);
    setTimeout(returnToApp, CONSENT_MS, query).unref();
  };
