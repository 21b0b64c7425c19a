import { toast } from "sonner";
import { endpoints } from "#core/api/endpoints.ts";
import { openExternalLink } from "#ui/external.ts";
import { useWrite } from "#ui/hooks/use-write.ts";

/** Returns the normalized URL, or null if it doesn't use HTTPS. The host only opens HTTPS URLs. */
function webUrlOrNull(address: unknown): string | null {
  const url = typeof address === "string" ? URL.parse(address) : null;
  return url?.protocol === "https:" ? url.href : null;
}

/** Opens an integration's authorization page in the browser. A deep link then leads back to the application. */
export const useConnectIntegration = ({
  errorMessage,
  invalidLinkMessage = "The authorization link from the server was not a valid URL.",
}: {
  errorMessage?: string;
  invalidLinkMessage?: string;
} = {}) =>
  useWrite({
    send: endpoints.connectIntegration,
    errorMessage,
    onSuccess({ authorize_url }) {
      const link = webUrlOrNull(authorize_url);
      if (link) openExternalLink(link);
      else toast.error(invalidLinkMessage);
    },
  });
