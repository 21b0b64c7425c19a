import { returnQueryOf } from "#service/areas/integrations/consent.ts";

const CONSENT_MS = 2000;

/**
 * Plays the browser for the sample service's consent pages, which don't exist: a moment after one is opened, its deep
 * link comes back. Every other address goes to the real browser.
 */
export const withSampleConsent =
  (open: (address: string) => Promise<void>, comeBack: (query: string) => void) =>
  async (address: string): Promise<void> => {
    const query = returnQueryOf(address);
    if (!query) return open(address);
    setTimeout(comeBack, CONSENT_MS, query).unref();
  };
