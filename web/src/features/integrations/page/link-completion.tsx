/*
 * Completes an authorization that came back to the application as `link` and `provider` in the
 * URL. An effect picks up the pair and sends the code; the result is either a toast and a URL
 * without the link, or a stored failure that the component turns into a message. The ref with the
 * last started code holds this together: it stops a second request for that code, and lets a late
 * response find out whether another link has taken its place.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { toast } from "sonner";
import { ApiError, isApiError } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import { useAppRouter, useSearchParams } from "#core/page/router-hooks.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Callout } from "#ui/status/callout.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { CONNECTION_QUERY_KEYS } from "./connect-buttons.tsx";

/**
 * Also serves as the list of accepted providers: `completeConnection` refuses a link whose
 * provider has no entry here.
 */
const LINK_PROVIDER_NAMES = new Map([
  ["amazon_spapi", "Amazon Selling Partner API"],
  ["google_sheets", "Google Sheets"],
]);

/**
 * Each text continues "… connected", hence the leading full stop. An activation without an entry
 * adds nothing.
 */
const ACTIVATION_TEXTS = new Map([
  [
    "dispatch_failed",
    ". The connection check couldn't start: run Check connection below. You don't need to reconnect.",
  ],
  ["started", ". Checking the connection now…"],
  ["manual", ". Run Check connection below to finish."],
]);
const MANUAL_CHECK_ACTIVATIONS = ["dispatch_failed", "manual"];

const completionMessage = (provider: string, activation = "") =>
  `${LINK_PROVIDER_NAMES.get(provider)} connected${ACTIVATION_TEXTS.get(activation) ?? ""}`;

/** Returns a message if the link can't be used again, or undefined if a retry may work. */
function linkErrorText(error: unknown): string | undefined {
  // There is no status to judge by, so this counts as worth a retry and the link stays in the URL.
  if (!isApiError(error)) return undefined;
  if (error.status === 403)
    return "Another person or another workspace started this authorization link, so Zanquill cancelled it and told them. Start the connection again from your own workspace.";
  if (error.status === 400)
    return "This authorization link expired or someone already used it. Start the connection again.";
}

interface AuthorizationLink {
  provider: string;
  code: string;
}

async function completeConnection({ provider, code }: AuthorizationLink) {
  // Nothing is sent in this case. With status 400, `linkErrorText` treats it like an expired link,
  // so the user reads that text and the link leaves the URL.
  if (!LINK_PROVIDER_NAMES.has(provider))
    throw new ApiError("validation", 400, "Unknown provider in authorization link");
  return endpoints.completeIntegration(provider, code);
}

/** Finishes the connection if the URL contains an authorization link. Afterwards, removes the link from the URL. */
function useLinkCompletion() {
  const router = useAppRouter();
  const searchParams = useSearchParams();
  const [failure, setFailure] = useState<unknown>();
  const completion = useWrite({
    send: completeConnection,
    invalidates: CONNECTION_QUERY_KEYS,
    errorMessage: false,
    // Shows the toast even if another link has started since. Only the URL changes in
    // `startCompletion` depend on the link still being current.
    onSuccess({ activation }, { provider }) {
      const showToast = activation === "dispatch_failed" ? toast.warning : toast.success;
      showToast(completionMessage(provider, activation));
    },
  });

  // A ref rather than state, so that a callback from an earlier render still reads the newest
  // code.
  const startedCode = useRef<string>(undefined);
  // As an effect event it sees the latest router and write without being a dependency, so the
  // effect below reruns only for a new code or provider.
  const startCompletion = useEffectEvent((link: AuthorizationLink) => {
    if (startedCode.current === link.code) return;
    // Set before the request, so a rerun of the effect during the request is stopped too. A
    // failure doesn't reset it, so the effect won't resend that code by itself.
    startedCode.current = link.code;
    setFailure(undefined);
    // The URL may contain another link by now.
    const isCurrentLink = () => startedCode.current === link.code;
    completion.run(link, {
      onSuccess({ activation = "" }) {
        // The hash opens the row with the connection check.
        const hash = MANUAL_CHECK_ACTIVATIONS.includes(activation) ? `#int-${link.provider}` : "";
        // For `amazon_spapi`, "manual" leads to `/integrations#int-amazon_spapi` and "started" to
        // plain `/integrations`.
        if (isCurrentLink()) router.replace(`/integrations${hash}`);
      },
      onError(error) {
        setFailure(error);
        // Only a 400 or 403 removes the link. After another error it stays, so mounting the page
        // again retries the same code.
        if (linkErrorText(error) && isCurrentLink()) router.replace("/integrations");
      },
    });
  });
  const code = searchParams.get("link");
  const provider = searchParams.get("provider");
  useEffect(() => {
    if (code && provider) startCompletion({ provider, code });
  }, [code, provider]);

  return { isPending: completion.pending, failure };
}

/** Finishes a connection after the user has authorized it in the browser. */
export function IntegrationLinkCompletion() {
  const { isPending, failure } = useLinkCompletion();
  if (isPending)
    return (
      <p role="status" className="flex items-center gap-2 text-copy text-ink-2">
        <Spinner />
        Finishing connection…
      </p>
    );
  if (!failure) return null;
  // Tested before `linkErrorText`, so this kind gets its own text whatever its status is.
  const isNotFound = isApiError(failure) && failure.kind === "not_found";
  const message = isNotFound
    ? "Couldn't finish connecting. Try again in a few minutes."
    : linkErrorText(failure);
  return message ? (
    <Callout variant="down">{message}</Callout>
  ) : (
    <ErrorState dataName="the connection" error={failure} />
  );
}
