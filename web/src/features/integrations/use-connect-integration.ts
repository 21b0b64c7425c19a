import { toast } from "sonner";
import { endpoints } from "#core/api/endpoints.ts";
import { openExternalLink } from "#ui/external.ts";
import { useWrite } from "#ui/hooks/use-write.ts";

/** The normal form of an address that the host opens, which a plain `http` one isn't. */
function webUrlOrNull(address: unknown): string | null {
  const url = typeof address === "string" ? URL.parse(address) : null;
  return url?.protocol === "https:" ? url.href : null;
}

/** Takes an integration's `connect_url` and opens its consent page in the browser. A deep link brings the person back. */
export const useConnectIntegration = ({
  fails,
  invalidLink = "The authorization link from the server was not a valid URL.",
}: {
  fails?: string;
  invalidLink?: string;
} = {}) =>
  useWrite({
    send: endpoints.connectIntegration,
    fails,
    onSuccess({ authorize_url }) {
      const link = webUrlOrNull(authorize_url);
      if (link) openExternalLink(link);
      else toast.error(invalidLink);
    },
  });
