import { returnQueryOf } from "#service/areas/integrations/consent.ts";

const CONSENT_MS = 2000;

/**
 * Simulates giving consent to external services, because the sample service has no real consent pages.
 * Instead of opening one, it follows the link back to the application after a moment. Other URLs open in the
 * real browser.
 */
export const withSampleConsent =
  (open: (address: string) => Promise<void>, comeBack: (query: string) => void) =>
  async (address: string): Promise<void> => {
    const query = returnQueryOf(address);
    if (!query) return open(address);
    setTimeout(comeBack, CONSENT_MS, query).unref();
  };
